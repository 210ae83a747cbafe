/*
 * Runs the window modules against a fake desktop that records windows, loaded addresses and
 * dialogs, so that no real window opens. Each test gets a new fake, while the modules keep their
 * own state for the whole run: the windows they know, the opener and whether workspaces may open.
 * The tests therefore look at what the fake recorded and at what a second request for the same
 * thing does.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { IPC } from '#shared/channels';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop, type FakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDatabase } from '../database/database.fixture';
import { createWindow, mainWindow } from './main-window';
import { createRouteWindow } from './route-window';
import { openStandaloneWindow, registerStandaloneWindowOpener } from './standalone-window';
import { registerWindowHandlers } from './window-commands';
import {
  allowWorkspaceWindows,
  createWorkspaceWindow,
  openFolderIn,
  openWaitingWorkspaces,
  openWorkspaceWindowFromPath,
} from './workspace-window';

const folder = useTemporaryDatabase();
const theme = 'theme=orvane-brand&mode=dark';

let fake: FakeDesktop;
beforeEach(() => {
  fake = createFakeDesktop();
  installDesktop(fake);
});
// Closing runs the `onClosed` handlers, which take the windows out of the sets that the modules
// keep. A new fake alone would leave windows of the last test in them.
afterEach(() => {
  fake.windows.all().forEach((window) => window.close());
  installDesktop(undefined);
});

it('opens the main window hidden, in the colours of the theme', () => {
  createWindow();
  const [window] = fake.windows.created;
  expect(window).toMatchObject({
    visible: false,
    options: { width: 1440, height: 900, title: 'Orvane', background: '#05070a', bridge: true },
    loads: [`/?${theme}`],
  });
  window?.close();
  expect(mainWindow()).toBeUndefined();
});

// Crashes come 31, 41, 51, 61 and 92 seconds after the start. All but the fourth bring a new load,
// so the count, which includes the first load, goes 2, 3, 4, 4, 5.
it('loads a crashed main window again, but not one that keeps crashing', () => {
  vi.useFakeTimers();
  createWindow();
  const [window] = fake.windows.created;
  const crashAfter = (seconds: number) => {
    vi.advanceTimersByTime(seconds * 1000);
    window?.play.crashed({ reason: 'crashed' });
    return window?.loads.length;
  };
  // Stands for a user who has moved to another screen since the first load.
  if (window) window.address += '#/tasks/TK1/workspace';
  expect([31, 10, 10, 10, 31].map(crashAfter)).toEqual([2, 3, 4, 4, 5]);
  // Where the user was, unless that screen crashes again.
  expect(window?.loads.map((address) => address.split('#')[1])).toEqual([
    undefined,
    '/tasks/TK1/workspace',
    undefined,
    undefined,
    undefined,
  ]);
  expect(fake.dialogs.shown).toHaveLength(1); // The user hears why it stays closed.
  vi.useRealTimers();
});

it('gives a route one window, which takes a new route', () => {
  registerStandaloneWindowOpener(createRouteWindow);
  const request = { key: 'dashboard:1', title: 'Sales', width: 700, minWidth: 560 };
  openStandaloneWindow({ ...request, route: '/dashboards/1' });
  openStandaloneWindow({ ...request, route: '/dashboards/1?year=2' });
  expect(fake.windows.created).toHaveLength(1);
  const [window] = fake.windows.created;
  // The request gives no height, so 900 and 480 are the defaults of route windows. `standalone=1`
  // joins a query the route already has with `&`, and otherwise starts one with `?`.
  expect(window).toMatchObject({
    options: { title: 'Sales - Orvane', width: 700, height: 900, minWidth: 560, minHeight: 480 },
    loads: [
      `/?${theme}#/dashboards/1?standalone=1`,
      `/?${theme}#/dashboards/1?year=2&standalone=1`,
    ],
  });

  // Closing gives the key free, so the same request now makes a second window instead of loading
  // into the first.
  window?.close();
  openStandaloneWindow({ ...request, route: '/dashboards/1' });
  expect(fake.windows.created).toHaveLength(2);
});

// `resolve` drops the slash at the end and a file is swapped for its folder, so all three paths
// lead to one task and one window.
it('gives a folder one workspace window, whatever way it is asked for', () => {
  const site = join(folder, 'site');
  mkdirSync(site);
  writeFileSync(join(site, 'index.html'), '');
  const { id } = createWorkspaceWindow(site);
  expect(createWorkspaceWindow(`${site}/`)).toEqual({ id });
  expect(createWorkspaceWindow(join(site, 'index.html'))).toEqual({ id });
  expect(fake.windows.created).toMatchObject([
    {
      options: { title: 'site - Orvane', width: 1560 },
      loads: [`/?${theme}#/tasks/${id}/workspace?standalone=1`],
    },
  ]);
});

it('takes a window that went to another folder for the window of that folder', () => {
  const [shop, blog] = ['shop', 'blog'].map((name) => join(folder, name));
  if (!shop || !blog) throw new Error('There are no folders.');
  [shop, blog].forEach((path) => mkdirSync(path));
  createWorkspaceWindow(shop);
  const [window] = fake.windows.created;
  const { id } = openFolderIn(window, blog);
  expect(window?.title).toBe('blog - Orvane');
  // Nothing navigates in the fake, so the test sets the address itself. Workspace windows are
  // found by the task id in their address: this one now answers for `blog`, and `shop` needs a new
  // one.
  if (window) window.address = `/?${theme}#/tasks/${id}/workspace?standalone=1`;
  createWorkspaceWindow(blog);
  expect(fake.windows.created).toHaveLength(1);
  createWorkspaceWindow(shop);
  expect(fake.windows.created).toHaveLength(2);
});

// Once allowed, workspaces stay allowed for the rest of the run, so a test placed after this one
// could not see folders wait.
it('lets folders wait until workspaces can be read, and says which one is missing', () => {
  createWindow();
  openWorkspaceWindowFromPath(folder);
  openWorkspaceWindowFromPath(join(folder, 'missing'));
  // The application's own executable is dropped at once and never joins the folders that wait.
  openWorkspaceWindowFromPath(fake.app.executable);
  expect(fake.windows.created).toHaveLength(1);

  // Has to come first: `openWaitingWorkspaces` would otherwise only put the folders back in the
  // queue.
  allowWorkspaceWindows();
  openWaitingWorkspaces();
  // The queue was emptied by the first call, so this one opens nothing and shows no second dialog.
  openWaitingWorkspaces();
  // The main window and the one for `folder`; the missing folder gets a dialog instead, with the
  // main window brought forward.
  expect(fake.windows.created).toHaveLength(2);
  expect(mainWindow()?.visible).toBe(true);
  expect(fake.dialogs.shown).toMatchObject([
    { options: { kind: 'error', detail: `There is nothing at ${join(folder, 'missing')}.` } },
  ]);
});

it('lets a window of ours change its frame, and nobody else', async () => {
  registerWindowHandlers();
  createWindow();
  const [window] = fake.windows.created;
  const from = { window };
  const icon = 'data:image/png;base64,iVBORw0KGgo=';

  // The command switches between the two sizes, and a new window starts out not maximized.
  expect(await fake.play.command(IPC.window.maximize, undefined, from)).toEqual({ ok: true });
  expect(window?.maximized).toBe(true);
  await fake.play.command(IPC.window.updateChrome, { mode: 'light' }, from);
  expect(window?.titleBarColor).toBe('#f8fafc');
  await fake.play.command(IPC.window.updateIcon, { dataUrl: icon }, from);
  expect(window?.icon).toBe(icon);
  expect(await fake.play.command(IPC.window.updateIcon, {}, from)).toEqual({
    ok: false,
    error: { code: 'WINDOW_ERROR', message: 'dataUrl is required.' },
  });

  // The window is ours but the page in it has another address, so the command is refused and the
  // window stays open.
  const stranger = { window, url: 'http://127.0.0.1/' };
  expect(await fake.play.command(IPC.window.close, undefined, stranger)).toMatchObject({
    ok: false,
    error: { code: 'FORBIDDEN' },
  });
  expect(window?.closed).toBe(false);
});
