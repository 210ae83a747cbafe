import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';

import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

import { type AgentPermissionPolicy, toPermissionPolicy } from '#shared/agent/permissions';
import { DEFAULT_AGENT_POLICY } from '#shared/agent/policy';
import type { AgentRequest } from '#shared/agent/requests';
import type { AgentActionCheckpoint } from '#shared/agent/run-hooks';
import { IPC_EVENTS } from '#shared/channels';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import {
  startModelServer,
  type ModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { providerAt } from '../../../../tests/peers/model-server/provider';
import { answerAsTrialCoder } from '../../../../tests/peers/model-server/trial-coder';
import { eventBus } from '../../core/event-bus';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { agentRequestService } from '../requests/agent-request-service';
import { runAgenticCoding, type SessionOptions } from './agentic-coder';
import { runAgenticCodingWithContinuation } from './continuation';
import { AgentStepLimitError } from './errors';

// Whole sessions: a model server, real files, real commands.

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { ai: './ai/entry.ts', scan: './scan/entry.ts' });

let server: ModelServer;
beforeAll(async () => void (server = await startModelServer({ answer: answerAsTrialCoder })));
afterAll(() => server.stop());

let root: string;
let firstCall: number;
let projects = 0;
beforeEach(() => {
  server.script.length = 0;
  firstCall = server.calls.length;
  root = join(folder, `project-${++projects}`);
  mkdirSync(root);
  const files = {
    'sum.js': 'export function sum(a, b) {\n  return a - b;\n}\n',
    'sum.test.js':
      "import { equal } from 'node:assert';\nimport { test } from 'node:test';\nimport { sum } from './sum.js';\n\ntest('adds', () => equal(sum(1, 2), 3));\n",
    'package.json': '{ "type": "module" }',
    '.env': 'SECRET=1',
  };
  for (const [name, contents] of Object.entries(files)) writeFileSync(join(root, name), contents);
});

const contextWith = (more: Partial<StepContext> = {}) =>
  sampleContext(
    {},
    {},
    { workspaceDir: root, providers: [providerAt(server, 'OPENAI_COMPATIBLE')], ...more },
  );

const IMPLEMENTATION = { intent: 'implementation' };

interface Session extends SessionOptions {
  readonly turns: number;
  readonly goal?: string;
  readonly context?: StepContext;
  readonly policy?: AgentPermissionPolicy;
}

/** The model answers with these actions, then like the trial coder. */
function run(
  { turns, goal = 'Make the test pass', context = contextWith(), policy, ...options }: Session,
  ...answers: (object | string)[]
) {
  server.script.push(
    ...answers.map((each) => (typeof each === 'string' ? each : JSON.stringify(each))),
  );
  return runAgenticCoding(context, goal, turns, policy, options);
}

/** What the model was told before each answer of this test. */
const told = () => server.calls.slice(firstCall).map(({ chat }) => chat?.messages.at(-1)?.text);

const read = (path: string) => ({ action: 'read_file', path });
const write = (path: string, contents = '') => ({ action: 'write_file', path, contents });
const command = (line: string, more = {}) => ({ action: 'run_command', command: line, ...more });
const finish = (summary = 'Done.') => ({ action: 'finish', summary });

test('makes a failing test pass, whatever the model forgets', async () => {
  const git = (...args: string[]) => execFileSync('git', args, { cwd: root, encoding: 'utf8' });
  git('init', '-q');
  git('add', '.');
  git('-c', 'user.name=A', '-c', 'user.email=a@b', 'commit', '-qm', 'Begin');
  const result = await run({ turns: 12, ...IMPLEMENTATION });
  expect(result).toMatchObject({ edits: 1, successfulCommands: 1, failedCommands: 1 });
  expect(git('diff', '--stat')).toContain('sum.js | 2 +-');
  execFileSync(process.execPath, ['--test'], { cwd: root });
});

test('corrects answers that are no actions, and gives up after five in a row', async () => {
  const broken = '{"action":"call_mcp_tool","tool_input":{"action":"delete_file","path":"sum.js"}';
  const invalid = ['Sure!', '{"action":"fly"}', broken, '[]'];
  const fenced = '```json\n{"action":"read_file","path":"sum.js"}\n```\n{"action":"finish"}';
  await expect(run({ turns: 20 }, ...invalid, fenced, ...invalid, 'no')).rejects.toMatchObject({
    code: 'MODEL_ACTION_FORMAT',
    attempts: 5,
  });
  expect(
    told()
      .at(-1)
      ?.match(/CORRECTION:/g),
  ).toHaveLength(1);
  expect(existsSync(join(root, 'sum.js'))).toBe(true);
});

