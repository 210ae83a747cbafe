// How long a start takes, from the first process to the first picture of the main window, compared
// with a bare browser that opens an empty page. Needs a display: `xvfb-run node bench/start.mjs`.
import './own-node.mjs';

import { spawn } from 'node:child_process';
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { requireBrowser } from '../scripts/browser.mjs';
import { buildStale } from '../scripts/build.mjs';

const ROUNDS = Number(process.argv[2] ?? 7);
const browser = process.env.ORVANE_BROWSER ?? requireBrowser();
const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));

/** The browser with a port, through which this program asks when the first picture was there. */
const openBrowser = join(folder, 'browser.sh');
writeFileSync(openBrowser, `#!/bin/sh\nexec "${browser}" "$@" --remote-debugging-port=0\n`);
chmodSync(openBrowser, 0o755);

const root = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
const bareData = join(folder, 'bare');
const emptyPage = 'data:text/html,<title>Empty</title><p>.';

const starts = {
  'empty page': {
    command: [
      openBrowser,
      '--no-first-run',
      `--user-data-dir=${bareData}`,
      `--app=${emptyPage}`,
      ...root,
    ],
    browserData: bareData,
    isMainWindow: (url) => url.startsWith('data:'),
  },
  Orvane: {
    command: [process.execPath, 'dist/app/main.js'],
    browserData: join(folder, 'config/Orvane/browser'),
    isMainWindow: (url) => /^http:\/\/app\.orvane\.localhost\/[?#]/.test(url),
  },
};

/** Milliseconds from starting the program to the first content on the screen. */
async function measure({ command: [program, ...args], browserData, isMainWindow }) {
  const portFile = join(browserData, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const started = Date.now();
  const child = spawn(program, args, {
    stdio: 'ignore',
    env: {
      ...process.env,
      HOME: folder,
      XDG_CONFIG_HOME: join(folder, 'config'),
      ORVANE_BROWSER: openBrowser,
    },
  });
  const ended = new Promise((resolve) => child.on('exit', resolve));
  try {
    while (!existsSync(portFile)) await delay(5);
    return (await firstPaint(portFile, isMainWindow)) - started;
  } finally {
    child.kill();
    await ended;
    await delay(500); // The browser ends after the program that started it.
  }
}

async function firstPaint(portFile, isMainWindow) {
  for (;;) {
    // The browser creates the file before it writes the port.
    const [port] = readFileSync(portFile, 'utf8').split('\n');
    const pages = await fetch(`http://127.0.0.1:${port}/json/list`).then(
      (response) => response.json(),
      () => [],
    );
    const page = pages.find(({ type, url }) => type === 'page' && isMainWindow(url));
    const time = page && (await evaluate(page.webSocketDebuggerUrl, PAINT_TIME));
    if (time) return time;
    await delay(20);
  }
}

const PAINT_TIME = `(() => {
  const [paint] = performance.getEntriesByName('first-contentful-paint');
  return paint && performance.timeOrigin + paint.startTime;
})()`;

async function evaluate(address, expression) {
  const socket = new WebSocket(address);
  await new Promise((resolve) => (socket.onopen = resolve));
  const params = { expression, returnByValue: true };
  socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }));
  const { data } = await new Promise((resolve) => (socket.onmessage = resolve));
  socket.close();
  return JSON.parse(data).result?.result?.value;
}

const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

await buildStale();
const times = { 'empty page': [], Orvane: [] };
// In turns, so that a busy machine slows both down. The first round only fills the caches.
for (let round = 0; round <= ROUNDS; round++) {
  for (const [name, start] of Object.entries(starts)) {
    const time = await measure(start);
    if (round > 0) times[name].push(time);
  }
}
rmSync(folder, { recursive: true, force: true, maxRetries: 20 });

const [empty, orvane] = Object.values(times).map(median);
console.log(`empty page ${empty.toFixed(0)} ms, Orvane ${orvane.toFixed(0)} ms`);
console.log(`ratio ${(orvane / empty).toFixed(2)} (goal: at most 2)`);
