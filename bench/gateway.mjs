// What the AI gateway adds to a call: the same chat through the gateway and straight through the
// worker, with a real worker process and a model server on loopback. Run it with
// `node bench/gateway.mjs`.
import './own-node.mjs';

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { build } from 'esbuild';

/**
 * The own-node import passes the arguments on when it starts the program again, so the count is
 * still at index 2 there.
 */
const ROUNDS = Number(process.argv[2] ?? 300);
const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
// These have to be in place before bench.js is imported, since its modules may read them as they
// load.
Object.assign(process.env, {
  ORVANE_E2E_TEST: '1',
  ORVANE_SMOKE_USER_DATA: folder,
  ORVANE_LOG_SILENT: '1',
});

/**
 * The gateway and the direct call use the same worker pool, because both come from this one
 * bundle.
 */
const program = `
  export { createFakeDesktop } from './src/desktop/fake-desktop';
  export { installDesktop } from './src/desktop/desktop';
  export { flushLogger } from './src/main/core/logger';
  export { closeDatabase, initDatabase } from './src/main/database/client';
  export { createAiGateway } from './src/main/providers/gateway/ai-gateway';
  export { workerPool } from './src/main/workers/worker-pool';
  export { providerAt } from './tests/peers/model-server/provider';
  export { startModelServer } from './tests/peers/model-server/model-server';`;
const root = join(import.meta.dirname, '..');
const node = { bundle: true, platform: 'node', format: 'esm', external: ['undici'] };
writeFileSync(join(folder, 'package.json'), '{ "type": "module" }');
await Promise.all([
  build({
    ...node,
    stdin: { contents: program, resolveDir: root },
    outfile: join(folder, 'bench.js'),
  }),
  build({
    ...node,
    entryPoints: { ai: join(root, 'src/workers/ai/entry.ts') },
    outdir: join(folder, 'dist/app/workers'),
  }),
]);
const orvane = await import(pathToFileURL(join(folder, 'bench.js')));

const desktop = orvane.createFakeDesktop();
desktop.app.folder = folder;
orvane.installDesktop(desktop);
orvane.initDatabase({ filePath: join(folder, 'bench.db') });
/**
 * The answer comes as several pieces, so the first piece and the end are separate moments. It is
 * the same for every call, which leaves the way as the only difference.
 */
const server = await orvane.startModelServer({
  answer: () => ({ text: ['One ', 'two ', 'three'] }),
});
const provider = orvane.providerAt(server, 'OPENAI_COMPATIBLE');
/**
 * The sentence has 16 characters with its space, so each question carries 8,000.
 */
const messages = [{ role: 'user', content: 'Count to three. '.repeat(500) }];

const gateway = orvane.createAiGateway([provider], { taskId: 'TK1' });
/**
 * Both entries take a progress callback and return a promise, so `measure` can treat them alike.
 */
const ways = {
  worker: (onProgress) =>
    orvane.workerPool.call('ai', 'ai:chat', { provider, messages }, { onProgress }),
  gateway: (onProgress) => gateway.chat(messages, [], onProgress),
};

/** Milliseconds until the first piece of the answer and until its end. */
async function measure(ask) {
  const started = performance.now();
  let first;
  // Only the first call sets `first`; later pieces leave it alone. It stays undefined if no
  // progress is ever reported.
  await ask(() => (first ??= performance.now() - started));
  return { first, whole: performance.now() - started };
}

const times = { worker: [], gateway: [] };
// The ways alternate within each round, so a slow spell of the machine falls on both. Each call is
// awaited, so they never overlap.
for (let round = 0; round < ROUNDS; round++) {
  for (const [way, ask] of Object.entries(ways)) times[way].push(await measure(ask));
}
// The first rounds start the worker and warm everything up.
const median = (way, moment) =>
  times[way]
    .slice(ROUNDS / 10)
    .map((time) => time[moment])
    .sort((a, b) => a - b)[Math.floor((ROUNDS * 0.9) / 2)];
for (const [moment, what] of [
  ['first', 'first piece'],
  ['whole', 'whole answer'],
]) {
  // Of 300 rounds the median leaves out 30, sorts the other 270 and takes index 135. The figure
  // printed as "more" is the difference of two medians, not the median of the differences per
  // round.
  const [direct, through] = [median('worker', moment), median('gateway', moment)];
  console.log(
    `${what}: ${through.toFixed(1)} ms through the gateway, ${direct.toFixed(1)} ms without, ${(through - direct).toFixed(1)} ms more`,
  );
}

// The folder goes last, after the database in it is closed and the log is written. No
// process.exit() follows, so anything left open here would keep the program from ending.
server.stop();
orvane.workerPool.disposeAll();
orvane.closeDatabase();
await orvane.flushLogger();
rmSync(folder, { recursive: true, force: true });
