/*
 * Starts a real browser through `createDesktop` and checks what pages and callers get from it. The
 * setup builds a small application in a temporary folder and opens one window, in whose page the
 * tests run scripts and compare the values that come back. That window and the command handlers
 * are shared, so the order of the tests matters: a permission stays given, and a page that was
 * reloaded, crashed or killed has to answer again before the next test can use it. At the end the
 * windows close and the folder is removed.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { createCanvas, loadImage } from '@napi-rs/canvas';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { z } from 'zod';

import { NOTICE_FUNCTION } from '#shared/bridge-messages';
import { IPC, IPC_EVENTS } from '#shared/channels';
import { pageAddress } from '#shared/page-address';

import type { CommandSender, Desktop, DesktopWindow } from './desktop';

// These tests share one browser, which draws nothing, and one window in it.

let folder: string;
let desktop: Desktop;
let window: DesktopWindow;

/** The browser keeps the number of its process there, behind the name of the machine. */
const browserProcess = () =>
  Number(readlinkSync(join(folder, 'data/browser/SingletonLock')).split('-').at(-1));

/** Ends the processes that draw the pages, which are all in the group of the browser. */
const killPages = () =>
  execFileSync('pkill', ['-KILL', '-g', String(browserProcess()), '-f', 'type=renderer']);

const options = {
  width: 800,
  height: 600,
  title: 'Given title',
  background: '#101010',
  bridge: true,
};
const page = '<!doctype html><title>Own title</title><script src="app.js"></script><p>Hello';

beforeAll(async () => {
  // The host reads this variable while its module is evaluated. It therefore has to be set before
  // the dynamic import below; a static import at the top would read it too early.
  vi.stubEnv('ORVANE_SMOKE_TEST', '1');
  process.env['ORVANE_BROWSER'] ??= '/usr/bin/chromium';
  folder = mkdtempSync(join(tmpdir(), 'orvane-host-'));
  mkdirSync(join(folder, 'dist/ui'), { recursive: true });
  writeFileSync(join(folder, 'dist/ui/index.html'), page);
  // Notes what the page's own script finds at the moment it runs. Asking for the bridge later
  // would not show that it came first.
  writeFileSync(join(folder, 'dist/ui/app.js'), 'globalThis.seenByPage = typeof orvane');
  await build({
    entryPoints: ['src/bridge/bridge.ts'],
    bundle: true,
    outfile: join(folder, 'dist/app/bridge.js'),
  });
  // `createDesktop` reads the splash synchronously, so the file has to exist before the call.
  writeFileSync(join(folder, 'dist/app/splash.html'), '<title>Orvane</title>');
  const { createDesktop } = await import('./host');
  desktop = createDesktop(folder);
  desktop.app.setUserDataFolder(join(folder, 'data'));
  await desktop.app.ready();
  window = desktop.windows.create(options);
  window.load('/?theme=x#/tasks');
  window.show();
  // Any value will do: once it comes back, the page is known to answer scripts.
  await window.run('0');
});

afterAll(async () => {
  for (const open of desktop.windows.all()) open.close();
  // The browser writes to its folder until it has ended.
  await vi.waitFor(async () => {
    // Something written after the removal brings the folder back. It counts as gone only if it is
    // still missing 300 ms later; otherwise `waitFor` removes it again.
    rmSync(folder, { recursive: true, force: true });
    await delay(300);
    expect(existsSync(folder)).toBe(false);
  });
});

it('gives its page the bridge before any other script, and keeps the title', async () => {
  const found = await window.run('[seenByPage, document.title, location.href, isSecureContext]');
  expect(found).toEqual([
    'object',
    'Given title',
    'http://app.orvane.localhost/?theme=x#/tasks',
    true,
  ]);
});

it('carries long texts whole to the main process and back', async () => {
  let sender: CommandSender | undefined;
  desktop.commands.handle(IPC.task.create, async (payload, from) => {
    sender = from;
    return payload;
  });
  // One repeat is three UTF-16 units but six bytes in UTF-8, so the text has 1,500,000 units and
  // 3,000,000 bytes. Mixing up the two counts, or cutting within a character, would change it. The
  // page compares the texts itself, so only a boolean has to return.
  const script = `{ const text = 'ä😀'.repeat(500_000); orvane.invoke('task:create', { text }).then((back) => back.text === text) }`;
  expect(await window.run(script)).toBe(true);
  expect(sender).toMatchObject({ window, url: 'http://app.orvane.localhost/?theme=x#/tasks' });
});

