/*
 * Puts single actions before the guard and checks whether they pass, which refusal they get and
 * what the user is asked. refusalOf turns the outcome into undefined or an error text, while
 * answerWith plays the user with a queue of decisions and records the approvals requested. The
 * guard only judges the actions, so a test that needs a file writes it itself. Tests in which one
 * action affects a later one pass the same context to each call. Stored policies live in a
 * database that all tests share, under a provider id for each test that uses them.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';

import type { AgentAction } from '#shared/agent/actions';
import { type AgentPermissionPolicy, toPermissionPolicy } from '#shared/agent/permissions';
import { type AgentPolicy, DEFAULT_AGENT_POLICY } from '#shared/agent/policy';
import type { AgentApprovalRequest, ApprovalDecision } from '#shared/agent/requests';
import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../../core/event-bus';
import { closeDatabase, initDatabase } from '../../database/client';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { agentRequestService } from '../requests/agent-request-service';
import {
  getAgenticPolicyForProvider,
  setAgenticPolicyForProvider,
} from '../../policy/stored-policies';
import { assertAgentActionAllowed } from './guard';
import { agentPermissionPolicy } from './run-policy';

const folder = mkdtempSync(join(tmpdir(), 'guard-'));
beforeAll(() => initDatabase({ filePath: join(folder, 'test.db') }));
afterAll(() => {
  // The database is closed before its folder is removed, since Windows does not delete a file that
  // is still open.
  closeDatabase();
  rmSync(folder, { recursive: true });
});

let stopAnswering = () => {};
afterEach(() => stopAnswering());

/** Gives each approval the next decision. */
function answerWith(...decisions: ApprovalDecision[]): Partial<AgentApprovalRequest>[] {
  // The caller receives this array while it is empty and the listener fills it later, so read it
  // only after the actions have been judged.
  const asked: Partial<AgentApprovalRequest>[] = [];
  stopAnswering = eventBus.on(IPC_EVENTS.agentRequest, ({ payload }) => {
    if (payload.kind === 'approval') asked.push(payload);
    // Each request takes one decision in order of arrival, whatever its kind, though only
    // approvals are recorded.
    const decision = decisions.shift();
    // The answer waits until the code that sent the request has returned, instead of arriving in
    // the middle of the emit.
    setImmediate(() => agentRequestService.answer({ requestId: payload.id, decision }));
  });
  return asked;
}

/**
 * Every context points to the same folder, so files written by one test are still there for the
 * next. The folder exists only once a test has made it.
 */
const context = () => sampleContext({}, {}, { workspaceDir: join(folder, 'work') });
/**
 * `policy` takes the fields as text and goes through the conversion; `more` is laid over the
 * result and needs finished values, such as a list for immutablePaths.
 */
const policyWith = (policy: Partial<AgentPolicy>, more: Partial<AgentPermissionPolicy> = {}) => ({
  ...toPermissionPolicy({ ...DEFAULT_AGENT_POLICY, ...policy }),
  ...more,
});

/**
 * Pass `run` when several actions belong to one run, because kept scripts hang on the context.
 */
async function refusalOf(
  policy: AgentPermissionPolicy,
  action: AgentAction,
  run = context(),
): Promise<string | undefined> {
  return assertAgentActionAllowed(policy, action, run).then(
    () => undefined,
    (error: Error) => `${error.name}: ${error.message}`,
  );
}

const write = (path: string): AgentAction => ({ action: 'write_file', path, contents: '' });
const run = (command: string): AgentAction => ({ action: 'run_command', command });

