/*
 * Plays the window's update commands and silent checks to UpdateService, with a local HTTP server
 * in the role of the manifest's host and a fake desktop that records messages and opened
 * addresses. Each test puts the server's reply into `answer`, runs commands and reads the state
 * that comes back. The shared variables and the service are made anew before each test; one that
 * needs an updater calls `start` again, which replaces service and desktop.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';

import { IPC } from '#shared/channels';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop, type FakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import type { InAppUpdater } from './in-app-updater';
import { UpdateService } from './update-service';

useTemporaryDataFolder();

const release = { latestVersion: '2.0.0', downloadUrl: 'https://get.orvane.app/orvane.deb' };
const offer = { status: 'available', version: '2.0.0' };

let answer: { status: number; body?: unknown };
let requests: string[] = [];
/** Holds answers back until it resolves. */
let gate = Promise.resolve();
/**
 * The reply is picked before the wait at the gate, so a held request still gets the `answer` that
 * was set when it came in.
 */
const server = createServer(async ({ url = '' }, response) => {
  requests.push(url);
  const { status, body } = answer;
  await gate;
  response.writeHead(status).end(body === undefined ? '' : JSON.stringify(body));
});
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
const { port } = server.address() as AddressInfo;
process.env['ORVANE_UPDATE_MANIFEST_URL'] = `http://127.0.0.1:${port}/latest`;
afterAll(() => void server.close());

let fake: FakeDesktop;
let service: UpdateService;
function start(updater?: InAppUpdater): void {
  fake = createFakeDesktop();
  installDesktop(fake);
  const window = fake.windows.create();
  service = new UpdateService({ mainWindow: () => window, currentVersion: '1.0.0', updater });
}
beforeEach(() => {
  requests = [];
  gate = Promise.resolve();
  answer = { status: 200, body: release };
  start();
});
afterEach(() => installDesktop(undefined));

const ask = async (command: keyof typeof IPC.update): Promise<unknown> => {
  const reply = await fake.play.command(IPC.update[command]);
  expect(reply).toMatchObject({ ok: true });
  return Object(reply).data;
};
const silently = () => service.checkForUpdates({ silentWhenCurrent: true });
const shown = () =>
  fake.windows.created[0]?.sent.map(({ message }) => Object(message).payload.status);

it('offers a newer version, and hands its installer to the browser', async () => {
  expect(await ask('check')).toMatchObject(offer);
  expect(requests).toEqual(['/latest?currentVersion=1.0.0&platform=ubuntu']);
  expect(await ask('download')).toMatchObject({ status: 'manual', version: '2.0.0' });
  expect(fake.system.openedAddresses).toEqual([release.downloadUrl]);
  // The check finds 2.0.0 again while the state is `manual` for 2.0.0, so nothing more is sent and
  // the list below ends with `manual`.
  await silently();
  expect(shown()).toEqual(['checking', 'available', 'manual']);
});

// The first host merely begins with "orvane.app". Plain http is refused for the second but passes
// for localhost.
it.each([
  ['https://orvane.app.example.org/x', 'error'],
  ['http://get.orvane.app/x', 'error'],
  ['file:///tmp/x', 'error'],
  ['http://localhost:8080/x', 'manual'],
])('opens the installer %s: %s', async (downloadUrl, status) => {
  answer.body = { ...release, downloadUrl };
  await ask('check');
  expect(await ask('download')).toMatchObject({ status });
  expect(fake.system.openedAddresses).toHaveLength(status === 'manual' ? 1 : 0);
});

const refused = { success: false, message: 'Not for you.', data: null };
// The last two columns are what the state's JSON must contain after a check the user asked for and
// after a silent one. A silent check leaves the offer standing through an empty answer or a
// failure; of these cases only the refusal, sent with status 200, replaces it.
it.each([
  ['nothing new', { status: 204 }, 'idle', 'available'],
  ['a server in trouble', { status: 503 }, 'SERVER_UNAVAILABLE', 'available'],
  ['a refused request', { status: 403, body: {} }, 'UPDATE_CHECK_FAILED', 'available'],
  ['a page in place of the manifest', { status: 200, body: 'Sign in' }, 'INVALID_M', 'available'],
  ['a refusal', { status: 200, body: refused }, 'UNEXPECTED_ERROR', 'UNEXPECTED_ERROR'],
])('after an offer comes %s', async (_case, next, asked, silent) => {
  const outcome = async (check: () => Promise<unknown>) => {
    answer = { status: 200, body: { success: true, data: release } };
    await ask('check');
    answer = next;
    await check();
    return JSON.stringify(await ask('state'));
  };
  expect(await outcome(silently)).toContain(silent);
  expect(await outcome(() => ask('check'))).toContain(asked);
});

it('keeps what the user does while a check runs', async () => {
  await ask('check');
  const held = Promise.withResolvers<void>();
  gate = held.promise;
  answer = { status: 204 };
  const check = silently();
  // Raises the count of operations from 0 to 1 while the running check still holds 0, so its late
  // answer is dropped.
  await ask('download');
  held.resolve();
  await check;
  expect(await ask('state')).toMatchObject({ status: 'manual' });
});

it('tells a user who asks during a silent check that it failed', async () => {
  answer = { status: 500 };
  const check = silently();
  // Joins the request already under way and ends its silence, so the failure is shown and the
  // server hears one request.
  expect(await ask('check')).toMatchObject({ status: 'error', code: 'SERVER_UNAVAILABLE' });
  await check;
  expect(requests).toHaveLength(1);
});

it('installs with an updater where there is one', async () => {
  const tell = {
    progress: (_percent: number) => {},
    downloaded() {},
    failed: (_error: unknown) => {},
  };
  const keep =
    <Name extends keyof typeof tell>(name: Name) =>
    (listener: (typeof tell)[Name]) => {
      tell[name] = listener;
      return () => {};
    };
  const install = vi.fn();
  start({
    download: async () => {
      tell.progress(40);
      // Returns at once because a download is running: progress stays at 40, and the one request
      // is that of the first check.
      await silently();
    },
    install,
    onProgress: keep('progress'),
    onDownloaded: keep('downloaded'),
    onFailed: keep('failed'),
  });
  answer.body = { ...release, updaterFeedUrl: 'https://get.orvane.app/feed' };
  await ask('check');
  expect(await ask('download')).toMatchObject({ status: 'downloading', progress: 40 });
  expect(requests).toHaveLength(1);
  tell.failed(new Error('sha512 checksum mismatch'));
  expect(await ask('state')).toMatchObject({ code: 'UPDATE_INTEGRITY_FAILED' });
  // The failure before this cleared the wish to install after the download, so the state stops at
  // `ready` and waits for the install command instead of starting a timer.
  tell.downloaded();
  expect(await ask('state')).toMatchObject({ status: 'ready', version: '2.0.0' });
  expect(install).not.toHaveBeenCalled();
  await ask('install');
  expect(install).toHaveBeenCalledOnce();
});