it('rejects a command that fails or that nothing answers', async () => {
  desktop.commands.handle(IPC.task.get, () => Promise.reject(new Error('No such task.')));
  const fail = (channel: string) =>
    window.run(`orvane.invoke('${channel}').catch(({ message }) => message)`);
  expect(await fail(IPC.task.get)).toBe('No such task.');
  // No test here gives `task:list` a handler, so this message comes from the host and not from a
  // command.
  expect(await fail(IPC.task.list)).toBe('Nothing answers "task:list" now.');
});

it('tells a command when its page gives it up, or goes', async () => {
  let signal: AbortSignal | undefined;
  desktop.commands.handle(IPC.workflow.generate, (_payload, sender) => {
    signal = sender.signal;
    // This settles only when the signal aborts, so the command stays under way until its page
    // leaves it.
    return once(signal, 'abort');
  });
  const invoke = `orvane.invoke('${IPC.workflow.generate}', {}, (globalThis.asked = new AbortController()).signal)`;
  for (const leave of [() => window.run('asked.abort()'), () => window.reload()]) {
    // Without this, the aborted signal of the first round would still be there in the second one
    // and could pass for its result.
    signal = undefined;
    await window.run(`void ${invoke}.catch(() => {})`);
    // Waits for `false` and not merely for a value that is not `true`: `undefined` means that the
    // command has not reached its handler yet.
    await vi.waitFor(() => expect(signal?.aborted).toBe(false));
    await leave();
    await vi.waitFor(() => expect(signal?.aborted).toBe(true));
  }
  // The global vanishes only with the old page. Waiting for that keeps the next test from starting
  // in a page that is about to go.
  await vi.waitFor(async () => expect(await window.run('typeof asked')).toBe('undefined'));
});

it('sends events to their listeners', async () => {
  // They reach a page that is connected, as one is that gets an answer.
  await window.run(`orvane.invoke('${IPC.task.list}').catch(() => {})`);
  await window.run(`{
    globalThis.events = [];
    const stop = orvane.on('${IPC_EVENTS.taskUpdated}', (event) => { events.push(event); stop(); });
    orvane.on('${IPC_EVENTS.taskUpdated}', (event) => events.push(event));
  }`);
  window.send(IPC_EVENTS.taskUpdated, 1);
  window.send(IPC_EVENTS.taskUpdated, 2);
  // Both listeners get 1, then the first has stopped and only the second gets 2, which makes [1,
  // 1, 2]. A listener that leaves during delivery must not make the one after it miss the event.
  await vi.waitFor(async () => expect(await window.run('events')).toEqual([1, 1, 2]));
});

it('connects a page once that loads while its window changes its look', async () => {
  // The answer takes 600 ms, which leaves time for a surplus connection to replace the one that
  // asked.
  desktop.commands.handle(IPC.task.retry, () => delay(600, 'answer'));
  await window.run('globalThis.isOld = true');
  window.reload();
  const changeLookUntilNew = async () => {
    // Each pair waits for the one before: more than the browser can take would hold it up.
    for (const color of ['#202020', '#303030']) window.setTitleBarColor(color);
    expect(await window.run('typeof isOld')).toBe('undefined');
  };
  // Trying again after a millisecond spreads the changes of colour over the whole load, whatever
  // stage the new page has reached.
  await vi.waitFor(changeLookUntilNew, { interval: 1 });
  // A second connection would have taken the place of the first one, and that the place of the second.
  expect(await window.run(`orvane.invoke('${IPC.task.retry}')`)).toBe('answer');
});

/** Lets pages read an answer that comes from another origin. */
const forPages = () => ({
  'Access-Control-Allow-Credentials': 'true',
  'Access-Control-Allow-Origin': desktop.pages.origin,
});

