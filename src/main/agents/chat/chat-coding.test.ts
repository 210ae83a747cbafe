/*
 * Runs whole chat requests and refinements against a scripted model server, a temporary database
 * and real project folders. A request returns while the work still goes on, so tests read its
 * outcome from the states published on taskRefine, which a listener gathers in heard, and then
 * look at the files, the chat history or the prompts the server received. The server and its list
 * of calls are shared by the whole file, while the project folder, the task TK1, the provider and
 * the listener are set up anew before each test. Whatever a test leaves in heard or in the
 * server's script can therefore reach its next step.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';
import type { TaskRefineState } from '#shared/records/chat-coding';
import type { TaskStatus } from '#shared/task-status';

import {
  startModelServer,
  type ModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { answerAsTrialCoder } from '../../../../tests/peers/model-server/trial-coder';
import { eventBus } from '../../core/event-bus';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { providerRepo } from '../../database/repos/provider-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { skillRegistry } from '../../skills/skill-registry';
import { taskService } from '../../task-commands/task-service';
import { lockOwner, workspaceLockService } from '../../tasks/workspace-lock-service';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { taskSnapshots } from '../../workspaces/snapshots/task-snapshots';
import { runService } from '../../workspaces/run/run-service';
import { refineService } from './refine-service';
import { cancelVibeSession, vibeAgenticService } from './vibe-agentic-service';

// Whole requests: a model server, real files, a real repository.

// Measuring models in the background would take answers from the script.
vi.mock('../../providers/classification/classification-queue');

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { ai: './ai/entry.ts', scan: './scan/entry.ts' });

/**
 * Between tests the script is emptied but the list of calls is not, so a test that reads a prompt
 * notes the length of that list before it asks.
 */
let server: ModelServer;
beforeAll(async () => void (server = await startModelServer({ answer: answerAsTrialCoder })));
afterAll(() => server.stop());

let root: string;
let heard: TaskRefineState[];
let stopListening: () => void;
/**
 * Gives each test a folder of its own. mkdirSync would throw for one that already exists.
 */
let projects = 0;

beforeEach(() => {
  root = join(folder, `project-${++projects}`);
  mkdirSync(root);
  addTask('TK1');
  providerRepo.upsert({
    id: 'PV1',
    providerName: 'OPENAI',
    apiProtocol: 'OPENAI_COMPATIBLE',
    baseUrl: server.baseUrls.OPENAI_COMPATIBLE,
    model: 'llama3.1:8b',
    models: ['llama3.1:8b'],
  });
  heard = [];
  // Every state is kept whole and in order, so heard.at(-1) is the latest news and the entries of
  // earlier states stay readable.
  stopListening = eventBus.on(IPC_EVENTS.taskRefine, ({ payload }) => void heard.push(payload));
});

afterEach(() => {
  // The listener pushes into whichever array heard holds at that moment. One left over would put
  // every state into the next test's list twice.
  stopListening();
  vi.restoreAllMocks();
  // Answers that were not used would otherwise be given to the requests of the next test.
  server.script.length = 0;
});

/**
 * FAILED is a state in which both the chat and a refinement may begin. All tasks made here share
 * the current root, so a second one competes for the same folder, and its name is what the waiting
 * message quotes.
 */
const addTask = (id: string, status: TaskStatus = 'FAILED') =>
  taskRepo.create({
    id,
    name: 'Page',
    prompt: 'Old',
    workflowId: 'WF1',
    status,
    workspaceRoot: root,
  });

/**
 * A request written as "do" and a JSON action. With nothing in the script, asking for WRITE ends
 * with a.txt holding "new".
 */
const order = (action: object) => `do ${JSON.stringify(action)}`;
const WRITE = order({ action: 'write_file', path: 'a.txt', contents: 'new' });

/**
 * Throwing makes waitFor try again until the latest state is no longer a running one. An ending
 * that is still last in heard from an earlier request satisfies it at once, so a test that asks
 * twice empties heard or relies on a newer running state.
 */
