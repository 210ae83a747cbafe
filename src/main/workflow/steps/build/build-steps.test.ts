/*
 * Runs the BUILD_VERIFICATION handler against small projects on disk, with a real build worker and
 * a temporary database. Calls to the 'ai' worker are answered from the `fixes` queue, so a test
 * decides what the model proposes. `run` fills a new workspace and hands it to `runIn`, which
 * executes the step and gathers its failure, results, messages and repair history for the
 * assertions.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { trackedProcessTrees } from '#node/processes/process-trees';
import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';
import type { ExecutionBag } from '#shared/workflow/step-context';

import { providerAt } from '../../../../../tests/peers/model-server/provider';
import { useTemporaryDatabase } from '../../../database/database.fixture';
import { repairRepo } from '../../../database/repos/repair-repo';
import { taskRepo } from '../../../database/repos/task-repo';
import { useWorkerPrograms } from '../../../workers/worker-programs.fixture';
import { workerPool } from '../../../workers/worker-pool';
import { sampleTask } from '../../task-run.fixture';
import { getStepHandler } from '../handlers';
import { sampleContext } from '../support/step-context.fixture';

const folder = useTemporaryDatabase();
// Only the build program is bundled, since the spy below answers 'ai' calls before they reach a
// worker.
useWorkerPrograms(folder, { build: 'build/entry.ts' });

/** The edits that the model proposes, in turn. */
let fixes: JsonRecord[];
beforeEach(() => {
  fixes = [];
  // Bound before the spy is set, so that other workers' calls reach the real method and not the
  // mock itself.
  const call = workerPool.call.bind(workerPool);
  vi.spyOn(workerPool, 'call').mockImplementation(async (worker, op, payload, options) => {
    if (worker !== 'ai') return call(worker, op, payload, options);
    const fix = fixes.shift();
    // An empty queue rejects the call, so a test has to queue one fix for each answer it wants
    // from the model.
    if (!fix) throw new Error('The model has no idea.');
    return { ...fix, __usage: {} };
  });
});
afterEach(() => vi.restoreAllMocks());

function run(
  type: StepType,
  files: Readonly<Record<string, string>>,
  inputs?: JsonRecord,
  bag?: Partial<ExecutionBag>,
) {
  const workspaceDir = mkdtempSync(join(folder, 'workspace-'));
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(workspaceDir, name)), { recursive: true });
    writeFileSync(join(workspaceDir, name), text);
  }
  return runIn(workspaceDir, type, inputs, bag);
}

/**
 * Takes a folder that exists already, so that a test can watch its files while the step still
 * runs. `inputs` are spread last and may override the native sandbox mode.
 */
async function runIn(
  workspaceDir: string,
  type: StepType,
  inputs: JsonRecord = {},
  bag: Partial<ExecutionBag> = {},
) {
  const task = taskRepo.get(sampleTask([]));
  if (!task) throw new Error('There is no task.');
  const messages: (string | null)[] = [];
  const context = sampleContext({}, bag, {
    task,
    workspaceDir,
    providers: [providerAt({ baseUrls: {} }, 'OPENAI_COMPATIBLE', { id: 'a' })],
    setTaskMessage: (message) => void messages.push(message),
  });
  const { execute } = await getStepHandler(type);
  // A rejection becomes a value here, so that a test can look at the failure together with the
  // results and messages; `failure` stays undefined when the step succeeds.
  const failure = await execute(
    sampleStep('step', type, { sandboxMode: 'native', ...inputs }),
    context,
  ).catch((error: Error) => error);
  return {
    failure: failure?.message,
    results: context.bag.results,
    buildResult: context.bag.buildResult,
    lines: context.lines,
    message: messages.at(-1),
    workspaceDir,
    history: repairRepo.listByTask(task.id),
  };
}