it('serves an internal scheme to the page, with the headers that the rules give', async () => {
  // The rule is given the internal address, not the one that the page fetched. The page can read
  // this header only because the handler below exposes it.
  desktop.pages.setResponseHeaders((url, headers) => headers.set('X-Asked', url));
  const stop = desktop.pages.serveScheme(
    'orvane-canvas',
    async ({ url, headers }) =>
      new Response(`${url} ${headers.get('range')}`, {
        status: 206,
        headers: { ...forPages(), 'Access-Control-Expose-Headers': 'X-Asked' },
      }),
  );
  // The page has to fetch a web address, while the handler sees the internal one again, as the
  // expected body shows.
  const address = pageAddress('orvane-canvas://preview/1?v=2');
  const ask = `fetch('${address}', { credentials: 'include', headers: { range: 'bytes=1-2' } })
    .then(async (response) => [response.status, response.headers.get('x-asked'), await response.text()])`;
  expect(await window.run(ask)).toEqual([
    206,
    'orvane-canvas://preview/1?v=2',
    'orvane-canvas://preview/1?v=2 bytes=1-2',
  ]);
  stop();
  // The fetch itself has to fail, which gives 0. A response that the page may read would give 1,
  // whatever its status.
  expect(await window.run(`fetch('${address}').then(() => 1, () => 0)`)).toBe(0);
});

it.each([
  [
    'a link',
    `{ const a = document.createElement('a'); a.href = '$'; document.body.append(a); a.click(); }`,
  ],
  ['a script', `void (location.href = '$')`],
  ['a new window', `void open('$')`],
])('sends %s that leads outside to the system', async (_way, script) => {
  const outside = vi.fn<(url: string) => void>();
  const stop = desktop.pages.onExternalLink(outside);
  await window.run(script.replace('$', 'https://example.com/'));
  await vi.waitFor(() => expect(outside).toHaveBeenCalledWith('https://example.com/'));
  stop();
  // The address went to the system alone, and the shared page has stayed where it was.
  expect(await window.run('location.origin')).toBe('http://app.orvane.localhost');
});

it('leads every port of its names to itself, whoever listens there', async () => {
  const other = createServer((_request, response) => void response.end()).listen(0, '127.0.0.1');
  const asked = vi.fn<() => void>();
  other.on('request', asked);
  // Until the server listens, `address` returns null and the parse below would fail.
  await once(other, 'listening');
  const { port } = z.object({ port: z.number() }).parse(other.address());
  for (const name of ['orvane.localhost', 'preview.orvane-canvas.orvane.localhost']) {
    const address = `http://${name}:${port}/`;
    const ask = `fetch('${address}', { mode: 'no-cors', credentials: 'include' })`;
    // Success and failure both become 0, because the only question is whether the request reached
    // the other server.
    await window.run(`${ask}.then(() => 0, () => 0)`);
  }
  expect(asked).not.toHaveBeenCalled();
  other.close();
});

it('has a menu of its own in text fields, and no keys of a browser', async () => {
  // This is text to paste into a script, so `field` means whatever that script sees: first the
  // local constant, later the global that `Object.assign` has left behind.
  const menu = (entry: string) => `
    field.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, composed: true }));
    [...document.querySelector('[role=menu]').shadowRoot.querySelectorAll('button')]
      .find(({ textContent }) => textContent.startsWith('${entry}')).click();`;
  await window.run(`{
    const field = document.createElement('input');
    document.body.append(field);
    Object.assign(globalThis, { field });
    field.value = 'word';
    field.select();
    ${menu('Cut')}
  }`);
  await vi.waitFor(async () => expect(await window.run('field.value')).toBe(''));
  // The field is empty by now, so the word can only come back from what Cut has stored.
  await window.run(`{ ${menu('Paste')} }`);
  await vi.waitFor(async () => expect(await window.run('field.value')).toBe('word'));

  // `dispatchEvent` returns false when a listener has prevented the default action, so false means
  // that the key is kept from the browser.
  const isLeft = (key: object) =>
    `dispatchEvent(new KeyboardEvent('keydown', { ...${JSON.stringify(key)}, cancelable: true }))`;
  const search = isLeft({ key: 'f', ctrlKey: true });
  const taskManager = isLeft({ key: 'Escape', shiftKey: true });
  expect(await window.run(`[${search}, ${taskManager}]`)).toEqual([false, false]);
});

it('opens generated pages in a window without the bridge', async () => {
  // The last expression of the block is its value. The type is read before the popup closes, and
  // only the text of it is returned.
  const open = `{ const popup = open('', '_blank', 'popup'); const seen = typeof popup.orvane; popup.close(); seen }`;
  expect(await window.run(open)).toBe('undefined');
});