const ending = () =>
  vi.waitFor(() => {
    const last = heard.at(-1);
    if (!last || last.status === 'running') throw new Error('It still runs.');
    return last;
  });

/** As the chat does it: the request is in the history before the work begins. */
function ask(instruction: string, taskId = 'TK1') {
  taskService.vibeSave(taskId, 'user', instruction);
  return vibeAgenticService.run(taskId, { instruction });
}

const isSnapshot = ({ title }: { title: string }) => title === 'Workspace snapshot created.';

test('works on a request, and keeps its answer once', async () => {
  writeFileSync(join(root, 'a.txt'), 'old');
  // The first call answers at once with the starting state. The second is turned down by a
  // message, not by an exception, and the first goes on undisturbed.
  expect(ask(WRITE)).toMatchObject({ status: 'running', currentPhase: 'Starting', progress: 3 });
  expect(ask('Something else')).toMatchObject({ message: 'Already working on this task.' });
  expect(await ending()).toMatchObject({
    status: 'done',
    currentPhase: 'Complete',
    progress: 100,
    summary: 'Did all that was asked.\n\nThe agent ran no check.',
    buildOk: null,
  });
  expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('new');
  // What was there before can be had back.
  const { detail } = heard.flatMap(({ events }) => events).find(isSnapshot) ?? {};
  // The entry's detail starts with the words "Git commit" and the hash, and the group in the
  // pattern takes out the hash that restore needs.
  await taskSnapshots.restore('TK1', /^Git commit (\w+)/.exec(detail ?? '')?.[1] ?? '');
  expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('old');
  expect(heard.map(({ message }) => message)).toContain('Changed file');

  const history = taskService.vibeHistory('TK1');
  // Two user messages, because ask saves the refused request as well, but a single answer: the
  // interim one kept during the work is gone once the final one is there.
  expect(history.map(({ role }) => role)).toEqual(['user', 'user', 'assistant']);
  // The answer runs from the first log line to the last. [^]* also matches line breaks, which a
  // dot would not.
  expect(history.at(-1)?.content).toMatch(
    /^\[status\] Starting standalone[^]*\[success\] Agentic coding session complete\. -- Did all that was asked\.\n\nThe agent ran no check\.$/,
  );
  // The restore came after the run, and its note stands before the run's: the newest is first.
  const [undone, memory, ...others] = taskService.vibeMemory('TK1');
  expect(others).toEqual([]);
  expect(undone?.content).toMatch(/^The user has undone all changes since: do /);
  // The cut matters for longer requests only. WRITE has 58 characters and stands there whole.
  expect(memory?.title).toBe(WRITE.slice(0, 96));
  expect(memory?.content).toContain('a.txt');
  expect(workspaceLockService.isLocked(root)).toBe(false);
});

test('knows what the user has in front of them, but nothing of a protected file', async () => {
  // The failure has two lines: the first must reach the model, and the value in the second must
  // not.
  vi.spyOn(runService, 'lastFailure').mockReturnValue('SyntaxError in cart.js\npassword=hunter2');
  const selection = { from: 3, to: 4, text: 'const total = 0;' };
  const told: string[] = [];
  for (const path of ['src/cart.js', '.env']) {
    // Marks where this round's calls begin. The second message of the first call is the one that
    // carries the goal.
    const calls = server.calls.length;
    server.script.push('{"action":"finish","summary":"It adds up."}');
    // Called without ask, because the view has to go along with the instruction.
    vibeAgenticService.run('TK1', { instruction: 'What is this?', view: { path, selection } });
    await ending();
    // Without this the next round's ending would find this round's final state and return too
    // early.
    heard.length = 0;
    told.push(server.calls[calls]?.chat?.messages[1]?.text ?? '');
  }
  expect(told[0]).toContain(
    "Open file: src/cart.js\n\nSelected lines 3 to 4:\nconst total = 0;\n\nThe project's last run failed:\nSyntaxError",
  );
  expect(told[0]).not.toContain('hunter2');
  expect(told[1]).toContain('Open file: .env');
  // For a protected file the path is told, but not the selected text.
  expect(told[1]).not.toContain('const total');
});

