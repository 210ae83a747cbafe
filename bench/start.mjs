// How long a start takes, from the first process to the first picture and to that of the main window,
// compared with a bare browser that opens an empty page. Needs a display:
// `xvfb-run node bench/start.mjs`.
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

/** The browser with a port, through which this program hears of every picture. */
const openBrowser = join(folder, 'browser.sh');
writeFileSync(openBrowser, `#!/bin/sh\nexec "${browser}" "$@" --remote-debugging-port=0\n`);
chmodSync(openBrowser, 0o755);

const root = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
const bareData = join(folder, 'bare');
const emptyPage = 'data:text/html,<title>Empty</title><p>.';

const starts = [
  {
    command: [
      openBrowser,
      '--no-first-run',
      `--user-data-dir=${bareData}`,
      `--app=${emptyPage}`,
      ...root,
    ],
    browserData: bareData,
    pictures: ['empty page'],
  },
  {
    command: [process.execPath, 'dist/app/main.js'],
    browserData: join(folder, 'config/Orvane/browser'),
    pictures: ['splash', 'main window'],
  },
];

/** The most that each may take, as a multiple of the empty page. */
const GOALS = { splash: 1.3, 'main window': 2 };

/** Milliseconds from starting the program to the first content of each of its pages. */
async function measure({ command: [program, ...args], browserData, pictures }) {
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
      // As scripts/start.mjs has it for every start but the first.
      NODE_COMPILE_CACHE: join(folder, 'compiled-code'),
    },
  });
  const ended = new Promise((resolve) => child.on('exit', resolve));
  try {
    // The browser creates the file before it writes the address.
    const address = () => existsSync(portFile) && readFileSync(portFile, 'utf8').split('\n');
    while (!address()[1]) await delay(2);
    const times = await firstPaints(address(), pictures.length);
    return times.map((time) => time - started);
  } finally {
    child.kill();
    await ended;
    await delay(500); // The browser ends after the program that started it.
  }
}

/** When each of the pages that follow each other in the first window had drawn something. */
async function firstPaints([port, path], count) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`);
  await new Promise((resolve) => (socket.onopen = resolve));
  let id = 0;
  const send = (method, params, sessionId) =>
    socket.send(JSON.stringify({ id: ++id, method, params, sessionId }));
  const times = new Map();
  const done = new Promise((resolve) => {
    socket.onmessage = ({ data }) => {
      const { method, params } = JSON.parse(data);
      if (method === 'Target.attachedToTarget' && params.targetInfo.type === 'page') {
        send('Page.enable', {}, params.sessionId);
        send('Page.setLifecycleEventsEnabled', { enabled: true }, params.sessionId);
      }
      if (method !== 'Page.lifecycleEvent' || params.name !== 'firstContentfulPaint') return;
      if (!times.has(params.loaderId)) times.set(params.loaderId, Date.now());
      if (times.size === count) resolve();
    };
  });
  send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true });
  await done;
  socket.close();
  return [...times.values()];
}

const best = (values) => Math.min(...values);
const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

await buildStale();
const times = {};
// In turns, so that a busy machine slows both down. The first round only fills the caches.
for (let round = 0; round <= ROUNDS; round++) {
  for (const start of starts) {
    const measured = await measure(start);
    if (round === 0) continue;
    start.pictures.forEach((name, index) => (times[name] ??= []).push(measured[index]));
  }
}
rmSync(folder, { recursive: true, force: true, maxRetries: 20 });

const empty = times['empty page'];
console.log(`empty page: ${median(empty).toFixed(0)} ms`);
for (const [name, goal] of Object.entries(GOALS)) {
  const [ratio, ofBest] = [median, best].map((of) => (of(times[name]) / of(empty)).toFixed(2));
  console.log(`${name}: ${ratio} times as long, ${ofBest} in the best case (goal: ${goal})`);
}
