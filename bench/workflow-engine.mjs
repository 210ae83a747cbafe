// What the engine adds to a step, how a loop grows with its rounds, and what a long queue costs.
// Run it with `node --expose-gc bench/workflow-engine.mjs`.
import './own-node.mjs';

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';

import { build } from 'esbuild';

const STEPS = 1000;
const ROUNDS = [1000, 10_000];
const TASKS = 10_000;

/**
 * The database and the user data go into this folder, which is removed at the end. The environment
 * is set before the bundle is imported below, so a module that reads it while loading already
 * finds these values.
 */
const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
Object.assign(process.env, {
  ORVANE_E2E_TEST: '1',
  ORVANE_SMOKE_USER_DATA: folder,
  ORVANE_LOG_SILENT: '1',
});

// Beside the built application, where its packages are found.
const bundle = join(import.meta.dirname, '../dist/bench/workflow-engine.mjs');
// One entry re-exports everything, so the bundle holds a single copy of each module: the database
// opened and the handlers provided here are the ones that the engine works with.
await build({
  stdin: {
    contents: `
      export { flushLogger } from './src/main/core/logger';
      export { closeDatabase, initDatabase, withTransaction } from './src/main/database/client';
      export { taskRepo } from './src/main/database/repos/task-repo';
      export { readyTasks } from './src/main/engine/queue/ready-tasks';
      export { sampleTask } from './src/main/engine/task-run.fixture';
      export { provideStepHandlers } from './src/main/engine/step-handlers';
      export { getStepHandler } from './src/main/steps/handlers';
      export { workflowEngine } from './src/main/engine/workflow-engine';
      export { sampleStep } from './src/shared/workflow/samples';`,
    resolveDir: join(import.meta.dirname, '..'),
  },
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  outfile: bundle,
});
const orvane = await import(bundle);
orvane.provideStepHandlers(orvane.getStepHandler);
orvane.initDatabase({ filePath: join(folder, 'bench.db') });

/**
 * Runs a task of these steps. Tells the processor time that it took, which other programs change
 * less than the clock's, and for how long at most the main loop was busy.
 */
async function run(steps) {
  // The limit of 1440 minutes is a whole day, so that the long loop is not cut off by it.
  const id = orvane.sampleTask(steps, { timeoutMinutes: 1440 });
  const loop = monitorEventLoopDelay({ resolution: 1 });
  loop.enable();
  // Counts the processor time of the whole process. Passing this value back in after the run gives
  // the difference alone.
  const started = process.cpuUsage();
  await orvane.workflowEngine.run(id);
  const { user, system } = process.cpuUsage(started);
  loop.disable();
  // A run that failed early would look fast, so anything but a completed one ends the benchmark.
  const { status, errorMessage } = orvane.taskRepo.get(id);
  if (status !== 'COMPLETED') throw new Error(`The run ended ${status}: ${errorMessage}`);
  // Processor time comes in microseconds and the delay in nanoseconds; both leave here as
  // milliseconds. 1,500,000 µs for 1,000 steps become 1500, which is printed as 1.50 ms each.
  return { time: (user + system) / 1000, busy: loop.max / 1e6 };
}

/** Several steps may publish this one result. */
const set = (id) => orvane.sampleStep(id, 'VARIABLE_SET', { key: 'totalEdits', value: '1' });

// Lets the engine's code warm up; the result is dropped.
await run(Array.from({ length: 100 }, (_, n) => set(`warm${n}`)));
const steps = await run(Array.from({ length: STEPS }, (_, n) => set(`step${n}`)));
console.log(
  `${STEPS} steps: ${(steps.time / STEPS).toFixed(2)} ms each (goal: under 2), main loop busy for at most ${steps.busy.toFixed(0)} ms (goal: 20)`,
);

const loops = [];
for (const rounds of ROUNDS) {
  const items = JSON.stringify(Array.from({ length: rounds }, (_, n) => ({ n })));
  // Exists only under `--expose-gc`. Without it the call is skipped, and the memory figure also
  // counts garbage not yet collected.
  globalThis.gc?.();
  const before = process.memoryUsage().heapUsed;
  // The loop takes its rounds from the result that the step `rows` publishes, one for each item of
  // the JSON list, so `rows` has to stand before it in the run.
  const loop = orvane.sampleStep(
    'loop',
    'LOOP_STEPS',
    { source: '{{ results.rows }}' },
    {
      loopBody: [set('inner')],
    },
  );
  const rows = orvane.sampleStep('rows', 'VARIABLE_SET', { key: 'rows', value: items });
  const result = await run([rows, loop]);
  globalThis.gc?.();
  const memory = (process.memoryUsage().heapUsed - before) / 1e6;
  // Kept in the order of ROUNDS, because the last line divides the second by the first. A ratio
  // near 1 means that the cost of a round does not grow with their number.
  loops.push(result.time / rounds);
  console.log(
    `${rounds} rounds: ${(result.time / rounds).toFixed(2)} ms each, ${memory.toFixed(1)} MB more afterwards, main loop busy for at most ${result.busy.toFixed(0)} ms`,
  );
}
console.log(`A round of the long loop takes ${(loops[1] / loops[0]).toFixed(2)} times as long`);

// All tasks are stored in one transaction instead of being committed one by one.
orvane.withTransaction(() => {
  for (let n = 0; n < TASKS; n++) {
    // Every tenth task waits, which makes 1,000 queued ones among 9,000 completed ones.
    const status = n % 10 === 0 ? 'QUEUED' : 'COMPLETED';
    orvane.sampleTask([set('a')], {}, { status });
  }
});
/**
 * `take(3)` draws only as many ready tasks as it needs, and `toArray` is what makes it draw them.
 */
const times = {
  'the list': () => orvane.taskRepo.list(),
  'its counts': () => orvane.taskRepo.countByStatus(['QUEUED']),
  'a dispatch pass': () => orvane.readyTasks(new Map()).take(3).toArray(),
};
for (const [what, work] of Object.entries(times)) {
  // The first call is not timed, so one-time preparation stays out of the average of ten.
  work();
  const started = performance.now();
  for (let n = 0; n < 10; n++) work();
  console.log(
    `${TASKS} tasks: ${what} takes ${((performance.now() - started) / 10).toFixed(1)} ms`,
  );
}

// The database is closed and the log written out before their folder goes. The exit then ends
// whatever would still keep the process alive.
orvane.closeDatabase();
await orvane.flushLogger();
rmSync(folder, { recursive: true, force: true });
process.exit();
