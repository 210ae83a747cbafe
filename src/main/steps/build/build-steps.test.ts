/*
 * Runs the build, bug fixing and scan steps as a workflow would, on real files and commands in
 * fresh folders, while the answers of the model are scripted. A case fills `fixes`, then calls
 * `run`, which writes the project and passes it to `runIn`. That executes the step's handler and
 * gathers the error, results, log lines, last message and repair history. `fixes` and `told` are
 * shared with the mocked worker call, so they are emptied before each case.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { trackedProcessTrees } from '#node/processes/process-trees';
import { NonRetryableError } from '#shared/errors';
import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';
import { workflowSchema } from '#shared/workflow/workflow-schema';
import type { ExecutionBag } from '#shared/workflow/step-context';

import { providerAt } from '../../../../tests/peers/model-server/provider';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { repairRepo } from '../../database/repos/repair-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { updateSettings } from '../../settings/settings';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { workerPool } from '../../workers/worker-pool';
import { sampleTask } from '../../engine/task-run.fixture';
import { defaultWorkflow } from '../../workflows/default-workflow';
import { getStepHandler } from '../handlers';
import { sampleContext } from '../../step-kit/step-context.fixture';

/**
 * The workspaces of the cases are made inside this folder too.
 */
const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { build: './build/entry.ts', scan: './scan/entry.ts' });

/** The edits that the model proposes, in turn. */
let fixes: JsonRecord[];
/** What the model was told of the run, with each request. */
let told: string[];
beforeEach(() => {
  fixes = [];
  told = [];
  // Bound before the spy takes its place. Calling `workerPool.call` from within the mock would
  // only reach the mock again, without end.
  const call = workerPool.call.bind(workerPool);
  vi.spyOn(workerPool, 'call').mockImplementation(async (worker, op, payload, options) => {
    // Only the model is played here; builds and scans go to their real workers.
    if (worker !== 'ai') return call(worker, op, payload, options);
    // `Object` makes an object of whatever comes, so reading `context` does not throw even for a
    // missing payload.
    told.push(Object(payload).context);
    // Each request takes one answer. When none is left the call fails, and the repair loop records
    // that as a failed fix instead of ending the case.
    const fix = fixes.shift();
    if (!fix) throw new Error('The model has no idea.');
    return { ...fix, __usage: {} };
  });
});
// Puts the real call back, so that the next `beforeEach` does not bind a mock.
afterEach(() => vi.restoreAllMocks());

function run(
  type: StepType,
  files: Readonly<Record<string, string>>,
  inputs?: JsonRecord,
  bag?: Partial<ExecutionBag>,
) {
  // Each call gets a folder of its own, so two runs within one case do not see each other's files.
  const workspaceDir = mkdtempSync(join(folder, 'workspace-'));
  for (const [name, text] of Object.entries(files)) {
    // Names may contain folders, which have to exist before the file is written.
    mkdirSync(dirname(join(workspaceDir, name)), { recursive: true });
    writeFileSync(join(workspaceDir, name), text);
  }
  return runIn(workspaceDir, type, inputs, bag);
}

