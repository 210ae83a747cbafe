/*
 * Runs whole builds in a fresh project folder for each test, and compares stored statuses, files
 * on disk and questions asked. `putSpec` writes a spec whose `do` lines script the agent; the
 * tests then start, cancel or resume the build through `projectBuild`. Modification times tell
 * whether a file was written again or left alone. Pauses are timed by waiting for a certain file
 * to appear while the build is running.
 */
import {
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { agentRequestService } from '../../agents/requests/agent-request-service';
import { eventBus } from '../../core/event-bus';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { specDocuments } from '../specs/spec-documents';
import { syncFromDisk } from '../specs/spec-sync';
import { setAgentAddress, useTrialAgent } from '../trial-agent.fixture';
import { projectBuild } from './project-build';

// Whole builds: a model that does what the lines "do" of a spec say, real folders and workers.

vi.mock('../../providers/classification/classification-queue');

const { folder: data, actNext } = useTrialAgent();

let root: string;
let projectId: string;
beforeEach(() => {
  root = join(data, `project-${Math.random()}`);
  mkdirSync(root);
  ({ id: projectId } = projectRepo.create({ name: 'Shop', workspaceRoot: root }));
});

/**
 * Does nothing until `answerWith` replaces it, so the cleanup also works after tests that expect
 * no questions.
 */
let stopAnswering = () => {};
afterEach(() => stopAnswering());

function put(path: string, text: string): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
}

const write = (path: string, contents: string) => ({ action: 'write_file', path, contents });

/** A spec whose agent does these actions. It promises the file of its own name. */
function putSpec(name: string, actions: readonly object[], more = ''): void {
  // Each action becomes one line, such as `do {"action":"read_file","path":"src/one.js"}`.
  const lines = actions.map((action) => `do ${JSON.stringify(action)}`).join('\n');
  // `more` follows directly on the list of implementation files: a line that starts with a dash
  // promises one more file, while a blank line first ends the list.
  put(
    `specs/${name}.md`,
    `# ${name}\n\n## Requirements\n- It works\n\n${lines}\n\n## Acceptance Criteria\n- [ ] It works\n\n## Implementation Files\n- \`src/${name}.js\`\n${more}`,
  );
}

const run = () => projectBuild.run(projectId, { allowUnverifiedAgent: true });
/**
 * `retry` resolves when the build has begun, so the end has to be waited for separately.
 */
const resume = async () => {
  await projectBuild.retry(projectId, { allowUnverifiedAgent: true });
  await hasEnded();
};
/**
 * `retry` has set the project to `queued` before it resolves, so the status of the build before
 * cannot satisfy this wait.
 */
const hasEnded = () =>
  vi.waitFor(() => expect(project()?.status).not.toMatch(/queued|running/), { timeout: 60_000 });

const project = () => projectRepo.get(projectId);
const specs = () =>
  projectSpecRepo.listByProject(projectId).map(({ title, status }) => `${title} ${status}`);

/** Answers each question of the build with the next of these. */
function answerWith(...choices: string[]): string[] {
  const questions: string[] = [];
  // Requests that are not questions carry their text in `description`; both kinds are collected in
  // the order they come.
  stopAnswering = eventBus.on(IPC_EVENTS.agentRequest, ({ payload }) => {
    questions.push(payload.kind === 'question' ? payload.question : payload.description);
    // Once the choices are used up the answer is `stop`, so an unexpected question ends the build
    // instead of hanging the test.
    const choice = choices.shift() ?? 'stop';
    // Answers in a later turn of the event loop, not from inside the event that announces the
    // request.
    setImmediate(() =>
      agentRequestService.answer({ requestId: payload.id, choices: [choice], text: '' }),
    );
  });
  return questions;
}

/**
 * Looks every 5 ms, so that a cancel can follow while the agent still has files to write.
 */
const isThere = (path: string) =>
  vi.waitFor(() => expect(existsSync(join(root, path))).toBe(true), {
    timeout: 30_000,
    interval: 5,
  });

/**
 * Longer than the 60 seconds of `hasEnded`, so a single wait that stalls can fail with its own
 * message first.
 */
const SLOW = { timeout: 90_000 };

