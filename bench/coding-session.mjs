// What happens between two answers of a coding agent's model, in a small and a large repository, and
// what a long session costs. Run it with `node --expose-gc bench/coding-session.mjs`.
import './own-node.mjs';

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { build } from 'esbuild';

const TURNS = 200;
const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
// These are set before the bundle is imported, so code that runs while it loads already finds
// them.
Object.assign(process.env, {
  ORVANE_E2E_TEST: '1',
  ORVANE_SMOKE_USER_DATA: folder,
  ORVANE_LOG_SILENT: '1',
});

/**
 * Everything comes from one bundle, so that all of it shares one copy of each module. With
 * separate bundles, the desktop and the database set up here would be unknown to the agent's code.
 */
const program = `
  export { createFakeDesktop } from './src/desktop/fake-desktop';
  export { installDesktop } from './src/desktop/desktop';
  export { flushLogger } from './src/main/core/logger';
  export { closeDatabase, initDatabase } from './src/main/database/client';
  export { runAgenticCoding } from './src/main/agents/session/agentic-coder';
  export { sampleContext } from './src/main/step-kit/step-context.fixture';
  export { workerPool } from './src/main/workers/worker-pool';
  export { providerAt } from './tests/peers/model-server/provider';
  export { startModelServer } from './tests/peers/model-server/model-server';`;
const root = join(import.meta.dirname, '..');
const node = { bundle: true, platform: 'node', format: 'esm' };
const external = ['undici', 'simple-git'];
writeFileSync(join(folder, 'package.json'), '{ "type": "module" }');
// Beside the built application, where its packages are found.
const bundle = join(root, 'dist/bench/coding-session.mjs');
// The two builds do not depend on each other. The workers go below the temporary folder, which the
// fake desktop is then given as the application's folder.
await Promise.all([
  build({
    ...node,
    packages: 'external',
    stdin: { contents: program, resolveDir: root },
    outfile: bundle,
  }),
  build({
    ...node,
    external,
    entryPoints: {
      ai: join(root, 'src/workers/ai/entry.ts'),
      scan: join(root, 'src/workers/scan/entry.ts'),
    },
    outdir: join(folder, 'dist/app/workers'),
  }),
]);
const orvane = await import(pathToFileURL(bundle));

const desktop = orvane.createFakeDesktop();
desktop.app.folder = folder;
orvane.installDesktop(desktop);
orvane.initDatabase({ filePath: join(folder, 'bench.db') });

const ACTIONS = {
  // Turn 103 reads src/part3/file3.ts, which repository() has written whenever it made at least
  // 100 files. The warm-up with 10 files has only part0 to part9.
  read: (turn) => ({ action: 'read_file', path: `src/part${turn % 100}/file${turn % 100}.ts` }),
  // The name carries the turn, so each write adds a file of 2,000 characters instead of replacing
  // one, and the workspace grows during the session.
  write: (turn) => ({ action: 'write_file', path: `new${turn}.ts`, contents: 'x\n'.repeat(1000) }),
  command: (turn) => ({ action: 'run_command', command: `echo ${turn}` }),
};
/**
 * The order of the keys sets the rotation: turn 1 asks for KINDS[1], a write, turn 2 for a
 * command, turn 3 for a read.
 */
const KINDS = Object.keys(ACTIONS);

function repository(count) {
  const path = join(folder, `${count}`);
  const text = 'export const value = compute(input, options);\n'.repeat(100);
  for (let file = 0; file < count; file++) {
    const part = join(path, 'src', `part${file % 100}`);
    if (file < 100) mkdirSync(part, { recursive: true });
    writeFileSync(join(part, `file${file}.ts`), `${file} ${text}`);
  }
  return path;
}

/** One session. Tells the time from each answer to the next question, by kind of action. */
async function session(workspaceDir) {
  const times = Object.fromEntries(KINDS.map((kind) => [kind, []]));
  let turn = 0;
  let longest = 0;
  const server = await orvane.startModelServer({
    answer({ messages }) {
      // The server is in this process too, and keeps what it hears.
      server.calls.length = 0;
      // The whole conversation comes with each question, so its length is summed anew and only the
      // longest is kept.
      const chars = messages.reduce((sum, { text }) => sum + text.length, 0);
      longest = Math.max(longest, chars);
      const kind = KINDS[++turn % KINDS.length];
      // Turns 1 to 199 ask for an action and turn 200 finishes, which is the same number that
      // runAgenticCoding is given.
      return JSON.stringify(turn < TURNS ? ACTIONS[kind](turn) : { action: 'finish' });
    },
  });
  // The span between these two is the agent's own work, without the time the model server takes.
  // It is filed when the next answer has already raised `turn`, so the action it belongs to is
  // that of `turn - 1`: at turn 5 that is KINDS[4 % 3], a write.
  let answeredAt;
  let readyAt;
  const context = {
    workspaceDir,
    providers: [orvane.providerAt(server, 'OPENAI_COMPATIBLE')],
    observeAgent({ category }) {
      if (category !== 'model') return;
      if (readyAt) times[KINDS[(turn - 1) % KINDS.length]].push(readyAt - answeredAt);
      answeredAt = performance.now();
    },
    /** The last thing before each question. */
    waitIfPaused: async () => void (readyAt = performance.now()),
  };
  await orvane.runAgenticCoding(orvane.sampleContext({}, {}, context), 'Write some files', TURNS);
  server.stop();
  // Tokens are estimated at four characters each, so the goal of 60,000 tokens stands for 240,000
  // characters.
  return { times, tokens: longest / 4 };
}

/** Whatever else the machine does only makes it longer. */
const quick = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 10)];

// This session warms up workers and code, and its result is dropped. Otherwise the smaller
// repository, measured first, would bear that cost.
await session(repository(10));
for (const count of [100, 5000]) {
  // The function exists only with --expose-gc. Without the flag the call is skipped, and the
  // memory figure includes garbage not yet collected.
  globalThis.gc?.();
  const before = process.memoryUsage().heapUsed;
  const { times, tokens } = await session(repository(count));
  globalThis.gc?.();
  const memory = (process.memoryUsage().heapUsed - before) / 1e6;
  // Of 67 times for writes, `quick` takes index 6, the seventh shortest, so one unusually low
  // value does not decide the figure.
  const shown = KINDS.map((kind) => `${kind} ${quick(times[kind]).toFixed(1)} ms`);
  console.log(
    `${count} files, ${TURNS} turns: ${shown.join(', ')} until the next question (goal: 50), questions of up to ${Math.round(tokens)} tokens (goal: 60000), ${memory.toFixed(0)} MB more (goal: 50)`,
  );
}

// Workers, database and logger are done with before the folder goes, because bench.db and the
// built workers lie in it.
orvane.workerPool.disposeAll();
orvane.closeDatabase();
await orvane.flushLogger();
rmSync(folder, { recursive: true, force: true });
process.exit();
