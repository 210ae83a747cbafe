/*
 * Sends commands by channel name through a fake desktop to the handlers that the app registers,
 * and checks the answers. The handlers are registered once for the whole file and work on a
 * temporary database, so these tests cover the way from the raw payload through the checks to the
 * services and back. The first tests look at the channels as a whole and at the build name, a
 * table then goes through refused inputs, and the rest follow single services.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, it, vi } from 'vitest';

import { ALL_INVOKE_CHANNELS } from '#shared/all-channels';
import type { CommandChannel } from '#shared/channels';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { listAudit, recordAudit } from '../audit/audit';
import { useTemporaryDatabase } from '../database/database.fixture';
import { registerIpcHandlers } from './routes';
import { describeBuild } from './app-info';

// A saved agent is measured in the background, by a real worker.
vi.mock('../providers/classification/classification-queue');

useTemporaryDatabase();

const collector = { enabled: true, protocol: 'syslog-tls', endpoint: 'logs.example.org' };
const fake = createFakeDesktop();
const { command } = fake.play;

// The fake has to be in place before the handlers are registered, because `command` plays its
// calls on that same fake.
beforeAll(() => {
  installDesktop(fake);
  registerIpcHandlers();
});
afterAll(() => installDesktop(undefined));

const files = join(import.meta.dirname, '../../shared/channels');

// A file such as task.ts must appear in channels.ts as '#shared/channels/task'. The quotes are
// part of the search, so a longer name that merely starts the same does not count.
it('knows every file of channels', () => {
  const table = readFileSync(`${files}.ts`, 'utf8');
  for (const name of readdirSync(files)) {
    expect(table).toContain(`'#shared/channels/${name.replace('.ts', '')}'`);
  }
});

it('answers every command of ours, and none to a page from outside', async () => {
  // Channels with these prefixes are left out of this check.
  const elsewhere = /^(window|quit|shell|update):/;
  const channels = ALL_INVOKE_CHANNELS.filter((channel) => !elsewhere.test(channel));
  // The payload is empty, which many commands would refuse as BAD_INPUT. That FORBIDDEN comes back
  // all the same shows that the page is checked before its input.
  const answers = await Promise.all(
    channels.map((channel) => command(channel, {}, { url: 'https://example.com/' })),
  );
  const refusal = { ok: false, error: expect.objectContaining({ code: 'FORBIDDEN' }) };
  expect(answers).toEqual(channels.map(() => refusal));
});

// No run number or commit is found and this is no production build, so the name of the build falls
// through to 'local'.
it('tells which Orvane runs', async () => {
  expect(await command('app:info')).toMatchObject({
    data: { name: 'Orvane', version: expect.stringMatching(/^\d/), build: 'local' },
  });
});

const commitSha = '0123456789ab';
// The run number wins over the commit, and ' 7 ' is trimmed to give 'run 7'. A blank one counts as
// absent, so the first seven characters of the commit are used. The number 7 is not a text and
// there is no commit, which leaves the version for an installed build. A text in place of the
// record has neither field, so a build that is not installed is 'local'.
it.each([
  [{ runNumber: ' 7 ', commitSha }, false, 'run 7'],
  [{ runNumber: '  ', commitSha }, true, '0123456'],
  [{ runNumber: 7 }, true, '2.4.0'],
  ['damaged', false, 'local'],
])('names the build of %j', (orvaneBuild, installed, build) => {
  expect(describeBuild({ version: '2.4.0', orvaneBuild }, installed).build).toBe(build);
});

// The second column is a pattern to be found anywhere in the message, so 'budgets.0.warningP'
// needs only the start of the field name. In the row with the models 'a', ' ' and 'b', the blank
// one is passed over and both others are asked for.
it.each<[CommandChannel, string, object]>([
  ['task:list', 'limit', { limit: 2001 }],
  ['task:update', 'status', { id: 'a', patch: { status: 'FAILED' } }],
  ['task:create', 'name', { name: 'a'.repeat(501) }],
  ['task:create', 'repositoryUrl', { name: 'a', repositoryUrl: 'nowhere' }],
  ['task:continue', 'prompt', { id: 'a' }],
  [
    'task:terminalRun',
    'command: This may have at most 2,000 characters.',
    { id: 'a', command: 'x'.repeat(2001) },
  ],
  ['terminal:resize', 'cols', { id: 'a', terminalId: 'b', cols: 1, rows: 300 }],
  ['git:createBranch', 'checkout', { id: 'a', branch: 'b' }],
  ['provider:update', 'models: Add at least one', { ...agent(), models: [], model: 'x' }],
  ['provider:update', 'Classify o3 before saving this Agent.', { ...agent(), model: ' o3 ' }],
  ['provider:update', 'Classify a .*; .*Classify b ', { ...agent(), models: ['a', ' ', 'b'] }],
  ['costQuality:update-configuration', 'budgets.0: Unrecognized key', costs({ currency: 'EUR' })],
  ['costQuality:update-configuration', 'budgets.0.warningP', costs({ warningPercent: 0.005 })],
  ['policy:dryRun', 'context: Unrecognized key', { action: 'cost.run', context: { cost: 1 } }],
  ['policy:decisions', 'limit: This must be at most 200.', { limit: 201 }],
  ['policy:decisions', 'limit: This must be more than 0.', { limit: 0 }],
  [
    'workerFleet:pool-upsert',
    'name: This is missing.',
    { name: ' ', maxConcurrency: 1, enabled: true },
  ],
  ['audit:export-configure', 'port', { ...collector, port: 70_000 }],
])('%s refuses a wrong %s', async (channel, fault, input) => {
  const message = expect.stringMatching(fault);
  expect(await command(channel, input)).toMatchObject({ error: { code: 'BAD_INPUT', message } });
});

// The collector names no port, and the answer fills in 6514, the standard one for syslog over TLS.
it('copies the audit trail to a collector, and lists it', async () => {
  expect(await command('audit:export-configure', collector)).toMatchObject({
    data: { configuration: { ...collector, port: 6514, hasApiKey: false } },
  });
  expect(await command('audit:export-status')).toMatchObject({ data: { queued: 0 } });
  recordAudit({ action: 'Task Created' });
  // The length of the array is compared too, so setting up the export and asking for its status
  // must add nothing to this list.
  expect(await command('audit:list')).toMatchObject({ data: [{ action: 'Task Created' }] });
});

/**
 * Has no models on purpose: each use adds the ones it is about.
 */