// Each row holds policy fields, an action and a part of the expected refusal, or undefined when
// the action must pass.
test.each<[Partial<AgentPolicy>, AgentAction, refused: string | undefined]>([
  [{}, write('src/a.ts'), undefined],
  [{ protectedPaths: '' }, write('.env'), '".env" is protected from changes'],
  [{}, write('src/../.ENV'), 'is protected from changes'],
  [{}, { action: 'read_file', path: '.env' }, 'matches a protected path'],
  [{}, { action: 'read_file', path: 'skill://.env' }, undefined],
  [{}, { action: 'list_files', path: '.git' }, undefined],
  [{}, write('specs/a.md'), 'a specification document and is permanently read-only'],
  [{}, { action: 'read_file', path: 'specs/a.md' }, undefined],
  [
    {},
    { action: 'rename_file', path: 'a', new_path: 'server.pem' },
    'destination "server.pem" matches',
  ],
  // Nobody is asked about nothing.
  [{ approvalMode: 'review' }, { action: 'run_command' }, undefined],
  [{ approvalMode: 'review' }, { action: 'write_file', path: 'a' }, undefined],
  [{ approvalMode: 'readOnly' }, run('npm test'), 'configured as read-only'],
  [{ approvalMode: 'readOnly' }, { action: 'ask_user' }, undefined],
  [{ toolScope: 'custom', customTools: 'write_file' }, { action: 'patch_file' }, undefined],
  [{ toolScope: 'custom', customTools: 'patch_file' }, write('a'), 'not in the allowed tool set'],
  [{ toolScope: 'readOnly' }, { action: 'fetch_url' }, undefined],
  [{}, run('npm test'), undefined],
  [{}, run('python -m pip install -r requirements.txt'), undefined],
  [{}, run('pip install -r requirements.txt flask'), 'The user declined it'],
  [{}, run('rm -rf src'), 'use the delete_file action'],
  [{}, run('npm run dev'), 'starts a server'],
  [{ commandPolicy: 'none' }, run('npm test'), 'This project runs no commands'],
  [{ commandPolicy: 'any' }, run('a && b'), undefined],
  [{ commandPolicy: 'any' }, run(' '), 'Empty command.'],
  [{ commandPolicy: 'allowlist', commandAllowlist: 'mvn test' }, run('mvn test -q'), undefined],
  [
    { commandPolicy: 'allowlist', commandAllowlist: 'a, b\neslint --ext .js,.ts src' },
    run('eslint --ext .js,.ts src --fix'),
    undefined,
  ],
  [{ commandPolicy: 'allowlist', commandAllowlist: 'a, b' }, run('b'), undefined],
  [
    { commandPolicy: 'allowlist', commandAllowlist: 'mvn test' },
    run('mvn testx'),
    'Only these commands are permitted: mvn test.',
  ],
])('%j, %j: %s', async (policy, action, refused) => {
  // With a rejection waiting, an action that leads to a question comes back refused. Undefined
  // therefore also shows that nobody was asked.
  answerWith('reject');
  const refusal = await refusalOf(policyWith(policy, { immutablePaths: ['specs/**'] }), action);
  if (refused === undefined) expect(refusal).toBeUndefined();
  else expect(refusal).toContain(refused);
});

test('refuses as a script of the project what it refuses as a command', async () => {
  const task = context();
  const save = async (path: string, contents: string) => {
    // The guard must come before the write, as it keeps the old contents of a script file. The
    // other way round, old and new would be equal and no script would count as changed.
    expect(await refusalOf(policyWith({}), write(path), task)).toBeUndefined();
    writeFileSync(join(task.workspaceDir, path), contents);
  };
  mkdirSync(task.workspaceDir, { recursive: true });
  // `build` contains an `rm -rf` from the start and stays the same, so `npm run build` passes
  // below.
  const scripts = { build: 'rm -rf dist && tsc', test: 'vitest run' };
  const manifest = join(task.workspaceDir, 'package.json');
  // Written without asking the guard, as the state in which the agent finds the project.
  writeFileSync(manifest, JSON.stringify({ scripts }));
  await save(
    'package.json',
    JSON.stringify({ scripts: { ...scripts, pretest: 'A=1 git "push"' } }),
  );
  // Plain `make` takes the first target, `all`, which needs `check`, which runs `npm t`. npm runs
  // `pretest` before that, so `make` ends at the same push as `npm test`.
  await save('Makefile', 'all: check\n\tls\n\ncheck:\n\t@npm t\n\nlint:\n\ttsc\n');

  const refusals = ['npm test', 'npm run build', 'make', 'make lint', 'npm run lint'].map(
    (command) => refusalOf(policyWith({}), run(command), task),
  );
  // The assignment and the quotes of `A=1 git "push"` are gone: the refusal names the command that
  // would run.
  const push = expect.stringContaining('runs "git push". "git push" publishes');
  expect(await Promise.all(refusals)).toEqual([push, undefined, push, undefined, undefined]);
  // When any command is allowed, the one inside the script is too, so the same `npm test` passes.
  expect(await refusalOf(policyWith({ commandPolicy: 'any' }), run('npm test'), task)).toBe(
    undefined,
  );
});

test('asks for a command that "safe" does not know, and keeps what is always allowed', async () => {
  // `go run` is approved once and not remembered. The second answer puts `terraform` on the list,
  // so `terraform other` passes without a third question.
  const asked = answerWith('approve', 'approve_always');
  const policy = agentPermissionPolicy({ providerId: 'P1' });
  const always = ['go run', 'terraform'];
  const commands = ['go run a.go', 'terraform --help', 'terraform other'];
  for (const command of commands) expect(await refusalOf(policy, run(command))).toBeUndefined();
  expect(asked.map(({ alwaysLabel }) => alwaysLabel)).toEqual(always.map((name) => `\`${name}\``));
  // The entry must be in the policy of the current run and in the stored one, which later runs
  // start from.
  expect(policy.commandAllowlist).toEqual(['terraform']);
  expect(getAgenticPolicyForProvider('P1')).toMatchObject({
    commandPolicy: 'safe',
    commandAllowlist: 'terraform',
  });
});

