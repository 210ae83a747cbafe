// How long a command takes from a window to the main process and back, compared with a bare
// WebSocket. In the application long texts go one way.
import './own-node.mjs';

import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { build } from 'esbuild';
import { WebSocketServer } from 'ws';

import { requireBrowser } from '../scripts/browser.mjs';
import { buildStale } from '../scripts/build.mjs';

/**
 * Sizes are in characters. A case without a goal is measured and printed too, only without a
 * limit.
 */
const CASES = [
  { name: 'a small command', sent: 10, received: 10, times: 500, goal: 1 },
  { name: '1 MB to the main process', sent: 1_000_000, received: 10, times: 50, goal: 20 },
  { name: '1 MB to the window', sent: 10, received: 1_000_000, times: 50, goal: 20 },
  { name: '1 MB there and back', sent: 1_000_000, received: 1_000_000, times: 50, goal: 20 },
  { name: '35 MB to the main process', sent: 35_000_000, received: 10, times: 3 },
];

process.env.ORVANE_BROWSER ??= requireBrowser();
process.env.ORVANE_SMOKE_TEST = '1';
await buildStale();
// Beside the built application, where the host finds its files.
const bundle = join(import.meta.dirname, '../dist/bench/host.mjs');
// The entry point is a relative path, which esbuild resolves from the current folder, so the
// program has to be started in the root of the repository.
await build({
  entryPoints: ['src/desktop/host.ts'],
  bundle: true,
  format: 'esm',
  platform: 'node',
  packages: 'external',
  outfile: bundle,
});
const { createDesktop } = await import(bundle);

const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
const desktop = createDesktop();
// The folder is set before the desktop gets ready, so that the start already uses the temporary
// one.
desktop.app.setUserDataFolder(folder);
await desktop.app.ready();

/** Answers a text that begins with the length of the wanted answer. */
const answer = (text) => 'x'.repeat(Number.parseInt(text, 10));
// The command and the echo server share `answer`, so the two ways differ only in transport. A
// request for 1,000,000 characters arrives as that number padded with spaces, which parseInt
// ignores.
desktop.commands.handle('task:create', async (payload) => answer(payload));
/**
 * Port 0 lets the system choose a free one, which address() can tell only after the server
 * listens. The limit of 536,870,912 bytes leaves ample room for the case of 35 MB.
 */
const echo = new WebSocketServer({ port: 0, host: '127.0.0.1', maxPayload: 2 ** 29 });
await once(echo, 'listening');
echo.on('connection', (socket) =>
  socket.on('message', (data) => socket.send(answer(String(data)))),
);

const window = desktop.windows.create({
  width: 800,
  height: 600,
  title: 'Bench',
  background: '#ffffff',
  bridge: true,
});
window.load('/an-empty-page');
// The outer braces keep the constants local to this script; only `measure` outlives it, for the
// later calls of run(). The socket has a single onmessage handler that each call replaces, so
// texts must go one at a time, as the loop does by awaiting each. The result is the middle time:
// index 250 of 500, or 1 of 3.
await window.run(`{
  const socket = new WebSocket('ws://127.0.0.1:${echo.address().port}');
  const opened = new Promise((resolve) => (socket.onopen = resolve));
  const ways = {
    command: (text) => orvane.invoke('task:create', text),
    socket: (text) => new Promise((resolve) => {
      socket.onmessage = ({ data }) => resolve(data);
      socket.send(text);
    }),
  };
  globalThis.measure = async (way, sent, received, times) => {
    await opened;
    const text = String(received).padEnd(sent);
    const durations = [];
    for (let i = 0; i < times; i++) {
      const started = performance.now();
      await ways[way](text);
      durations.push(performance.now() - started);
    }
    return durations.sort((a, b) => a - b)[Math.floor(times / 2)];
  };
}`);

for (const { name, sent, received, times, goal } of CASES) {
  // The second measurement starts after the first has ended, so the two ways do not compete for
  // the machine.
  const socket = await window.run(`measure('socket', ${sent}, ${received}, ${times})`);
  const command = await window.run(`measure('command', ${sent}, ${received}, ${times})`);
  const ratio = (command / socket).toFixed(2);
  const limit = goal ? `, goal: at most ${goal} ms` : '';
  console.log(`${name}: ${command.toFixed(2)} ms, ${ratio} times a bare socket${limit}`);
}

window.close();
await delay(1000); // The browser writes to its folder until it has ended.
rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
// The echo server is still listening and would keep the process alive.
process.exit();