it('lets pages use the microphone once it is allowed, and nothing else', async () => {
  const ask = `Promise.all(['microphone', 'camera', 'geolocation', 'notifications'].map(
    async (name) => (await navigator.permissions.query({ name })).state))`;
  expect(await window.run(ask)).toEqual(['denied', 'denied', 'denied', 'denied']);
  // The permission reaches the running browser through its session, so the page may see the change
  // a little later.
  desktop.pages.allow(['microphone']);
  await vi.waitFor(async () =>
    expect(await window.run(ask)).toEqual(['granted', 'denied', 'denied', 'denied']),
  );
});

it('reports what pages write to the console', async () => {
  const lines = vi.fn<(line: unknown) => void>();
  window.onConsole(lines);
  await window.run(`console.warn('Careful', 1, { a: 2 })`);
  // The arguments are joined with spaces, and an object shows only the name of its class: `{ a: 2
  // }` becomes `Object`.
  const line = expect.objectContaining({ level: 'warning', message: 'Careful 1 Object' });
  await vi.waitFor(() => expect(lines).toHaveBeenCalledWith(line));
});

it('goes on with a page that hung, and misses nothing', async () => {
  const lines: string[] = [];
  const hangs = vi.fn<() => void>();
  window.onConsole(({ message }) => lines.push(message));
  window.onUnresponsive(hangs);
  // The page stands still until its request is answered.
  const answer = Promise.withResolvers<Response>();
  const stop = desktop.pages.serveScheme('orvane-canvas', () => answer.promise);
  // The timer lets `run` return first. After that the synchronous request, made so by the `false`
  // in `open`, blocks the page's thread.
  await window.run(`console.log('before'); void setTimeout(() => {
    const request = new XMLHttpRequest();
    request.open('GET', '${pageAddress('orvane-canvas://preview/')}', false);
    request.withCredentials = true;
    request.send();
    console.log('after');
  })`);
  await vi.waitFor(() => expect(hangs).toHaveBeenCalledOnce());
  window.send(IPC_EVENTS.taskUpdated, 'x'.repeat(1_000_000));
  // A page that stands still takes in nothing, so the million characters wait here. Further down
  // the backlog has to fall below 1000, which shows that the page has caught up.
  expect(window.backlog).toBeGreaterThan(1_000_000);
  answer.resolve(new Response('', { headers: forPages() }));
  stop();
  const found = await window.run(`[typeof ${NOTICE_FUNCTION}, location.pathname]`);
  expect(found).toEqual(['undefined', '/']);
  expect(lines).toEqual(['before', 'after']);
  await vi.waitFor(() => expect(window.backlog).toBeLessThan(1000));
  const outside = new Promise((resolve) => desktop.pages.onExternalLink(resolve));
  // Ways that lead outside have to be noticed after the hang just as before it.
  await window.run(`void (location.href = 'https://example.com/')`);
  expect(await outside).toBe('https://example.com/');
});

it('leads a page elsewhere that hangs for ever, or that only has to move within itself', async () => {
  // The loop never gives the thread back, so the load below has to succeed without any help from
  // the old page.
  await window.run('void setTimeout(() => { for (;;); })');
  window.load('/?next#/tasks');
  await vi.waitFor(async () => expect(await window.run('location.search')).toBe('?next'));
  // Only the hash differs, so the document stays and no new load takes place. The next line asks
  // just once, without `waitFor`, so the new hash has to be there by then.
  window.load('/?next#/agents');
  expect(await window.run('location.hash')).toBe('#/agents');
});

it.skipIf(process.platform !== 'linux')(
  'loads a page again that crashed while its window changed its look',
  async () => {
    // The listener is in place before the processes are killed, so the crash cannot slip by. It
    // removes itself when it is called.
    const crashed = new Promise<void>((resolve) => {
      const stop = window.onCrashed(() => resolve(stop()));
    });
    killPages();
    await crashed;
    window.setTitleBarColor('#404040');
    window.load('/?crashed');
    await vi.waitFor(async () => expect(await window.run('location.search')).toBe('?crashed'));
    // The page that replaces the crashed one has to get its bridge before its own script, too.
    expect(await window.run('seenByPage')).toBe('object');
  },
);