test('tells what the agent did although a check still fails', async () => {
  const finish = JSON.stringify({ action: 'finish', summary: 'Wrote it.' });
  const check = JSON.stringify({ action: 'run_command', command: 'node --test missing.test.js' });
  // The command fails because the file does not exist. Five finishes follow, so that the script
  // does not run dry if the agent has to say more than once that it is done.
  server.script.push(check, ...Array.from({ length: 5 }, () => finish));
  ask('Write it');
  expect(await ending()).toMatchObject({
    status: 'done',
    summary: 'Wrote it.\n\n`node --test missing.test.js` still fails.',
  });
});

test('ends a session at once, and only the one that runs', async () => {
  // Nothing runs yet. This must neither throw nor carry over to the session that begins below.
  cancelVibeSession('TK1');
  // The server never answers, so the session hangs in its model call until it is cancelled.
  server.script.push({ ending: 'silence' });
  const calls = server.calls.length;
  ask(WRITE);
  // Makes sure that the cancel meets a model call under way, not the preparations before it.
  await vi.waitFor(() => expect(server.calls.length).toBeGreaterThan(calls));
  // A window that opens meanwhile hears at once that an agent works here.
  const last = heard.at(-1);
  heard.length = 0;
  vibeAgenticService.tellAgain('TK1');
  expect(heard).toEqual([last]);
  cancelVibeSession('TK1');
  expect(await ending()).toMatchObject({
    message: 'Agentic coding was cancelled.',
    currentPhase: 'Cancelled',
  });
  heard.length = 0;
  // Once the session is over there is nothing to tell again, so a window that opens later hears
  // nothing.
  vibeAgenticService.tellAgain('TK1');
  expect(heard).toEqual([]);
  cancelVibeSession('TK1');
  // The next request may come with the news of the end.
  ask(WRITE);
  // Cancels in the same tick as the request, before the work has got anywhere. The request after
  // it must still run to its end.
  cancelVibeSession('TK1');
  expect(await ending()).toMatchObject({ currentPhase: 'Cancelled' });
  ask(WRITE);
  expect(await ending()).toMatchObject({ status: 'done' });
});

test.each<[phase: string, message: string | RegExp, prepare: () => unknown]>([
  ['Waiting', /^Wait for the current/, () => taskRepo.update('TK1', { status: 'PAUSED' })],
  ['Failed', 'Task not found: TK1', () => taskRepo.remove('TK1')],
  ['Provider setup', /^No AI provider/, () => providerRepo.remove('PV1')],
  ['Provider setup', /no longer/, () => taskRepo.update('TK1', { providerId: 'PV-removed' })],
])('says "%s" when it cannot begin: %s', async (currentPhase, message, prepare) => {
  // Breaks one precondition after the shared setup and before the request, so each row fails for
  // its own reason.
  prepare();
  ask('Mend it');
  // stringMatching makes a pattern of a plain string too, so the text need only occur somewhere in
  // the message.
  expect(await ending()).toMatchObject({
    status: 'failed',
    currentPhase,
    message: expect.stringMatching(message),
  });
});

test('leaves the folder to the build of a project', async () => {
  // A project's build turns the request away at once, whereas a lock held for another task makes
  // it wait, as the next test shows.
  const unlock = workspaceLockService.acquire(root, lockOwner.project('PR1'));
  ask('Mend it');
  expect(await ending()).toMatchObject({
    message: 'Orvane is building this project.',
    currentPhase: 'Busy',
  });
  unlock();
});