function agent() {
  return { providerName: 'OPENAI', baseUrl: '' };
}

/**
 * A valid configuration whose only budget can be changed. The given fields are spread last, so {
 * warningPercent: 0.005 } replaces the 1, and { currency: 'EUR' } adds a key that is unknown.
 */
function costs(budget: object) {
  const scope = { scopeType: 'workspace', scopeId: 'a', scopeName: 'b' };
  return {
    mode: 'off',
    outputReservationTokens: 0,
    pricingRules: [],
    budgets: [{ ...scope, monthlyLimitUsd: 1, warningPercent: 1, enabled: true, ...budget }],
    qualityTargets: { minimumSuccessRate: 0, minimumBuildSuccessRate: 0, maximumRetryRate: 1 },
  };
}

it('governs what AI may do, and at what cost', async () => {
  expect(await command('costQuality:update-configuration', costs({}))).toMatchObject({
    data: { budgets: [{ scopeName: 'b', state: 'healthy' }] },
  });
  const request = { action: 'provider.use', context: { model: 'o3' } };
  const decision = { ...request, outcome: 'allow', dryRun: true };
  expect(await command('policy:dryRun', request)).toMatchObject({ data: decision });
  // A dry run is kept among the decisions as well, marked as such.
  expect(await command('policy:decisions')).toMatchObject({ data: [decision] });
});

// The pool is there without being made, with one worker in it, so adding another gives a count of
// 2. Its name is stored trimmed. As the pool still has workers, it cannot be removed.
it('changes the worker fleet, and tells how it stands then', async () => {
  const worker = { poolId: 'worker-pool-local', capabilities: ['build'], maxConcurrency: 1 };
  const flags = { enabled: true, drain: false };
  expect(
    await command('workerFleet:worker-upsert', { ...worker, ...flags, name: ' Second ' }),
  ).toMatchObject({ data: { pools: [{ workerCount: 2 }], workers: [{}, { name: 'Second' }] } });
  expect(await command('workerFleet:pool-remove', { id: worker.poolId })).toMatchObject({
    error: { message: 'Move or remove workers before deleting this pool.' },
  });
});

it('measures no model where there is none', async () => {
  // No `model` is given, so the first of `models` is expected back. Without the classification,
  // saving would be refused, as the table above shows.
  const added = await command('provider:update', {
    ...agent(),
    id: 'a',
    models: ['o3'],
    modelClassifications: { o3: ['general'] },
  });
  expect(added).toMatchObject({ data: { id: 'a', model: 'o3' } });
  expect(await command('provider:classify', { id: 'b' })).toMatchObject({
    error: { message: 'This agent is no longer configured.' },
  });
  expect(await command('provider:classify', { id: 'a', model: ' ' })).toMatchObject({
    error: { message: 'This agent has no model selected, so there is nothing to measure.' },
  });
});

// Only the approval mode is sent, and the command policy must still be there afterwards. The audit
// entry holds the change as JSON text, so the order of the keys in `change` matters.
it('changes when an agent asks, and nothing else of its policy', async () => {
  const change = { providerId: 'PV1', approvalMode: 'review' };
  expect(await command('agent:setApprovalMode', change)).toMatchObject({
    data: { approvalMode: 'review', commandPolicy: 'safe' },
  });
  expect(listAudit()[0]).toMatchObject({
    action: 'Agent Approval Mode Changed',
    newValue: JSON.stringify(change),
  });
});