async function runIn(
  workspaceDir: string,
  type: StepType,
  inputs: JsonRecord = {},
  bag: Partial<ExecutionBag> = {},
  providers = [providerAt({ baseUrls: {} }, 'OPENAI_COMPATIBLE', { id: 'a' })],
) {
  const task = taskRepo.get(sampleTask([]));
  if (!task) throw new Error('There is no task.');
  const messages: (string | null)[] = [];
  const context = sampleContext({}, bag, {
    task,
    workspaceDir,
    providers,
    // Keeps the messages in order, because only the last one is handed back as `message`.
    setTaskMessage: (message) => void messages.push(message),
  });
  const { execute } = await getStepHandler(type);
  // A step that succeeds resolves to undefined, and one that fails is turned into its error, so a
  // case can look at both. The inputs are spread last and may replace the native sandbox mode.
  const failure = await execute(
    sampleStep('step', type, { sandboxMode: 'native', ...inputs }),
    context,
  ).catch((error: Error) => error);
  return {
    failure: failure?.message,
    isFinal: failure instanceof NonRetryableError,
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

it('runs nothing on this machine for a user who always wants a container', async () => {
  // The step itself asks for the native mode through `runIn`, so this also shows that the user's
  // setting outweighs what a step says.
  updateSettings({ buildSandboxMode: 'container', buildSandboxEngine: 'podman' });
  const files = npmProject({ build: 'touch built-here' });
  const { failure, workspaceDir } = await run('BUILD_VERIFICATION', files);
  expect(failure).toContain('Container sandbox required');
  // The build script would have left this file, so its absence proves that the script never ran.
  expect(existsSync(join(workspaceDir, 'built-here'))).toBe(false);
});

it('passes a project that builds, and whose tests pass', async () => {
  // The lint script fails on purpose: it is listed among the steps, and yet the build passes.
  const files = npmProject({ lint: 'exit 1', build: 'node -p 6*7', test: 'node -p 42' });
  const steps = ['Dependency Validation', 'Lint', 'Build', 'Test'];
  const { failure, results, buildResult, message } = await run('BUILD_VERIFICATION', files);
  expect(failure).toBeUndefined();
  expect(results).toEqual({
    buildOk: true,
    buildSandboxMode: 'native',
    buildSandboxImage: null,
    buildEnvironmental: false,
  });
  expect(buildResult).toMatchObject({ ok: true, adapter: 'Node', errors: [] });
  // An array has to match in length as well, so this pins down which steps ran and in which order.
  expect(buildResult?.steps).toMatchObject(steps.map((name) => ({ name })));
  expect(message).toBe('Build verification passed.');
});

it('does not pass what it cannot check', async () => {
  const { failure, results, message } = await run('BUILD_VERIFICATION', { 'main.c': 'int main(' });
  expect(failure).toBeUndefined();
  // Null stands apart from true and false: nothing failed, but nothing was checked either.
  expect(results.buildOk).toBeNull();
  expect(message).toBe('Nothing to check was found.');
});

it('leaves the code of whoever only asked a question alone', async () => {
  const { steps } = workflowSchema.parse(defaultWorkflow());
  const step = steps.find(({ type }) => type === 'BUILD_VERIFICATION');
  if (!step) throw new Error('The default workflow builds nothing.');
  // A count of exactly 0 is what makes the step skip; a missing count would let it build.
  const context = sampleContext({}, { results: { totalEdits: 0 } });
  await (await getStepHandler(step.type)).execute(step, context);
  expect(context.bag.results.buildOk).toBeNull();
  // This being the only log line shows that the handler returned before it began a build.
  expect(context.lines).toEqual(['info: Nothing was changed, so nothing was built.']);
});

it('says why a model mends nothing, and asks it no third time', async () => {
  const reason = 'It failed before, and nobody asked for it.';
  // Three equal answers are queued, but only two are used. Attempt 1 is refused, attempt 2
  // rebuilds without the model, and attempt 3 is refused again, which ends the loop before the
  // limit of 5.
  fixes = [1, 2, 3].map(() => ({ summary: reason, edits: [] }));
  const inputs = { buildCommand: 'echo "Unexpected token"; exit 1' };
  const { failure, history } = await run('BUILD_VERIFICATION', {}, inputs);
  expect(failure).toBe(
    `Build verification failed: [Build] Unexpected token\nThe agent changed nothing: ${reason}`,
  );
  // The rebuild without a model is recorded too, hence three entries for two requests.
  expect(history).toHaveLength(3);
});

it('lets a model mend a build that fails', async () => {
  const contents = 'console.log("mended")';
  fixes = [{ summary: 'Closed it', edits: [{ path: 'main.js', action: 'modify', contents }] }];
  // The missing parenthesis makes node fail with a syntax error, which the classifier files under
  // compilation errors.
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
  // The first run writes its process id and then hangs. The second finds the file and exits with
  // 0, so the build can pass only if it was started again.
  const once = `
    import { existsSync, writeFileSync } from 'node:fs';
    if (existsSync('pid')) process.exit();
    writeFileSync('pid', String(process.pid));
    setInterval(() => {}, 1000);`;
  const workspaceDir = mkdtempSync(join(folder, 'workspace-'));
  const pidFile = join(workspaceDir, 'pid');
  writeFileSync(join(workspaceDir, 'once.mjs'), once);
  const building = runIn(workspaceDir, 'BUILD_VERIFICATION', { buildCommand: 'node once.mjs' });
  // The command has to be running and followed before its worker is killed; otherwise there would
  // be no process left behind to clean up.
  await expect.poll(() => existsSync(pidFile)).toBe(true);
  const isFollowed = () => trackedProcessTrees().some(({ label }) => label === 'build command');
  await expect.poll(isFollowed).toBe(true);
  const worker = trackedProcessTrees().find(({ label }) => label === 'worker:build');
  // Kills the worker and not the command. If no worker is found, NaN makes `process.kill` throw,
  // so the case fails instead of going on.
  process.kill(worker?.pid ?? NaN, 'SIGKILL');

  expect((await building).results.buildOk).toBe(true);
  // The second run exits before it writes, so the file still holds the id of the command that was
  // left hanging.
  const pid = Number(readFileSync(pidFile, 'utf8'));
  await expect.poll(() => isRunning(pid)).toBe(false);
  await expect.poll(isFollowed).toBe(false);
});

function isRunning(pid: number): boolean {
  try {
    // Signal 0 is not delivered; it only asks whether the process exists, and the call throws when
    // it does not.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

it('says which tool is missing, and how to install it', async () => {
  // The tool is recognised by the output alone: the project is one of npm, yet the answer is about
  // Rust. Exit code 127 is what a shell gives for a command it cannot find.
  const files = npmProject({ build: 'echo "sh: cargo: command not found"; exit 127' });
  const { failure, results, history, message } = await run('BUILD_VERIFICATION', files);
  expect(failure).toMatch(/^Rust toolchain required\n\n.*\n\nSetup guide:\n1\. Install Rust/);
  expect(results.buildOk).toBe(false);
  expect(message).toBe('Build blocked: Rust toolchain required');
  // A blocked build returns before any install strategy or model is tried, so nothing is recorded.
  expect(history).toEqual([]);
});

/**
 * Fails with the words of a refused connection and without any sign of a failed comparison.
 */
const REFUSED = 'echo "connect ECONNREFUSED 127.0.0.1:5432"; exit 1';

it('lets no failing test pass, and a model mend it', async () => {
  // The output holds both a refused connection and a failed comparison. The comparison has to win,
  // or the failure would be put down to the environment and never mended.
  const contents =
    'console.log("AssertionError: ECONNREFUSED, expected 1 to be 2");process.exit(1)';
  // Emptying the file makes `node test.js` exit with 0.
  fixes = [{ summary: 'Two', edits: [{ path: 'test.js', action: 'modify', contents: '' }] }];
  const files = npmProject({ test: 'node test.js' }, { 'test.js': contents });
  // With 0 attempts the model is not asked, so the queued fix is still there for the second run.
  const unmended = await run('BUILD_VERIFICATION', files, { maxRepairAttempts: '0' });
  expect(unmended).toMatchObject({ results: { buildOk: false, buildEnvironmental: false } });
  expect(unmended.failure).toContain('expected 1 to be 2');
  const mended = await run('BUILD_VERIFICATION', files);
  expect(mended).toMatchObject({ failure: undefined, results: { buildOk: true } });
  expect(mended.history).toMatchObject([{ fixApplied: 'Two' }]);
  // The first request belongs to the second run, and it has to show the model the source of the
  // failing test.
  expect(told[0]).toContain(contents);
  expect(mended.lines.at(-1)).toMatch(/^warn: The repair changed tests: test\.js\./);
});

// The same output is judged by where it occurs. In the tests it counts as environmental, because
// the code was built. In the build it is an ordinary failure without that mark. Neither is given
// to a model.
it('mends no code for a missing server', async () => {
  const tested = await run(
    'BUILD_VERIFICATION',
    {},
    { buildCommand: 'true', testCommand: REFUSED },
  );
  expect(tested).toMatchObject({
    failure:
      'The project builds, but its tests could not run: [Test] connect ECONNREFUSED 127.0.0.1:5432',
    results: { buildOk: false, buildEnvironmental: true },
    history: [],
  });
  const built = await run('BUILD_VERIFICATION', {}, { buildCommand: REFUSED });
  expect(built).toMatchObject({
    failure: 'Build verification failed: [Build] connect ECONNREFUSED 127.0.0.1:5432',
    results: { buildOk: false, buildEnvironmental: false },
    history: [],
  });
});

it('goes on however much a build writes, and keeps the end', async () => {
  // Writes 40 lines of a million characters each, then one short line. That last line must
  // survive, since the end of the output is where this build says how it failed.
  const buildCommand = `node -e "for (let i = 0; i < 40; i++) console.log('x'.repeat(1e6))"; echo the end; exit 1`;
  const inputs = { buildCommand, maxRepairAttempts: '0' };
  expect((await run('BUILD_VERIFICATION', {}, inputs)).failure).toMatch(/x\nthe end$/);
});

it('installs dependencies that do not fit together in another way', async () => {
  // npm hands its options to scripts as variables, so `npm_config_force` is set only under
  // `--force`. Every other install fails with a dependency error and leads to the next strategy.
  const preinstall = `test "$npm_config_force" || { echo "npm ERR! ERESOLVE"; exit 1; }`;
  const files = npmProject(
    { preinstall },
    {
      'package-lock.json': '{ "lockfileVersion": 3, "packages": {} }',
      // Whatever the user of this machine has chosen.
      '.npmrc': 'ignore-scripts=false',
    },
  );
  const { failure, history } = await run('BUILD_VERIFICATION', files);
  expect(failure).toBeUndefined();
  // Attempt 0 marks an install command, as the attempts of a model count from 1. The middle entry
  // is the plain install after the lock file was moved away.
  expect(history.map(({ attempt, fixApplied }) => `${attempt} ${fixApplied}`)).toEqual([
    '0 Command strategy: npm install --legacy-peer-deps',
    '0 Command strategy: npm install',
    '0 Command strategy: npm install --force',
  ]);
});

it('keeps the lock file when no install makes another one', async () => {
  const lock = { 'package-lock.json': '{ "lockfileVersion": 3, "packages": {} }' };
  // The output remains a dependency error whatever is installed, so all strategies are tried,
  // although 0 attempts are allowed to a model.
  const inputs = { buildCommand: 'echo "npm ERR! ERESOLVE"; exit 1', maxRepairAttempts: '0' };
  const { workspaceDir, history } = await run('BUILD_VERIFICATION', lock, inputs);
  expect(history).toHaveLength(3);
  // The second strategy moves the lock file aside, so equal contents show that it was put back.
  expect(readFileSync(join(workspaceDir, 'package-lock.json'), 'utf8')).toBe(
    lock['package-lock.json'],
  );
});

// The fraction in 3.9 is cut off, which leaves 3 attempts.
it.each([
  ['0', 'Build failed; AI repair is disabled for this step.', []],
  [
    '3.9',
    'Build is still failing after 3 AI repair attempt(s).',
    [
      'No edits produced',
      'Skipped: identical error to prior attempt',
      'Fix generation failed: The answer holds no list of edits.',
    ],
  ],
])('gives up after %s attempts to mend a build', async (maxRepairAttempts, end, attempts) => {
  // With 3 attempts, the first answer has neither edits nor a reason, the second attempt only
  // rebuilds, and the third gets an answer without a list of edits. With 0 attempts both answers
  // stay unused.
  fixes = [{ summary: '', edits: [] }, { summary: 'Done' }];
  const inputs = { buildCommand: 'echo "Unexpected token"; exit 1', maxRepairAttempts };
  const { failure, isFinal, message, history } = await run('BUILD_VERIFICATION', {}, inputs);
  // An empty summary is no refusal, so no reason of the agent is added to the message.
  expect(failure).toBe('Build verification failed: [Build] Unexpected token');
  // Another attempt of the step would begin all of this again.
  expect(isFinal).toBe(true);
  expect(message).toBe(end);
  expect(history.map(({ fixApplied }) => fixApplied)).toEqual(attempts);
});

it('builds once where no agent could mend it', async () => {
  const workspaceDir = mkdtempSync(join(folder, 'workspace-'));
  // Each build adds a line to `builds`, so the file counts them.
  const buildCommand = 'echo built >> builds; echo "Unexpected token"; exit 1';
  // The empty list leaves the run without providers, which ends it after the first build.
  const ended = await runIn(workspaceDir, 'BUILD_VERIFICATION', { buildCommand }, {}, []);
  expect(ended).toMatchObject({
    failure: 'Build verification failed: [Build] Unexpected token',
    message: 'Build failed, and there is no agent to mend it.',
    history: [],
  });
  expect(readFileSync(join(workspaceDir, 'builds'), 'utf8')).toBe('built\n');
});

it('gives the variables of the step to its commands', async () => {
  // The spaces around B and its value are trimmed, the lines without a name or an equals sign are
  // dropped, and the later A wins. So `$A$B` becomes `3two words`.
  const env = 'A=1\n  B = two words \nnothing\n=3\nA=3';
  const { failure } = await run(
    'BUILD_VERIFICATION',
    {},
    { env, buildCommand: 'test "$A$B" = "3two words"' },
  );
  expect(failure).toBeUndefined();
});

it('mends bugs only when a build has failed', async () => {
  const inputs = { buildCommand: 'test -e fixed' };
  // A build that is known to be good ends the step before its command runs; here that command
  // would have failed.
  const skipped = await run('BUG_FIXING', {}, inputs, { buildResult: { ok: true } });
  expect(skipped.lines).toEqual(['info: No outstanding build failures; bug fixing skipped.']);
  // The fix has no summary, so the history falls back to counting the files, as in `1/1 file(s)
  // modified`.
  fixes = [{ edits: [{ path: 'fixed', action: 'create', contents: '' }] }];
  const fixed = await run('BUG_FIXING', {}, inputs, { buildResult: { ok: false } });
  expect(fixed).toMatchObject({
    failure: undefined,
    history: [{ fixApplied: '1/1 file(s) modified' }],
  });
});

it('tells in which files there seem to be secrets', async () => {
  // Seven files give seven findings; the message names five of them and counts the other two.
  const names = ['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((name) => `${name}.env`);
  const files = Object.fromEntries(names.map((name) => [name, 'API_KEY=abcdefghijklmnop']));
  const found = await run('SECURITY_SCAN', files, { failOnFindings: 'Yes' });
  expect(found.results.securityFindings).toHaveLength(7);
  expect(found.failure).toMatch(/^Security scan failed: 7 file\(s\).* \(\+2 more\)$/);
  // Without `failOnFindings` the same findings do not fail the step.
  expect((await run('SECURITY_SCAN', files)).failure).toBeUndefined();
});

it.runIf(process.platform !== 'win32')(
  'hands values to commands, and runs none of them',
  async () => {
    // Pasted into the command as it is, this title would close the quotes and run `touch pwned`.
    const params = { title: 'a"; touch pwned; echo "' };
    const { input } = sampleContext().bag;
    const { workspaceDir, failure } = await run(
      'BUILD_VERIFICATION',
      {},
      {
        buildCommand: 'printf %s {{ title }} "$LINE" > title',
        env: 'LINE=1{{ more }}',
      },
      { input: { ...input, params: { ...params, more: '2\nPATH=/nowhere' } } },
    );
    expect(failure).toBeUndefined();
    expect(existsSync(join(workspaceDir, 'pwned'))).toBe(false);
    // `printf %s` writes its two arguments without a gap: the title, then LINE, which is `1`
    // followed by the filled-in text. The line break stays inside LINE and sets no PATH.
    expect(readFileSync(join(workspaceDir, 'title'), 'utf8')).toBe(
      `${params.title}12\nPATH=/nowhere`,
    );
  },
);