test('waits for other work in the folder, by its name, and can be stopped meanwhile', async () => {
  addTask('TK2');
  const unlock = workspaceLockService.acquire(root, lockOwner.workflow('TK2'));
  const waits = () =>
    vi.waitFor(() =>
      expect(heard.at(-1)).toMatchObject({
        status: 'running',
        currentPhase: 'Waiting',
        message: 'Waiting for the task "Page" in this folder.',
      }),
    );
  ask(WRITE);
  await waits();
  // The other task still holds the folder here, so the session ends without ever having had the
  // lock.
  cancelVibeSession('TK1');
  expect(await ending()).toMatchObject({ currentPhase: 'Cancelled' });

  ask(WRITE);
  await waits();
  unlock();
  expect(await ending()).toMatchObject({ status: 'done' });
});

test('follows a skill that the user calls by its name', async () => {
  // The body's $1 is filled with the first word after the skill's name, here src. The model is one
  // that no provider offers, which leads to the fallback told in the log.
  vi.spyOn(skillRegistry, 'active').mockReturnValue([
    {
      id: 'project:tidy',
      name: 'tidy',
      description: '',
      source: 'project',
      dir: '/skills/tidy',
      enabled: true,
      shadowed: false,
      argumentHint: null,
      allowedTools: [],
      issues: [],
      updatedAt: null,
      content: '',
      model: 'no-such-model',
      userInvocable: true,
      modelInvocable: true,
      files: ['guide.md'],
      body: 'Tidy $1.',
    },
  ]);
  const calls = server.calls.length;
  server.script.push('{"action":"finish","summary":"Tidy."}');
  ask('/tidy src');
  await ending();
  const told = server.calls[calls]?.chat?.messages[1]?.text ?? '';
  expect(told).toContain('# Current Vibe Request (authoritative)\nsrc\n\n# Skill invoked');
  expect(told).toContain('\n\nTidy src.\n\nBundled files');
  // The transcript leaves out a message that equals the current request. Here the request has
  // become "src" while the history holds "/tidy src", so the message stays in.
  expect(told).toContain('Previous user request (historical): /tidy src');
  expect(heard.flatMap(({ events }) => events.map(({ title }) => title))).toContain(
    'The skill prefers no-such-model, which no configured agent offers; using the selected agent.',
  );
});

test('refines what a failed task has made, and keeps others away meanwhile', async () => {
  const updated = vi.fn();
  const stop = eventBus.on(IPC_EVENTS.taskUpdated, ({ payload }) => updated(payload));
  taskRepo.update('TK1', { errorMessage: 'No page' });
  // Not awaited on purpose: refine runs without a pause until it holds the folder, so the calls
  // below meet a refinement under way.
  const refinement = refineService.refine('TK1', { instruction: WRITE });
  expect(() => taskService.retry('TK1')).toThrow('This task is being refined.');
  await expect(refineService.refine('TK1', { instruction: 'x' })).rejects.toThrow(
    'Its folder is in use by the chat about "Page".',
  );
  expect(await refinement).toMatchObject({ status: 'done', buildOk: true, progress: 100 });
  expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('new');
  expect(updated).toHaveBeenLastCalledWith(
    expect.objectContaining({ status: 'COMPLETED', errorMessage: null }),
  );
  // An entry of the kind "edit" brings this phase and the 70 percent with it.
  expect(heard.find(({ message }) => message === 'Created file')).toMatchObject({
    currentPhase: 'Editing Files',
    progress: 70,
  });
  stop();
});

test('refuses a refinement that cannot begin, and gives the folder back', async () => {
  const refine = (instruction = 'Mend it') => refineService.refine('TK1', { instruction });
  await expect(refine(' ')).rejects.toThrow('Describe what you want changed or fixed.');
  providerRepo.remove('PV1');
  await expect(refine()).rejects.toThrow('No AI provider is configured.');
  // The missing provider is noticed only after the folder was locked, so this shows that a refusal
  // gives the lock back.
  expect(workspaceLockService.isLocked(root)).toBe(false);
  taskRepo.update('TK1', { status: 'EXECUTING' });
  // The provider is still missing, yet the message is about the run: the task's state is checked
  // first.
  await expect(refine()).rejects.toThrow('Wait for the current run to finish');
});