const npmProject = (scripts: Record<string, string>, files: Record<string, string> = {}) => ({
  'package.json': JSON.stringify({ name: 'sample', version: '1.0.0', scripts }),
  ...files,
});

// Lint and Test exit with 1 in the Node project, yet the step passes with no errors: here only the
// Build script, which prints 42 and exits with 0, has to succeed.
it.each([
  ['Generic', {}, ['No-op']],
  [
    'Node',
    npmProject({ lint: 'exit 1', build: 'node -p 6*7', test: 'exit 1' }),
    ['Dependency Validation', 'Lint', 'Build', 'Test'],
  ],
])('passes a build of kind "%s"', async (adapter, files, steps) => {
  const { failure, results, buildResult, message } = await run('BUILD_VERIFICATION', files);
  expect(failure).toBeUndefined();
  expect(results).toEqual({
    buildOk: true,
    buildSandboxMode: 'native',
    buildSandboxImage: null,
    buildEnvironmental: false,
  });
  expect(buildResult).toMatchObject({ ok: true, adapter, errors: [] });
  expect(buildResult?.steps).toMatchObject(steps.map((name) => ({ name })));
  expect(message).toBe('Build verification passed.');
});

// The missing parenthesis makes `node main.js` fail. The one queued fix replaces the whole file,
// and the second build passes, hence attempt 1 in the history and in the message.
it('lets a model mend a build that fails', async () => {
  const contents = 'console.log("mended")';
  fixes = [{ summary: 'Closed it', edits: [{ path: 'main.js', action: 'modify', contents }] }];
  const files = npmProject({ build: 'node main.js' }, { 'main.js': 'console.log("broken"' });
  const { failure, results, history, message, workspaceDir } = await run(
    'BUILD_VERIFICATION',
    files,
  );
  expect(failure).toBeUndefined();
  expect(results.buildOk).toBe(true);
  expect(readFileSync(join(workspaceDir, 'main.js'), 'utf8')).toBe(contents);
  expect(history).toMatchObject([
    { attempt: 1, errorType: 'Compilation Error', fixApplied: 'Closed it' },
  ]);
  expect(message).toBe('Build passed after 1 repair attempt(s).');
});

it('ends the commands of a worker that crashed, and builds again', async () => {
  // The first run writes its pid and stays alive through the interval. The second finds that file
  // and exits with 0, so the build can pass only if the command is started again.
  const once = `
    import { existsSync, writeFileSync } from 'node:fs';
    if (existsSync('pid')) process.exit();
    writeFileSync('pid', String(process.pid));
    setInterval(() => {}, 1000);`;
  const workspaceDir = mkdtempSync(join(folder, 'workspace-'));
  const pidFile = join(workspaceDir, 'pid');
  writeFileSync(join(workspaceDir, 'once.mjs'), once);
  const building = runIn(workspaceDir, 'BUILD_VERIFICATION', { buildCommand: 'node once.mjs' });
  await expect.poll(() => existsSync(pidFile), { timeout: 10_000 }).toBe(true);
  // The worker may die only after the main process has heard of the build command; before that,
  // the pool's process could not know what to end.
  const isFollowed = () => trackedProcessTrees().some(({ label }) => label === 'build command');
  await expect.poll(isFollowed).toBe(true);
  const worker = trackedProcessTrees().find(({ label }) => label === 'worker:build');
  // With no worker found, NaN makes `process.kill` throw, whereas 0 would signal the test's own
  // process group.
  process.kill(worker?.pid ?? NaN, 'SIGKILL');

  expect((await building).results.buildOk).toBe(true);
  // Still the pid of the first run, because the second exits before it writes.
  const pid = Number(readFileSync(pidFile, 'utf8'));
  await expect.poll(() => isRunning(pid)).toBe(false);
  expect(isFollowed()).toBe(false);
});

function isRunning(pid: number): boolean {
  try {
    // Signal 0 delivers nothing and only checks that the process exists; `process.kill` throws
    // when it does not.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}
