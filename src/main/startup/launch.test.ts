/*
 * Plays one life of the application on a fake desktop: it starts, is launched a second time, and
 * quits through its prompt. The tests share `windows`, which lists the windows in the order they
 * were created: splash, main, site. Each later test needs the state that the one before it left.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { z } from 'zod';

import { IPC, IPC_EVENTS } from '#shared/channels';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { mcpManager } from '../mcp/mcp-manager';
import { schedulerService } from '../scheduler/scheduler-service';
import { workspaceWatcher } from '../workspaces/workspace-watcher';

// `automation` reads the environment once, as it loads, so this must stand before the imports in
// `beforeAll`. It keeps the quit prompt in an end-to-end launch, and the last test answers that
// prompt.
process.env['ORVANE_E2E_QUIT_PROMPT'] = '1';
const folder = useTemporaryDataFolder();
const fake = createFakeDesktop();
fake.app.packaged = true;
const windows = fake.windows.created;

let enter: () => Promise<boolean>;
let launch: () => Promise<void>;
beforeAll(async () => {
  installDesktop(fake);
  // The whole program loads with it, which takes long on a busy machine.
  ({ enter } = await import('./enter'));
  ({ launch } = await import('./launch'));
}, 120_000);
afterAll(() => installDesktop(undefined));

// One process starts and ends once, so these tests tell one story, in order.

it('shows the splash first, and the main window in its place once it can be seen', async () => {
  // A server that never connects must not keep the window from the user.
  vi.spyOn(mcpManager, 'connectEnabled').mockReturnValue(new Promise(() => {}));
  const site = join(folder, 'site');
  mkdirSync(site);
  // `launch` skips the first two arguments and takes the folder from the rest.
  vi.spyOn(process, 'argv', 'get').mockReturnValue(['node', 'orvane', site]);
  void enter().then(launch);
  // Only two windows so far, though a folder was asked for: waiting workspaces open at the end of
  // the launch.
  await vi.waitFor(() => expect(windows).toHaveLength(2));
  const [splash, main] = windows;
  expect(splash?.options).toMatchObject({ splash: true, bridge: false });
  splash?.play.readyToShow();
  expect(splash).toMatchObject({ visible: true, focused: false });
  expect(main?.visible).toBe(false);

  // The main window is revealed only when both it and the splash are ready, so neither event is
  // enough alone.
  main?.play.readyToShow();
  splash?.play.loaded();
  await vi.waitFor(() => expect(main).toMatchObject({ visible: true, maximized: true }));
  // The launch waits for the main page before it closes the splash and opens the third window.
  main?.play.loaded();
  await vi.waitFor(() => expect(windows).toHaveLength(3));
  expect(splash?.closed).toBe(true);
  expect(windows.map(({ options }) => options.title)).toEqual([
    'Orvane',
    'Orvane',
    'site - Orvane',
  ]);
});

it('opens what a second launch asks for', () => {
  const [, main, site] = windows;
  main?.minimize();
  // The deep link only brings the main window forward. './site' below is resolved against `folder`
  // and matches the window that is open, so the count stays at 3.
  fake.play.secondInstance({ args: ['orvane', 'orvane://signed-in'], folder });
  expect(main?.minimized).toBe(false);
  site?.minimize();
  fake.play.secondInstance({ args: ['orvane', './site'], folder });
  expect(site?.minimized).toBe(false);
  expect(windows).toHaveLength(3);
});

it('asks the main window before it quits, and believes no other', async () => {
  const [, main, site] = windows;
  main?.close();
  const asked = main?.sent.findLast(({ channel }) => channel === IPC_EVENTS.quitRequested);
  const { payload } = z
    .object({ payload: z.object({ id: z.string(), title: z.literal('Quit Orvane?') }) })
    .parse(asked?.message);
  // Both windows send this same answer with the valid id, so the refusal of the first can only
  // come from the window it was sent by.
  const answer = { id: payload.id, quit: true, dontAskAgain: true };
  expect(await fake.play.command(IPC.quit.respond, answer, { window: site })).toEqual({
    ok: false,
    error: {
      code: 'FORBIDDEN',
      message: 'Only the main Orvane window can answer the quit prompt.',
    },
  });
  expect(fake.app.ended).toBeUndefined();

  // A service that throws while stopping must not keep the others from being stopped, nor change
  // the exit code from 0.
  vi.spyOn(schedulerService, 'stop').mockImplementation(() => {
    throw new Error('It hangs on.');
  });
  const stopLater = vi.spyOn(workspaceWatcher, 'stopAll');
  expect(await fake.play.command(IPC.quit.respond, answer, { window: main })).toEqual({ ok: true });
  await vi.waitFor(() => expect(fake.app.ended).toBe(0));
  expect(stopLater).toHaveBeenCalledOnce();
  // Once a shut-down has begun, a further launch is refused instead of being handed to this
  // process.
  expect(fake.play.secondInstance({ args: [], folder })).toBe(false);
});