test('an edited spec is built again with those after it, and nobody is asked', SLOW, async () => {
  const questions = answerWith();
  putSpec('one', [write('src/one.js', "export const one = 'Hello';\n")]);
  putSpec('two', [write('src/two.js', 'export const two = 2;\n')]);
  await run();
  // This project has no checks to run, which completes the build with a verdict of its own.
  expect(project()).toMatchObject({ status: 'completed', verification: { status: 'no_checks' } });
  const { mtimeMs } = statSync(join(root, 'src/two.js'));
  await expect(projectBuild.assertRunnable(projectId)).rejects.toThrow('already built');
  // A missing built file is enough to make a finished project runnable again, and the change is
  // noted in its verification.
  rmSync(join(root, 'src/two.js'));
  await projectBuild.assertRunnable(projectId);
  expect(project()?.verification?.changedAt).toEqual(expect.any(String));
  put('src/two.js', 'export const two = 2;\n');
  // Puts the old time back, since the comparison at the end relies on it. `utimesSync` takes
  // seconds and `mtimeMs` is in milliseconds, hence the division: 5000 becomes 5.
  utimesSync(join(root, 'src/two.js'), mtimeMs / 1000, mtimeMs / 1000);

  // As long as before: only the text tells that it is another one.
  putSpec('one', [write('src/one.js', "export const one = 'Howdy';\n")]);
  await syncFromDisk(projectId);
  // Only the first text was edited, yet the spec after it is queued as well.
  expect(specs()).toEqual(['one queued', 'two queued']);
  await run();
  expect(project()?.status).toBe('completed');
  expect(readFileSync(join(root, 'src/one.js'), 'utf8')).toContain('Howdy');
  // The second spec was built again, but its file already had the right content and was not
  // written.
  expect(statSync(join(root, 'src/two.js')).mtimeMs).toBe(mtimeMs);
  expect(questions).toEqual([]);
});

test('a spec that fails is tried again after the others, then the user decides', SLOW, async () => {
  const questions = answerWith('retry', 'continue');
  // Fails in two ways: the promised JSON file cannot be parsed, and `src/a.js` is promised but
  // never written.
  putSpec('a', [write('src/a.json', '{ broken')], '- `src/a.json`\n');
  putSpec('b', [write('src/b.js', 'export const b = 1;\n')]);
  putSpec('c', [write('src/c.js', 'export const c = 1;\n')], '\nDepends on: a\n');
  // Puts front matter with the dependency before the text just written, so `c` has to wait for
  // `a`.
  put('specs/c.md', `---\ndepends-on: [a]\n---\n${readFileSync(join(root, 'specs/c.md'), 'utf8')}`);
  await run();
  expect(questions).toHaveLength(2);
  // `b` depends on nothing that failed and is built all the same, while `c` fails without having
  // had a turn.
  expect(specs()).toEqual(['a failed', 'b done', 'c failed']);
  expect(project()).toMatchObject({ status: 'failed', statusReason: 'failed' });
  expect(projectSpecRepo.listByProject(projectId)[2]?.errorMessage).toMatch(/^Blocked by .*: a\./);

  // Mends both faults. Resuming queues the failed specs `a` and `c` again and leaves `b` done.
  putSpec('a', [write('src/a.json', '{}'), write('src/a.js', '1;\n')], '- `src/a.json`\n');
  await resume();
  expect(specs()).toEqual(['a done', 'b done', 'c done']);
});

test('a paused build goes on where it was, and asks about files that changed', SLOW, async () => {
  const many = Array.from({ length: 12 }, (_, index) => write(`src/${index}.js`, `${index};\n`));
  putSpec('one', [...many, write('src/one.js', '1;\n')]);
  putSpec('two', [write('src/two.js', '1;\n')]);
  const build = run();
  // The fourth of thirteen writes, so the pause comes in the middle of the first spec.
  await isThere('src/3.js');
  projectBuild.cancel(projectId);
  await build;
  expect(specs()).toEqual(['one paused', 'two queued']);
  expect(project()).toMatchObject({ status: 'paused', statusReason: 'user' });

  // Changes a file that the paused build has written. Resuming then stops for a decision and must
  // not overwrite it.
  put('src/0.js', 'mine;\n');
  await resume();
  expect(project()).toMatchObject({ status: 'paused', statusReason: 'decision' });
  expect(readFileSync(join(root, 'src/0.js'), 'utf8')).toBe('mine;\n');
  const [paused] = projectSpecRepo.listByProject(projectId);
  await specDocuments.restoreCheckpoint(paused?.id ?? '');
  // The question is answered.
  expect(projectSpecRepo.listByProject(projectId)[0]?.errorMessage).toBeNull();
  expect(project()).toMatchObject({ status: 'paused', statusReason: 'checkpoint' });
  // Read after the checkpoint is restored: an equal time at the end proves that the build went on
  // from there and did not write the file again.
  const { mtimeMs } = statSync(join(root, 'src/1.js'));
  // Another spec may change meanwhile.
  putSpec('two', [write('src/two.js', '2;\n')]);
  await resume();
  expect(specs()).toEqual(['one done', 'two done']);
  expect(statSync(join(root, 'src/1.js')).mtimeMs).toBe(mtimeMs);
});

