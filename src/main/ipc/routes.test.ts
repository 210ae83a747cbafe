/*
 * Runs settings, sync and user data commands through the registered handlers, with a fake desktop
 * in place of the real one and a temporary database. The tests send a channel name and an input as
 * a window would and look at the result object. The fake and the database are set up once for the
 * file, so stored settings carry over from one test to the next.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { resolveWorkspacesDir } from '../core/paths';
import { useTemporaryDatabase } from '../database/database.fixture';
import { registerIpcHandlers } from './routes';

const root = useTemporaryDatabase();
const fake = createFakeDesktop();
const { command } = fake.play;

// The desktop goes in first, because registering handlers looks it up.
beforeAll(() => {
  installDesktop(fake);
  registerIpcHandlers();
});
// Undoes the fake clock of the restart test even when that test fails halfway.
afterEach(() => void vi.useRealTimers());
afterAll(() => installDesktop(undefined));

it('changes the settings that a screen may change, and no others', async () => {
  // The command succeeds but the value stays false: a field that screens may not change is
  // ignored, not refused.
  expect(await command('settings:update', { autoSyncEnabled: true })).toMatchObject({
    ok: true,
    data: { autoSyncEnabled: false },
  });
  expect(await command('settings:update', { font: 'sora' })).toMatchObject({
    ok: true,
    data: { font: 'sora' },
  });
});

/**
 * Complete but for the port, so the fault can only be about that field. A row below reuses it with
 * 65,536, one above the highest port number.
 */
const mail = { host: 'h', port: 0, username: 'u', secure: true, from: 'f' };
/**
 * Has two faults on purpose, a model name of blanks and a list of 201 hosts, to show that one
 * message names both.
 */
const policy = {
  mode: 'audit',
  allowedProviderIds: [],
  allowedModels: ['  '],
  allowedOutboundHosts: Array(201).fill('host'),
  destructiveActions: 'audit',
  productionPromotion: 'deny',
  maxEstimatedCostUsd: null,
};

// A row holds the channel, the paths of the faults in the order in which the message names them,
// and the input.
it.each([
  ['settings:update', ['email.port'], { email: mail }],
  ['settings:update', ['emailProviders.0.port'], { emailProviders: [{ ...mail, port: 65_536 }] }],
  [
    'settings:update',
    ['governancePolicy.allowedModels.0', 'governancePolicy.allowedOutboundHosts'],
    { governancePolicy: policy },
  ],
  ['sync:resolveConflict', ['collection', 'keep'], { collection: 'tasks', keep: 'both' }],
  ['userData:clear', ['categories'], { categories: [] }],
  ['userData:clear', ['categories.0'], { categories: ['everything'] }],
] as const)('%s tells the faults in %j', async (channel, faults, input) => {
  // Joined with '.*', the paths must appear in this order with anything between them: 'collection'
  // and 'keep' become /collection.*keep/.
  const message = expect.stringMatching(new RegExp(faults.join('.*')));
  expect(await command(channel, input)).toMatchObject({ error: { code: 'BAD_INPUT', message } });
});

it('moves the managed workspaces to a folder that can hold them', async () => {
  const chosen = join(root, 'new', 'workspaces');
  fake.dialogs.answerOpen = () => [chosen];
  expect(await command('settings:pickWorkspaceRoot')).toEqual({
    ok: true,
    data: { path: chosen, error: null },
  });
  expect(await command('settings:setWorkspaceRoot', { path: chosen })).toEqual({
    ok: true,
    data: { path: chosen, restartRequired: true },
  });
  expect(resolveWorkspacesDir(root)).toBe(chosen);

  writeFileSync(join(root, 'file'), '');
  expect(await command('settings:setWorkspaceRoot', { path: join(root, 'file') })).toMatchObject({
    error: { message: 'That path is a file, not a folder.' },
  });
  // The refused path was not stored, so the earlier choice still holds.
  expect(resolveWorkspacesDir(root)).toBe(chosen);

  const standard = join(root, 'workspaces');
  expect(await command('settings:setWorkspaceRoot', { path: null })).toMatchObject({
    data: { path: standard },
  });
  expect(resolveWorkspacesDir(root)).toBe(standard);
});

it('restarts once the window has its answer', async () => {
  // Has to precede the command, or the handler would start its delay on the real clock.
  vi.useFakeTimers();
  expect(await command('settings:restartApp')).toEqual({ ok: true, data: { restarting: true } });
  expect(fake.app.relaunched).toBe(false);
  // Exactly the delay that the handler sets; right before this step nothing has been relaunched
  // yet.
  vi.advanceTimersByTime(150);
  expect([fake.app.relaunched, fake.app.ended]).toEqual([true, 0]);
});
