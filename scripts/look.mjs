// Draws a screen with given answers of the main process, and takes pictures of it:
//   node scripts/look.mjs logs                  every look, dark and light, from 900 to 1920 pixels
//   node scripts/look.mjs logs details 900      one look in one width
//   THEME=crimson node scripts/look.mjs logs    in another theme
// What the screen is told stands in its `*.looks.mjs`. One sheet for each look shows all pictures.
import { execFileSync } from 'node:child_process';
import { createReadStream, existsSync, globSync, mkdirSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, extname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

import { chromium } from 'playwright-core';

import { requireBrowser } from './browser.mjs';
import { buildStale } from './build.mjs';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
/**
 * A width named on the command line has to be one of these keys, because the height of the
 * viewport is looked up here.
 */
const HEIGHTS = { 900: 700, 1024: 640, 1280: 800, 1920: 1080 };
/** Both modes, all widths, and the largest font. */
const SHOTS = [
  { width: 900, mode: 'dark', size: 'default' },
  { width: 1280, mode: 'light', size: 'default' },
  { width: 1280, mode: 'dark', size: 'large' },
  { width: 1920, mode: 'dark', size: 'default' },
];
/**
 * The width comes from the command line as text; takePictures turns it into a number for the
 * viewport.
 */
const all = (width) => ['dark', 'light'].map((mode) => ({ width, mode, size: 'default' }));
const TYPES = { '.js': 'text/javascript', '.css': 'text/css', '.svg': 'image/svg+xml' };

const theme = `orvane-${process.env.THEME ?? 'brand'}`;
const [screen, wantedLook, wantedWidth] = process.argv.slice(2);
/**
 * The path found is relative to the root, so it is joined to the root again before the import.
 */
const [file] = globSync(`src/ui/**/${screen}.looks.mjs`, { cwd: root });
if (!file) {
  console.error(`There is no ${screen}.looks.mjs. Write one beside the screen, as logs has one.`);
  process.exit(1);
}
const {
  address,
  looks,
  isNewUser = false,
  isWorkshop,
  stored,
} = await import(pathToFileURL(join(root, file)));
const pictures = join(tmpdir(), 'orvane-looks', screen);

const pages = isWorkshop ? 'dist/workshop/browser' : 'dist/ui';
if (isWorkshop) buildWorkshop();
else await buildStale();
const server = serve();
const browser = await chromium.launch({ executablePath: requireBrowser() });
try {
  // A run for a single look leaves the pictures of the others in place.
  if (!wantedLook) rmSync(pictures, { recursive: true, force: true });
  mkdirSync(pictures, { recursive: true });
  const names = Object.keys(looks).filter((name) => !wantedLook || name === wantedLook);
  const shots = wantedWidth ? all(wantedWidth) : SHOTS;
  // The shots run side by side, each in a browser context of its own. The result is ordered by
  // shot, then by look, and a sheet needs it the other way round: with four shots and two looks,
  // the second sheet takes item 1 of each of the four lists.
  const taken = await Promise.all(shots.map((shot) => takePictures(names, shot)));
  for (const [index, name] of names.entries()) {
    await drawSheet(
      name,
      taken.map((images) => images[index]),
    );
  }
} finally {
  // This also runs after a failure; a server still listening would keep the program from ending.
  await browser.close();
  server.close();
}

/** Pages for developers are in development builds alone. */
function buildWorkshop() {
  const ng = join(root, 'node_modules/@angular/cli/bin/ng.js');
  const options = [
    '--configuration=development',
    '--output-path=dist/workshop',
    '--progress=false',
  ];
  execFileSync(process.execPath, [ng, 'build', ...options], { cwd: root, stdio: 'inherit' });
}

/**
 * Port 0 lets the system pick a free one, which takePictures reads from the server's address. The
 * query is dropped before the file is looked up, so "/?theme=…" gives index.html.
 */
function serve() {
  return createServer(({ url }, response) => {
    const { pathname } = new URL(url, 'http://localhost');
    const path = join(root, pages, pathname === '/' ? 'index.html' : pathname);
    if (!existsSync(path)) return response.writeHead(404).end();
    response.setHeader('content-type', TYPES[extname(path)] ?? 'text/html');
    return createReadStream(path).pipe(response);
  }).listen(0, '127.0.0.1');
}

/** All looks in one size and mode, one after the other. */
async function takePictures(names, { width, mode, size }) {
  // What the looks file stores comes first, so the theme, mode, font and size of the shot win over
  // it.
  const settings = { ...stored, theme, themeMode: mode, font: 'inter', fontSize: size };
  // Replaced before each look is loaded. The function exposed below reads it at call time, so one
  // exposure serves all looks.
  let answers = {};
  const context = await browser.newContext({ viewport: { width: +width, height: HEIGHTS[width] } });
  // Playwright sends the function to the page as text and runs it before the page's own scripts.
  // It can therefore use nothing of this module but its argument.
  await context.addInitScript(installBridge, isNewUser);
  // A channel without an answer succeeds with undefined. An answer that throws reaches the page as
  // a failure, with the code of the error or HANDLER_ERROR.
  await context.exposeFunction('answer', async (channel, payload) => {
    try {
      return { ok: true, data: await answers[channel]?.(payload) };
    } catch (error) {
      return { ok: false, error: { code: error.code ?? 'HANDLER_ERROR', message: error.message } };
    }
  });
  const page = await context.newPage();
  page.on('pageerror', (error) => console.error(error.stack));
  // Playwright's evaluate passes a single argument, hence the pair. The inner tell is the one that
  // installBridge puts into the page.
  const tell = (channel, payload) =>
    page.evaluate(([event, carried]) => globalThis.tell(event, carried), [channel, payload]);

  const images = [];
  for (const name of names) {
    const look = looks[name];
    answers = {
      'settings:get': () => settings,
      'app:info': () => ({ version: '1.0.0', build: 'look' }),
      'provider:list': () => [],
      'metrics:checkConnectivity': () => true,
      // Made anew for each picture where an answer changes from call to call.
      ...(typeof look.answers === 'function' ? look.answers() : look.answers),
    };
    const { port } = server.address();
    // All looks of a shot share one address, and going to the same address with a hash would not
    // load the page again. The blank page between them forces a fresh start with the new answers.
    await page.goto('about:blank');
    await page.goto(`http://127.0.0.1:${port}/?theme=${theme}&mode=${mode}#${address}`);
    // Angular puts the routed component right behind its outlet, so this waits until the screen
    // exists.
    await page.waitForSelector('main router-outlet + *');
    await page.waitForTimeout(500);
    await look.act?.(page, tell);
    await page.waitForTimeout(300);
    // The look "details" gives details-900-dark.png, or details-1280-dark-large.png in the large
    // font.
    const file = `${name}-${width}-${mode}${size === 'default' ? '' : `-${size}`}.png`;
    images.push(await page.screenshot({ path: join(pictures, file) }));
  }
  return images;
}

/** One picture with all sizes and modes of a look. */
async function drawSheet(name, taken) {
  const sheet = await browser.newPage({ viewport: { width: 1900, height: 100 } });
  // The pictures travel inside the markup, as a page filled by setContent may not load files from
  // the disk.
  const images = taken.map(
    (image) => `<img src="data:image/png;base64,${image.toString('base64')}">`,
  );
  await sheet.setContent(
    `<body style="margin:0;background:#888;display:grid;gap:8px;grid-template-columns:1fr 1fr">
    <style>img{width:100%}</style>${images.join('')}`,
  );
  await sheet.screenshot({ path: join(pictures, `${name}.png`), fullPage: true });
  await sheet.close();
  console.log(join(pictures, `${name}.png`));
}

/** Gives a page what the bridge gives it in the application. */
function installBridge(isNewUser) {
  // The script runs on the blank page too, where touching localStorage throws. Clearing it keeps
  // one look from seeing what an earlier one stored in the same context.
  if (location.protocol === 'http:') {
    localStorage.clear();
    const preferences = JSON.stringify({ welcomeDismissed: !isNewUser });
    localStorage.setItem('orvane:tour:preferences.v1', preferences);
  }
  const listeners = new Map();
  globalThis.tell = (channel, payload) =>
    listeners.get(channel)?.forEach((listener) => listener({ channel, payload }));
  globalThis.orvane = {
    invoke: (channel, payload) => globalThis.answer(channel, payload),
    on(channel, listener) {
      // A set holds a listener once for each channel, however often it subscribes, and one
      // unsubscribing ends it.
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
      return () => listeners.get(channel).delete(listener);
    },
    writeClipboard: async () => true,
  };
}