test('files that the user accepts as they are need not be written again', SLOW, async () => {
  const questions = answerWith();
  const files = Array.from({ length: 12 }, (_, index) => write(`src/${index}.js`, `${index};\n`));
  // `src/one.js` is written first, so it is there once `src/3.js` appears and can be edited while
  // the spec is unfinished.
  putSpec('one', [write('src/one.js', '1;\n'), ...files]);
  const build = run();
  await isThere('src/3.js');
  projectBuild.cancel(projectId);
  await build;
  put('src/one.js', '1;\n// Mine\n');
  await resume();
  expect(project()?.statusReason).toBe('decision');
  // The agent finds all that it needs, and only looks.
  actNext({ action: 'finish', summary: 'All is there' });
  // Calls `retry` directly because `resume` passes no resolution, and the open decision needs one:
  // go on from the files as they are.
  await projectBuild.retry(projectId, {
    allowUnverifiedAgent: true,
    checkpointResolution: 'restart_from_current',
  });
  await hasEnded();
  expect(specs()).toEqual(['one done']);
  expect(readFileSync(join(root, 'src/one.js'), 'utf8')).toContain('Mine');
  expect(questions).toEqual([]);
});

test('a new text that needs no new code is built, and the user hears of it', SLOW, async () => {
  answerWith('continue');
  const look = { action: 'read_file', path: 'src/one.js' };
  putSpec('one', [write('src/one.js', '1;\n')]);
  await run();
  // The new text only reads. The promised `src/one.js` is still there from the first build, so the
  // spec can be done without a write.
  putSpec('one', [look]);
  await run();
  expect(specs()).toEqual(['one done']);
  // Accepting a build that wrote nothing leaves a mark: the spec is done, but only partially
  // verified.
  expect(projectSpecRepo.listByProject(projectId)[0]?.assuranceStatus).toBe('partially_verified');

  // What it did not list before is still to be written.
  putSpec('one', [look], '- `src/more.js`\n');
  await run();
  // Nothing has ever written `src/more.js`, and the agent only reads, so this time the spec cannot
  // be done.
  expect(specs()).toEqual(['one failed']);
});

test('a pause that comes before the build begins holds', SLOW, async () => {
  putSpec('one', [write('src/one.js', '1;\n')]);
  const build = run();
  // One microtask is enough for `run` to get past its first await and register the build, so
  // `cancel` finds it before any spec has started.
  await Promise.resolve();
  projectBuild.cancel(projectId);
  await build;
  expect([project()?.status, specs()]).toEqual(['paused', ['one queued']]);
});

test('while no model can be reached, the build waits and no spec fails', SLOW, async () => {
  setAgentAddress('http://127.0.0.1:9/v1');
  putSpec('one', [write('src/one.js', '1;\n')]);
  putSpec('two', [write('src/two.js', '2;\n')]);
  await run();
  // The first spec is paused and not failed, and the second is not tried, since it would meet the
  // same trouble.
  expect(specs()).toEqual(['one paused', 'two queued']);
  expect(project()).toMatchObject({
    statusReason: 'environment',
    statusDetail: expect.stringContaining('cannot be reached'),
  });
});

test('a list of files follows what was built elsewhere', SLOW, async () => {
  // The spec promises `src/one.js`, but its agent writes to `lib`.
  putSpec('one', [write('lib/one.js', 'export const one = 1;\n')]);
  await run();
  expect(specs()).toEqual(['one done']);
  // The build has corrected the list in the spec file itself. The sync below must not take that
  // for an edit by the user and queue the spec again.
  expect(readFileSync(join(root, 'specs/one.md'), 'utf8')).toContain('- `lib/one.js`');
  // The new text is the one that was built.
  await syncFromDisk(projectId);
  expect(specs()).toEqual(['one done']);
});

// The last one: no build records anything after it.
test('a build that ends with the process is paused at the next start', SLOW, async () => {
  const many = Array.from({ length: 12 }, (_, index) => write(`src/${index}.js`, `${index};\n`));
  putSpec('one', [...many, write('src/one.js', '1;\n')]);
  // Not awaited: after `stop` the steps of the build wait on a promise that never resolves.
  void run();
  await isThere('src/3.js');
  // Sets a flag that nothing resets and aborts the build, so the records keep saying `running`, as
  // they would after a crash.
  projectBuild.stop();
  await vi.waitFor(() => expect(specs()).toEqual(['one running']));
  expect(project()?.status).toBe('running');
  // Plays the part of the next start: what is still recorded as running becomes paused, with the
  // interruption as the reason.
  projectBuild.recover();
  expect(specs()).toEqual(['one paused']);
  expect(project()).toMatchObject({ status: 'paused', statusReason: 'interrupted' });
});
