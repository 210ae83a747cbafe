// How long a command takes from a window to the main process and back, compared with a bare
// WebSocket that returns what it receives.
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { build } from 'esbuild';
import { WebSocketServer } from 'ws';

import { requireBrowser } from '../scripts/browser.mjs';
import { buildStale } from '../scripts/build.mjs';

const SIZES = [
  { name: 'a small command', length: 10, times: 500, goal: 1 },
  { name: '1 MB of text', length: 1_000_000, times: 50, goal: 20 },
  { name: '35 MB of text', length: 35_000_000, times: 3 },
];

process.env.ORVANE_BROWSER ??= requireBrowser();
process.env.ORVANE_SMOKE_TEST = '1';
await buildStale();
// Beside the built application, where the host finds its files.
const bundle = join(import.meta.dirname, '../dist/bench/host.mjs');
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
desktop.app.setUserDataFolder(folder);
await desktop.app.ready();
desktop.commands.handle('task:create', async (payload) => payload);
const echo = new WebSocketServer({ port: 0, host: '127.0.0.1', maxPayload: 2 ** 29 });
await once(echo, 'listening');
echo.on('connection', (socket) => socket.on('message', (data) => socket.send(String(data))));

const window = desktop.windows.create({
  width: 800,
  height: 600,
  title: 'Bench',
  background: '#ffffff',
  bridge: true,
});
window.load('/an-empty-page');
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
  globalThis.measure = async (way, length, times) => {
    await opened;
    const text = 'x'.repeat(length);
    const durations = [];
    for (let i = 0; i < times; i++) {
      const started = performance.now();
      await ways[way](text);
      durations.push(performance.now() - started);
    }
    return durations.sort((a, b) => a - b)[Math.floor(times / 2)];
  };
}`);

for (const { name, length, times, goal } of SIZES) {
  const socket = await window.run(`measure('socket', ${length}, ${times})`);
  const command = await window.run(`measure('command', ${length}, ${times})`);
  const ratio = (command / socket).toFixed(2);
  const limit = goal ? `, goal: at most ${goal} ms` : '';
  console.log(`${name}: ${command.toFixed(2)} ms, ${ratio} times a bare socket${limit}`);
}

window.close();
await delay(1000); // The browser writes to its folder until it has ended.
rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
process.exit();