it('keeps a window whose closing is refused', async () => {
  const other = desktop.windows.create(options);
  let mayClose = false;
  // Refuses for as long as `mayClose` is false. The flag is read at each attempt, so changing it
  // later lets the same listener agree.
  other.onClosing((event) => void (mayClose || event.refuse()));
  other.load('/');
  // A page that was kept from leaving stays as it is, too.
  const outside = new Promise((resolve) => desktop.pages.onExternalLink(resolve));
  await other.run(`globalThis.isSame = true; void (location.href = 'https://example.com/')`);
  await outside;
  // The page tries to close the window here and the host does so in the next line; the window has
  // to survive both.
  await other.run('void window.close()');
  other.close();
  expect(other.closed).toBe(false);
  // The mark would be lost if the page had been loaded again, even at the same address.
  expect(await other.run('isSame')).toBe(true);
  mayClose = true;
  other.close();
  expect(other.closed).toBe(true);
  // Sending to a closed window fails at once in the caller instead of losing the message silently.
  expect(() => other.send(IPC_EVENTS.taskUpdated, 1)).toThrow('The window has closed.');
});

it.skipIf(process.platform === 'win32')(
  'opens a window again that is loaded once the browser was killed, and closes the others',
  async () => {
    const other = desktop.windows.create(options);
    other.load('/');
    other.show();
    await other.run('0');
    // Loading from within this listener is what brings the window back. The other window has no
    // such listener, so it is expected to close.
    window.onCrashed(() => window.load('/again'));
    process.kill(browserProcess(), 'SIGKILL');
    await vi.waitFor(() => expect(other.closed).toBe(true));
    expect(await window.run('location.pathname')).toBe('/again');
  },
);

it('prints documents that run nothing and lead nowhere', async () => {
  // Each piece would leave a trace if it took effect. A body 9000 pixels high would spread over
  // several pages, so a count of one shows that neither script ran, and the font shows that the
  // text was printed and not the blank page of the refresh.
  const script = '<script>document.body.style.height = "9000px"</script>';
  const frame = `<iframe srcdoc="<script>parent.document.body.style.height = '9000px'</script>"></iframe>`;
  const refresh = '<meta http-equiv="refresh" content="0; url=about:blank">';
  const pdf = await desktop.system.printToPdf(`${refresh}<body><p>Report</p>${script}${frame}`);
  const text = Buffer.from(pdf).toString('latin1');
  expect(text).toMatch(/^%PDF-/);
  expect(text).toContain('/Count 1');
  expect(text).toContain('/Font');
});

it('captures what lies below the window, and leaves the page as wide as it was', async () => {
  await window.run(`{
    document.body.style = 'height: 3000px; margin: 0; background: linear-gradient(red 2500px, lime 0)';
    globalThis.widths = [];
    addEventListener('resize', () => widths.push(innerWidth));
  }`);
  // The page is red down to 2500 pixels and lime below, so the part starts exactly at the change
  // and its first pixel has to be lime. Its 100 by 50 pixels at scale 2 give a picture of 200 by
  // 100.
  const part = { x: 0, y: 2500, width: 100, height: 50, scale: 2 };
  const [picture = new Uint8Array()] = await window.captureParts({ width: 800, height: 3000 }, [
    part,
  ]);
  const image = await loadImage(Buffer.from(picture));
  expect([image.width, image.height]).toEqual([200, 100]);
  const context = createCanvas(200, 100).getContext('2d');
  context.drawImage(image, 0, 0);
  expect([...context.getImageData(0, 0, 1, 1).data]).toEqual([0, 255, 0, 255]);
  // The set has to hold 800 and nothing else: the page may change its height for the capture, but
  // never its width.
  expect(new Set(await window.run<number[]>('widths'))).toEqual(new Set([800]));
});

it('writes an image in another format and size', async () => {
  const drawn = await window.run<string>(`(() => {
    const canvas = document.createElement('canvas');
    canvas.width = 300;
    canvas.height = 200;
    return canvas.toDataURL().split(',')[1];
  })()`);
  // The canvas of 300 by 200 has to fit into 150 by 150 without losing its shape. The width allows
  // a factor of 0.5, which gives 150 by 100.
  const format = { type: 'image/jpeg', quality: 0.8, maxWidth: 150, maxHeight: 150 } as const;
  const image = await desktop.system.redrawImage(Buffer.from(drawn, 'base64'), format);
  expect(image).toMatchObject({ width: 150, height: 100 });
  // JPEG data begins with these three bytes.
  expect(Buffer.from(image.data).toString('hex')).toMatch(/^ffd8ff/);
});