test('lets the user decide on a service in the background', async () => {
  const asked = answerWith('approve');
  // In the foreground the same command is refused outright; `background` turns that refusal into a
  // question.
  const start: AgentAction = { ...run('npm run dev'), background: true };
  expect(await refusalOf(policyWith({}), start)).toBeUndefined();
  expect(asked).toHaveLength(1);
  // Publishing starts no service, so `background` does not soften its refusal.
  expect(await refusalOf(policyWith({}), { ...run('npm publish'), background: true })).toContain(
    'publishes',
  );
});

test('reviews changes once for the whole run when the user says so', async () => {
  // The first answer covers both writes, the second a single `npm test`, and the search needs
  // none. The repeated `npm test` is therefore asked about again and gets the rejection.
  const asked = answerWith('approve_similar', 'approve', 'reject');
  const policy = policyWith({ approvalMode: 'review' });
  const task = context();
  for (const action of [write('a'), write('b'), run('npm test'), { action: 'search' } as const]) {
    expect(await refusalOf(policy, action, task)).toBeUndefined();
  }
  expect(await refusalOf(policy, run('npm test'), task)).toContain('The user rejected this action');
  expect(asked.map(({ similarLabel }) => similarLabel)).toEqual([
    'all file changes',
    '`npm test` commands',
    '`npm test` commands',
  ]);
});

test('shows what would change in a text, before anybody allows it', async () => {
  const task = context();
  mkdirSync(task.workspaceDir, { recursive: true });
  writeFileSync(join(task.workspaceDir, 'a.txt'), 'one');
  // Zero bytes and 255 make this file no text, so its approval carries no change to show.
  writeFileSync(join(task.workspaceDir, 'a.bin'), Buffer.from([1, 0, 0, 0, 255, 0, 0, 0]));
  const asked = answerWith('approve', 'approve', 'approve', 'approve');
  const actions: AgentAction[] = [
    { action: 'write_file', path: 'a.txt', contents: 'two' },
    { action: 'write_file', path: 'new.txt', contents: 'two' },
    { action: 'patch_file', path: 'a.txt', old_str: 'n', new_str: '' },
    { action: 'write_file', path: 'a.bin', contents: 'two' },
  ];
  for (const action of actions)
    await refusalOf(policyWith({ approvalMode: 'review' }), action, task);
  // A missing file counts as empty before the write. A patch shows only the two strings it swaps,
  // not the whole file.
  expect(asked.map(({ change }) => change)).toEqual([
    { before: 'one', after: 'two' },
    { before: '', after: 'two' },
    { before: 'n', after: '' },
    undefined,
  ]);
});

test('asks each time about a line that may run something else as well', async () => {
  // The first answer also covers `npm test -- a`, so the second and third go to the two lines with
  // `&&`.
  const asked = answerWith('approve_similar', 'approve', 'approve_similar');
  const policy = policyWith({ approvalMode: 'review', commandPolicy: 'any' });
  const task = context();
  expect(await refusalOf(policy, run('npm test'), task)).toBeUndefined();
  expect(await refusalOf(policy, run('npm test -- a'), task)).toBeUndefined();
  expect(await refusalOf(policy, run('npm test && rm -r src'), task)).toBeUndefined();
  // This request offers no similarLabel, so `approve_similar` does not fit it and counts as a
  // rejection.
  expect(await refusalOf(policy, run('npm test && rm -r src'), task)).toContain('rejected');
  expect(asked.map(({ similarLabel }) => similarLabel)).toEqual([
    '`npm test` commands',
    undefined,
    undefined,
  ]);
});

test('follows the stored mode of the agent, never looser than the step', async () => {
  setAgenticPolicyForProvider('P2', { approvalMode: 'readOnly' });
  // `free` looks up the stored mode at each action, `fixed` keeps the mode given here, and
  // `restricted` takes the stricter of the stored mode and its own.
  const free = agentPermissionPolicy({ providerId: 'P2' });
  const fixed = agentPermissionPolicy({ providerId: 'P2', approvalMode: 'auto' });
  const restricted = agentPermissionPolicy({
    providerId: 'P2',
    restrictTo: { approvalMode: 'review' },
  });
  expect(await refusalOf(free, write('a'))).toContain('read-only');
  expect(await refusalOf(fixed, write('a'))).toBeUndefined();

  // Changed after the policies were built: `free` now lets the write pass, while `restricted`
  // still asks and meets the rejection.
  setAgenticPolicyForProvider('P2', { approvalMode: 'auto' });
  answerWith('reject');
  expect(await refusalOf(free, write('a'))).toBeUndefined();
  expect(await refusalOf(restricted, write('a'))).toContain('The user rejected');
});