test('carries out the first action of several, and says so', async () => {
  for (const name of ['a', 'b', 'c']) writeFileSync(join(root, name), 'old');
  const patches = ['a', 'b', 'c'].map((path) =>
    JSON.stringify({ action: 'patch_file', path, old_str: 'old', new_str: 'new' }),
  );
  const explained = `\`get() { return "a" }\` and {"a":1} are wrong.\n${patches.join('\n')}`;
  await run({ turns: 5 }, explained, patches[1] ?? '', finish());
  expect(told()[1]).toMatch(/^Observation:\nPatched a\.\n+\(Only the first action .* one by one/);
  expect(told()[2]).toBe('Observation:\nPatched b.');
  const history = server.calls.at(-1)?.chat?.messages.map(({ text }) => text) ?? [];
  expect(history[2]).toBe(patches[0]);
  expect(readFileSync(join(root, 'c'), 'utf8')).toBe('old');
});

test('sees the one test of many that failed, and how all ended', async () => {
  const policy = toPermissionPolicy({ ...DEFAULT_AGENT_POLICY, commandPolicy: 'any' });
  const lines = Array.from({ length: 300 }, (_, index) => `ok ${index} - an error is not found`);
  lines[150] = 'not ok 150 - adds\n  expected: 3\n  actual: -1';
  const suite = `console.log(${JSON.stringify(lines.join('\n'))}, '\\n# fail 1'); process.exitCode = 1`;
  writeFileSync(join(root, 'suite.cjs'), suite);
  await run({ turns: 2, policy }, command('node suite.cjs'), finish()).catch(() => {});
  expect(told()[1]).toContain('Key lines:\nnot ok 150 - adds\n  expected: 3\n  actual: -1\n');
  expect(told()[1]).toMatch(/# fail 1\n+\[exit 1\]$/);
});

test('answers a question without changing anything', async () => {
  const answer = finish('The shop listens on port 8080.');
  const result = await run(
    { turns: 5, goal: 'Where does it listen?', ...IMPLEMENTATION },
    answer,
    answer,
  );
  expect(result).toMatchObject({ edits: 0, iterations: 2, summary: answer.summary });
  expect(told()[1]).toMatch(/If the request asks only for an answer, call finish again with it\.$/);
});

test('writes its document from all that it has read', async () => {
  const files = Array.from({ length: 12 }, (_, index) => `part${index}.txt`);
  for (const file of files) writeFileSync(join(root, file), `What ${file} says`);
  const goal = 'Describe sum.js in DOC.md please';
  const actions = [...files.slice(0, 11).map(read), write('DOC.md', 'All'), read('part11.txt')];
  await run({ turns: 20, goal, ...IMPLEMENTATION }, ...actions, finish());
  expect(told()[10]).toContain('# Constrained recovery checkpoint');
  const history = server.calls
    .at(-1)
    ?.chat?.messages.map(({ text }) => text)
    .join('\n');
  for (const file of files) expect(history).toContain(`What ${file} says`);
});

test('looks again at what no longer fits into its history', async () => {
  const context = contextWith({ providers: [providerAt(server, 'OLLAMA_NATIVE')] });
  const files = Array.from({ length: 9 }, (_, index) => `part${index}.txt`);
  for (const file of files) writeFileSync(join(root, file), file.repeat(400));
  const [first = ''] = files;
  await run({ turns: 20, context }, ...files.map(read), read(first), read(first), finish());
  expect(told()[10]).toBe(`Observation:\n${first.repeat(400)}`);
  expect(told()[11]).toContain('(This is the same read_file you already ran;');
});

test('asks for less when an answer is longer than the model can write', async () => {
  const cut = { text: '{"action":"write_file","path":"a', ending: 'limit' } as const;
  // The second is the answer to whether there is more room.
  server.script.push(cut, cut);
  const thoughts = '<think>Perhaps {"action":"delete_file"}?</think>';
  await run({ turns: 3 }, thoughts + JSON.stringify(write('a.txt')), finish());
  expect(told()[2]).toMatch(/\n\nCORRECTION: Your answer was longer/);
  expect(existsSync(join(root, 'a.txt'))).toBe(true);
});

test('does not finish while its last check fails', async () => {
  const failing = command('node --test');
  await run(
    { turns: 9 },
    failing,
    command('node  --version'),
    finish(),
    write('sum.js', 'export const sum = (a, b) => a + b;'),
    finish(),
    command(' node   --test'),
    finish(),
  );
  expect(told()[3]).toMatch(/^REJECTED: node --test exited with code 1/);
  expect(told()[5]).toMatch(/^REJECTED: /);
  expect(told()).toHaveLength(7);

  writeFileSync(join(root, 'sum.js'), '');
  const failure = { code: 'AGENT_VERIFICATION_FAILED', command: 'node --test' };
  await expect(run({ turns: 2 }, failing, finish())).rejects.toMatchObject(failure);
  const finishes = Array.from({ length: 6 }, () => finish());
  await expect(run({ turns: 20 }, failing, ...finishes)).rejects.toMatchObject(failure);
  expect(server.script).toHaveLength(1);
});

test('runs a check again once what it lacked is there', async () => {
  const policy = toPermissionPolicy({ ...DEFAULT_AGENT_POLICY, commandPolicy: 'any' });
  writeFileSync(join(root, 'check.cjs'), "require('greet')");
  const check = command('node check.cjs');
  // Dependencies are no change of the work.
  const install = command('mkdir -p node_modules/greet && touch node_modules/greet/index.js');
  const question = { action: 'ask_user', question: 'Can you install it?' };
  const stopAnswering = eventBus.on(IPC_EVENTS.agentRequest, ({ payload }) =>
    setImmediate(() => agentRequestService.answer({ requestId: payload.id, text: 'Try again' })),
  );
  const actions = [check, command('ls'), check, question, check, install, check, finish()];
  expect(await run({ turns: 8, policy }, ...actions)).toMatchObject({ edits: 0, iterations: 8 });
  stopAnswering();
  expect(told()[3]).toContain('`node check.cjs` was not run again');
  expect(told()[5]).toContain("Cannot find module 'greet'");
});

test('finishes when something was only not there', async () => {
  const policy = toPermissionPolicy({ ...DEFAULT_AGENT_POLICY, commandPolicy: 'any' });
  const lines = ['ls missing', 'git log', 'no-such-tool check', 'npm run lint'];
  const result = await run({ turns: 6, policy }, ...lines.map((line) => command(line)), finish());
  expect(result).toMatchObject({ iterations: 5, failedCommands: 4 });
});

test('does not take an empty result, nor work that is handed back', async () => {
  const server =
    "import { createServer } from 'node:http'; createServer().listen(process.env.PORT);";
  rmSync(join(root, 'package.json'));
  mkdirSync(join(root, 'web'));
  const manifest = { scripts: { start: 'node server.js' }, dependencies: { express: '*' } };
  writeFileSync(join(root, 'web/package.json'), JSON.stringify(manifest));
  const handBack = finish('Done. You should start the server yourself.');
  const policy = toPermissionPolicy({ ...DEFAULT_AGENT_POLICY, commandPolicy: 'none' });
  await run(
    { turns: 9, ...IMPLEMENTATION, policy },
    finish(),
    write('web/server.js', server),
    handBack,
    handBack,
    handBack,
  );
  expect(told()[1]).toMatch(/^REJECTED: you called finish, but/);
  expect(told()[3]).toMatch(/^REJECTED: you told the user to start the application/);
  // The guard sees the start command alone, and not how to get to its folder.
  expect(told()[4]).toMatch(/^Observation:\nError: Command "npm (run )?start" was not run/);

  const again = finish('It greets. You can run it again with `node --version`.');
  expect(await run({ turns: 9 }, command('node --version'), again)).toMatchObject({
    iterations: 2,
  });

  const goal = '# Current Request\nHow do I start it?\n\n# Earlier';
  const answer = finish('You can start the server with "npm start".');
  expect(await run({ turns: 9, goal }, answer)).toMatchObject({ iterations: 1 });
  const work = 'Write a README on how to start it, and start it.';
  expect(await run({ turns: 9, goal: work }, answer, finish())).toMatchObject({ iterations: 2 });
});

test('runs nothing again that can only end in the same way', async () => {
  const patch = { action: 'patch_file', path: 'sum.js', old_str: 'nothing', new_str: 'x' };
  const context = contextWith({ providers: [providerAt(server, 'OLLAMA_NATIVE')] });
  await run(
    { turns: 20, context },
    read('sum.js'),
    read('./sum.js'),
    read('sum.test.js'),
    command('node --test'),
    command('node --test'),
    patch,
    patch,
    { ...patch, old_str: 'other' },
    write('.env'),
    write('.env'),
    write('sum.js', 'export const sum = (a, b) => a + b;'),
    command('node --test'),
    finish(),
  );
  const answers = told();
  expect(answers[2]).toContain('(This is the same read_file you already ran;');
  expect(answers[3]).toContain('import { equal }');
  expect(answers[5]).toContain('`node --test` was not run again: it already failed');
  expect(answers[7]).toContain('(This exact patch_file already failed for this file');
  expect(answers[8]).toContain('patch_file is unavailable for this step: it failed 2 times');
  expect(answers[9]).toContain('is protected from changes.');
  expect(answers[10]).toContain('(This exact action was already refused by project policy');
  expect(answers[12]).toContain('[exit 0]');
  const withheldAt = (name: string) =>
    server.calls.slice(firstCall).flatMap(({ body }, turn) => {
      const offered: string[] = Object(body).format.properties.action.enum;
      return offered.includes(name) ? [] : [turn];
    });
  expect(withheldAt('read_file')).toEqual([2]);
  expect(withheldAt('patch_file')).toEqual([7, 8, 9, 10]);
});

test('sees what has changed in a file that it reads again', async () => {
  const policy = toPermissionPolicy({ ...DEFAULT_AGENT_POLICY, commandPolicy: 'any' });
  mkdirSync(join(root, 'dist'));
  // What a build writes is no change of the work.
  const build = (text: string) => command(`echo ${text} > dist/a.txt`);
  const look = read('dist/a.txt');
  await run({ turns: 7, policy }, build('1'), look, look, build('2'), look, finish());
  expect(told()[3]).toMatch(/^Observation:\n1\n+\(This is the same/);
  expect(told()[5]).toBe('Observation:\n2\n');
});

test('does what it was refused once the user allows it', async () => {
  const policy: AgentPermissionPolicy = {
    ...toPermissionPolicy(),
    liveApprovalMode: () => (told().length > 2 ? 'auto' : 'readOnly'),
  };
  const change = write('a.txt', 'new');
  await run({ turns: 4, policy }, change, change, change, finish());
  expect(told()[1]).toContain('is configured as read-only');
  expect(told()[2]).toContain('(This exact action was already refused by project policy');
  expect(told()[3]).toBe('Observation:\nWrote a.txt.');
});

test('asks again about what was refused once it has talked to the user', async () => {
  const answers = [
    { decision: 'reject' },
    { text: 'Yes, run it.' },
    { decision: 'approve' },
  ] as const;
  let asked = 0;
  const stopAnswering = eventBus.on(IPC_EVENTS.agentRequest, ({ payload }) => {
    const answer = { requestId: payload.id, ...answers[asked++] };
    setImmediate(() => agentRequestService.answer(answer));
  });
  const script = command('node sum.js');
  const ask = { action: 'ask_user' };
  const question = { ...ask, question: 'May I?' };
  await run({ turns: 6 }, script, ask, script, question, script, finish());
  stopAnswering();
  expect(told()[1]).toContain('The user declined it.');
  expect(told()[3]).toContain('(This exact action was already refused by project policy');
  expect(told()[5]).toContain('[exit 0]');
});

test('leads an agent that only looks around back to its work, then asks the user', async () => {
  const asked: AgentRequest[] = [];
  const answers = [{ text: 'Write a.txt' }, { choices: ['stop'] }];
  const stopAnswering = eventBus.on(IPC_EVENTS.agentRequest, ({ payload }) => {
    asked.push(payload);
    const answer = { requestId: payload.id, ...answers.shift() };
    setImmediate(() => agentRequestService.answer(answer));
  });
  const files = Array.from({ length: 30 }, (_, index) => `${index}.txt`);
  for (const file of files) writeFileSync(join(root, file), file);
  const session = run(
    { turns: 30, goal: 'Mend sum.js please', ...IMPLEMENTATION },
    ...files.map(read),
  );
  await expect(session).rejects.toMatchObject({
    code: 'MODEL_ACTION_STALLED',
    isEndedByUser: true,
  });
  stopAnswering();
  expect(asked).toMatchObject([{ kind: 'question' }, { kind: 'question' }]);
  const heard = told();
  const places = [
    '\n\nIMPLEMENTATION TRANSITION: ',
    '\n\nCONSTRAINED RECOVERY: ',
    '# Constrained recovery checkpoint\nGoal: Mend sum.js',
    'says how to continue:\nWrite a.txt\n',
  ].map((text) => heard.findIndex((message) => message?.includes(text)));
  expect(places).toEqual([4, 6, 10, 12]);
});

test('notes each change down once, and makes none twice', async () => {
  const noted: AgentActionCheckpoint[] = [];
  const done = ['run_command:node -v', 'run_command:node --test', 'write_file:a.txt:1'];
  const context = contextWith({
    checkpointAgentAction: (change) => void noted.push(change),
    hasCheckpointedAgentAction: (fingerprint) => done.includes(fingerprint),
  });
  const policy = toPermissionPolicy({ ...DEFAULT_AGENT_POLICY, commandPolicy: 'any' });
  writeFileSync(join(root, 'a.txt'), '1');
  await run(
    { turns: 9, context, policy },
    write('a.txt', '1'),
    command('node -v'),
    command('node --test'),
    write('b.txt'),
    write('b.txt'),
    write('sum.js', 'export const sum = (a, b) => a + b;'),
    command('node --test'),
    command('node -v'),
    finish(),
  );
  expect(told()[1]).toContain('Checkpoint replay prevented: write_file was already completed');
  expect(told()[2]).toContain('Checkpoint replay prevented: run_command');
  expect(told()[3]).toContain('[exit 1]');
  expect(noted.map(({ id }) => id)).toEqual([
    '4:write_file:b.txt:0',
    '6:write_file:sum.js:35',
    '7:run_command:node --test',
    '8:run_command:node -v',
  ]);

  // Another text, though of the same length.
  await run({ turns: 2, context, policy }, write('a.txt', '2'), finish());
  expect(readFileSync(join(root, 'a.txt'), 'utf8')).toBe('2');

  const full = contextWith({ checkpointAgentAction: () => Promise.reject(new Error('disk full')) });
  await expect(run({ turns: 2, context: full }, write('c.txt'))).rejects.toMatchObject({
    code: 'AGENT_CHECKPOINT_PERSISTENCE',
    message: expect.stringMatching(/disk full$/),
  });
  expect(existsSync(join(root, 'c.txt'))).toBe(true);
});

test('ends with its run, and so does its command', async () => {
  const end = new AbortController();
  const context = contextWith({ signal: end.signal });
  const policy = toPermissionPolicy({ ...DEFAULT_AGENT_POLICY, commandPolicy: 'any' });
  const tick = join(root, 'tick');
  const script = "setInterval(() => fs.writeFileSync('tick', String(Date.now())), 5)";
  const session = run({ turns: 3, context, policy }, command(`node -e "${script}"`));
  session.catch(() => {});
  await expect.poll(() => existsSync(tick)).toBe(true);
  end.abort();
  await expect(session).rejects.toThrow(WorkflowCancelledError);
  const last = readFileSync(tick, 'utf8');
  await setTimeout(100);
  expect(readFileSync(tick, 'utf8')).toBe(last);
});

test('waits for a provider that takes no more questions for now', async () => {
  server.script.push({ status: 429, retryAfter: '1' });
  expect(await run({ turns: 1 }, finish())).toMatchObject({ summary: 'Done.', iterations: 1 });
});

test('goes on in further sessions for as long as files change', async () => {
  const context = contextWith();
  const goOn = (...answers: object[]) => {
    server.script.push(...answers.map((answer) => JSON.stringify(answer)));
    return runAgenticCodingWithContinuation({
      ctx: context,
      goal: 'Make the test pass',
      policy: toPermissionPolicy(),
      workspaceRoot: root,
      maxTurnsPerSession: 2,
      maxSessions: 2,
      intent: 'implementation',
      isCancelled: () => false,
      onSessionLimit: ({ sessions, durableChanges }) =>
        new Error(`${sessions} sessions, ${durableChanges} files`),
    });
  };
  const test = command('node --test');
  const { result, sessions } = await goOn(write('a'), test, finish(), write('b')).catch(
    (error: Error) => ({ result: error.message, sessions: 0 }),
  );
  expect([result, sessions]).toEqual(['2 sessions, 2 files', 0]);
  expect(told()[2]).toContain('- This is a continuation run in an existing workspace.');
  expect(told()[2]).toContain('- Known target files: a\n');
  expect(told()[3]).toMatch(/^REJECTED: node --test exited with code 1/);

  await expect(goOn(write('specs/a.md'), read('a'))).rejects.toThrow(AgentStepLimitError);
  expect(await goOn(write('c'), read('c'), finish())).toMatchObject({
    sessions: 2,
    result: { edits: 1, iterations: 3, summary: 'Done.' },
  });
});
