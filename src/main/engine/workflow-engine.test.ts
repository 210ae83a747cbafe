import { existsSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setImmediate as nextTurn, setTimeout as delay } from 'node:timers/promises';

import { afterEach, expect, test, vi } from 'vitest';

import { NonRetryableError } from '#shared/errors';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';
import type { StepContext } from '#shared/workflow/step-context';

import { useTemporaryDatabase } from '../database/database.fixture';
import { getRawDb } from '../database/client';
import { providerRepo } from '../database/repos/provider-repo';
import { secretsRepo } from '../database/repos/secrets-repo';
import { sealText } from '../database/repos/sealed-text';
import { taskRepo } from '../database/repos/task-repo';
import { taskStepRepo } from '../database/repos/task-step-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import {
  listPendingWorkflowApprovals,
  requestWorkflowApproval,
  resolveWorkflowApprovalGate,
} from '../human-work/approval-gate';
import { notificationService } from '../notifications/notification-service';
import { interruptedState } from './run/run-checkpoint';
import { setScript } from './executor/scripted-handlers.fixture';
import { step } from './executor/scripted-steps.fixture';
import { latestSteps, sampleTask, stepOutcomes } from './task-run.fixture';
import { renderTemplate } from '../step-kit/templates/render-template';
import { workflowEngine } from './workflow-engine';

// Nothing here calls a model, so none is measured either.
vi.mock('../providers/classification/classification-queue');
vi.mock('./executor/backoff', () => ({ backoffForAttempt: () => 0 }));

useTemporaryDatabase();
afterEach(() => setScript({}));

const fail = (message: string) => () => {
  throw new Error(message);
};

/** Runs the task to its end. */
async function run(id: string) {
  await workflowEngine.run(id);
  return taskRepo.get(id);
}

test('work in a folder that was moved away does not go on in an empty one', async () => {
  const workspaceRoot = join(await mkdtemp(join(tmpdir(), 'orvane-')), 'project');
  const id = sampleTask([step('a')], {}, { workspaceRoot });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });

  await rm(dirname(workspaceRoot), { recursive: true });
  taskRepo.update(id, { status: 'QUEUED' });
  await expect(run(id)).rejects.toThrow('is not there any more');
  expect(taskRepo.get(id)).toMatchObject({ status: 'FAILED' });
  expect(existsSync(workspaceRoot)).toBe(false);
});

test('a completed run has no steps that are still to come', async () => {
  const lane = { id: 'lane', label: '', kind: 'else' as const, steps: [step('a'), step('b')] };
  const choice = step('choice', { type: 'CONDITION', branches: [lane], continueOnFailure: true });
  const id = sampleTask([choice, step('c')]);
  setScript({ a: fail('Broken') });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(stepOutcomes(id)).toEqual(['choice FAILED', 'a FAILED', 'b SKIPPED', 'c SUCCEEDED']);
});

test('a failed run goes on after the last step that was done, with its results', async () => {
  const id = sampleTask([step('a'), step('b'), step('c')]);
  const first = vi.fn(({ bag }: StepContext) => (bag.results.fromA = 'kept'));
  setScript({ a: first, b: fail('Broken') });
  expect(await run(id)).toMatchObject({ status: 'FAILED', errorMessage: 'Broken' });
  const [done] = latestSteps(id);
  await delay(5);

  setScript({ a: first, c: ({ bag }) => (bag.results.answer = `${String(bag.results.fromA)} it`) });
  taskRepo.update(id, { status: 'QUEUED' });
  expect(await run(id)).toMatchObject({
    status: 'COMPLETED',
    reply: 'kept it',
    errorMessage: null,
  });
  expect(first).toHaveBeenCalledTimes(1);
  const steps = latestSteps(id);
  expect(steps.map(({ attempt, status }) => `${attempt} ${status}`)).toEqual(
    Array(3).fill('2 SUCCEEDED'),
  );
  expect(steps[0]?.logs).toContain('(resumed — completed in a previous run)');
  const { startedAt, completedAt } = done ?? {};
  expect(steps[0]).toMatchObject({ startedAt, completedAt, stepOutputs: '{"fromA":"kept"}' });
});

test.each(['No network', 'No network.'])('the notice of "%s" ends in one stop', async (reason) => {
  const tell = vi.spyOn(notificationService, 'dispatch').mockResolvedValue();
  const notifications = { onStart: false, onSuccess: false, onFailure: true, channels: [] };
  const id = sampleTask([step('a')], { notifications });
  setScript({ a: fail(reason) });
  await run(id);
  const body = 'Task "Sample task" failed: No network.';
  expect(tell).toHaveBeenCalledWith(['toast'], expect.objectContaining({ body }));
  tell.mockRestore();
});

test('people hear of runs that are blocked, and of failures that a run was allowed to pass', async () => {
  const tell = vi.spyOn(notificationService, 'dispatch').mockResolvedValue();
  const notifications = { onStart: false, onSuccess: true, onFailure: true, channels: [] };
  setScript({ a: fail('No network'), b: () => {} });
  await run(sampleTask([{ ...step('a'), continueOnFailure: true }, step('b')], { notifications }));
  const lanes = (['when', 'else'] as const).map((kind) => {
    const inner = step(kind === 'when' ? 'a' : 'b');
    return { id: kind, label: kind, kind, steps: [inner] };
  });
  await run(
    sampleTask([step('try', { type: 'ERROR_HANDLER', branches: lanes })], { notifications }),
  );
  const missing = { ...step('b'), inputs: { key: '{{ secrets.NOT_SET }}' } };
  await run(sampleTask([missing], { notifications }));
  expect(tell.mock.calls.map(([, { body }]) => body)).toEqual([
    'Task "Sample task" completed, but "a" failed: No network.',
    // Somebody has said what to do about it.
    'Task "Sample task" completed successfully.',
    expect.stringMatching(/^Task "Sample task" is blocked: .*NOT_SET/),
  ]);
  tell.mockRestore();
});

test('what fails because the application quits is no failure of the task', async () => {
  const id = sampleTask([step('a'), step('b')]);
  const first = vi.fn();
  setScript({
    a: first,
    b: () => {
      workflowEngine.leaveAll();
      throw new NonRetryableError('The worker was stopped');
    },
  });
  expect(await run(id)).toMatchObject({ status: 'EXECUTING', errorMessage: null });

  setScript({ a: first });
  taskRepo.update(id, { status: 'QUEUED', executionState: interruptedState(id) });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(first).toHaveBeenCalledTimes(1);
});

test('no step begins while the application quits, not even to tell of what broke off', async () => {
  const lanes = (['when', 'else'] as const).map((kind) => {
    const inner = step(kind === 'when' ? 'work' : 'tell');
    return { id: kind, label: kind, kind, steps: [inner] };
  });
  const id = sampleTask([step('try', { type: 'ERROR_HANDLER', branches: lanes })]);
  const tell = vi.fn();
  const work = vi.fn(() => {
    workflowEngine.leaveAll();
    throw new NonRetryableError('The worker was stopped');
  });
  setScript({ work, tell });
  const running = run(id);
  await vi.waitFor(() => expect(work).toHaveBeenCalled());
  await delay(50);
  expect(tell).not.toHaveBeenCalled();
  workflowEngine.cancel(id);
  await running;
});

test('a run stores no login that came with the address of its repository', async () => {
  const id = sampleTask([step('a'), step('b')]);
  taskRepo.update(id, { repositoryUrl: 'https://octo:correct-horse@example.com/one' });
  const template = '{{ repositoryUrl }} {{ task.repositoryUrl }} {{ task }}';
  setScript({
    a: (context) => (context.bag.results.text = renderTemplate(template, context)),
    b: fail('Broken'),
  });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  const stored = JSON.stringify(
    ['tasks', 'task_steps'].map((table) => getRawDb().prepare(`SELECT * FROM ${table}`).all()),
  );
  expect(stored).toContain('https://example.com/one https://example.com/one');
  expect(stored).not.toContain('correct-horse');
});

test('a log shows no credential that a server answered with', async () => {
  const id = sampleTask([step('a')]);
  const answer = { headers: { 'set-cookie': 'sid=correct-horse; Path=/' }, body: 'hello' };
  setScript({ a: ({ log }) => log.info(`Answer: ${JSON.stringify(answer, null, 2)}`) });
  await run(id);
  const [logged] = latestSteps(id);
  expect(logged?.logs).toContain('hello');
  expect(logged?.logs).not.toContain('correct-horse');
});

test('a decided condition is not decided again, and its lanes stay as they ended', async () => {
  const lane = (id: string, value: string) => ({
    id,
    label: id,
    kind: 'when' as const,
    steps: [step(id)],
    condition: {
      match: 'all' as const,
      rules: [{ variable: 'results.x', operator: 'equals' as const, value }],
    },
  });
  const choice = step('choice', { type: 'SWITCH', branches: [lane('one', ''), lane('two', '2')] });
  const set = sampleStep('set', 'VARIABLE_SET', { key: 'x', value: '' });
  const id = sampleTask([set, choice, step('after')]);
  setScript({ one: ({ bag }) => (bag.results.x = 2), after: fail('Broken') });
  await run(id);
  setScript({ two: fail('This lane was not taken') });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(stepOutcomes(id)).toEqual([
    'set SUCCEEDED',
    'choice SUCCEEDED',
    'one SUCCEEDED',
    'two SKIPPED',
    'after SUCCEEDED',
  ]);
});

test('what was sent and failed is not sent again by a run that goes on after it', async () => {
  const id = sampleTask([step('mail', { continueOnFailure: true }), step('order'), step('b')]);
  const send = vi.fn(({ neverRepeat }: StepContext) => (neverRepeat?.(), fail('One refused it')()));
  setScript({ mail: send, b: fail('Broken') });
  for (let run = 1; run <= 3; run++) await workflowEngine.run(id);
  expect(stepOutcomes(id)).toEqual(['mail FAILED', 'order SUCCEEDED', 'b FAILED']);
  expect(send).toHaveBeenCalledOnce();
});

test('what was sent and failed is not sent again after a run that was blocked before it', async () => {
  const rest = step('rest', { inputs: { key: '{{ secrets.KEY }}' } });
  const id = sampleTask([step('mail', { continueOnFailure: true }), rest]);
  const send = vi.fn(({ neverRepeat }: StepContext) => (neverRepeat?.(), fail('One refused it')()));
  secretsRepo.set('KEY', 'first');
  setScript({ mail: send, rest: fail('Broken') });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  secretsRepo.delete('KEY');
  expect(await run(id)).toMatchObject({ status: 'BLOCKED' });
  secretsRepo.set('KEY', 'second');
  setScript({ mail: send });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(send).toHaveBeenCalledOnce();
});

test('what was sent and failed while the application quit is sent again only when asked', async () => {
  const id = sampleTask([step('charge'), step('b')]);
  const charge = vi.fn(({ neverRepeat }: StepContext) => neverRepeat?.());
  setScript({
    charge(context) {
      charge(context);
      workflowEngine.leaveAll();
      throw new Error('No answer');
    },
  });
  expect(await run(id)).toMatchObject({ status: 'EXECUTING' });

  setScript({ charge });
  taskRepo.update(id, { status: 'QUEUED', executionState: interruptedState(id) });
  expect(await run(id)).toMatchObject({
    status: 'FAILED',
    errorMessage: expect.stringContaining('What "charge" sent in an earlier run may have arrived'),
  });
  expect(charge).toHaveBeenCalledTimes(1);
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(charge).toHaveBeenCalledTimes(2);
});

test('what was sent and failed in a lane that may fail is not sent again after it', async () => {
  const lanes = [{ id: 'lane', label: '', kind: 'else' as const, steps: [step('mail')] }];
  const choice = step('choice', { type: 'CONDITION', branches: lanes, continueOnFailure: true });
  const id = sampleTask([choice, step('b')]);
  const send = vi.fn(({ neverRepeat }: StepContext) => (neverRepeat?.(), fail('One refused it')()));
  setScript({ mail: send, b: fail('Broken') });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  setScript({ mail: send });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(send).toHaveBeenCalledOnce();
});

test('a round that broke off while it handled a failure still tells of it', async () => {
  const lanes = [
    { id: 'try', label: 'Try', kind: 'when' as const, steps: [step('charge')] },
    { id: 'error', label: 'On Error', kind: 'else' as const, steps: [step('tell')] },
  ];
  const body = [step('order', { type: 'ERROR_HANDLER', branches: lanes })];
  const id = sampleTask([loop(body)]);
  const each = (context: StepContext) => runLoop(context, ['a'], body);
  const charge = ({ neverRepeat }: StepContext) => (neverRepeat?.(), fail('No answer')());
  setScript({ each, charge, tell: fail('Stopped') });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  const tell = vi.fn(({ bag }: StepContext) => bag.results.workflowError);
  setScript({ each, charge, tell });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(tell).toHaveReturnedWith(expect.objectContaining({ message: 'No answer' }));
});

test('a run that broke off in a lane goes on there, whatever the condition says by now', async () => {
  const rules = [{ variable: 'results.isPaid', operator: 'isFalse' as const, value: '' }];
  const condition = { match: 'all' as const, rules };
  const lanes = [
    { id: 'due', label: '', kind: 'when' as const, condition, steps: [step('pay'), step('mail')] },
    { id: 'paid', label: '', kind: 'else' as const, steps: [step('refuse')] },
  ];
  const set = sampleStep('set', 'VARIABLE_SET', { key: 'isPaid', value: '' });
  const id = sampleTask([set, step('choice', { type: 'CONDITION', branches: lanes })]);
  const pay = vi.fn(({ bag }: StepContext) => (bag.results.isPaid = true));
  setScript({ pay, mail: fail('Broken') });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  setScript({ pay });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(pay).toHaveBeenCalledOnce();
  expect(stepOutcomes(id)).toEqual([
    'set SUCCEEDED',
    'choice SUCCEEDED',
    'pay SUCCEEDED',
    'mail SUCCEEDED',
    'refuse SKIPPED',
  ]);
});

test('what was sent and failed is not sent again while people are asked about it', async () => {
  const ask = vi.fn();
  const lanes = [
    { id: 'try', label: 'Try', kind: 'when' as const, steps: [step('charge')] },
    { id: 'error', label: 'On Error', kind: 'else' as const, steps: [step('ask')] },
  ];
  const id = sampleTask([step('order', { type: 'ERROR_HANDLER', branches: lanes })]);
  const charge = vi.fn(({ neverRepeat }: StepContext) => (neverRepeat?.(), fail('No answer')()));
  setScript({ charge, ask: fail('Nobody was there') });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  setScript({ charge, ask });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(charge).toHaveBeenCalledOnce();
  expect(ask.mock.lastCall?.[0].bag.results.workflowError).toMatchObject({ message: 'No answer' });
});

test('a run that broke off while it handled a failure does not fail with it again, unless asked', async () => {
  const lanes = [
    { id: 'try', label: 'Try', kind: 'when' as const, steps: [step('charge')] },
    { id: 'error', label: 'On Error', kind: 'else' as const, steps: [step('ask')] },
  ];
  const inputs = { rethrow: 'true' };
  const id = sampleTask([step('order', { type: 'ERROR_HANDLER', branches: lanes, inputs })]);
  const charge = vi.fn(({ neverRepeat }: StepContext) => (neverRepeat?.(), fail('No answer')()));
  setScript({ charge, ask: fail('Stopped') });
  await run(id);
  // As the next start finds it after a quit.
  taskStepRepo.update(latestSteps(id)[0]?.id ?? '', { status: 'CANCELLED' });
  setScript({ charge });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  expect(charge).toHaveBeenCalledTimes(1);
  await run(id);
  expect(charge).toHaveBeenCalledTimes(2);
});

test('a run that broke off while it handled a failure goes on there', async () => {
  const lanes = [
    { id: 'try', label: 'Try', kind: 'when' as const, steps: [step('charge')] },
    { id: 'error', label: 'On Error', kind: 'else' as const, steps: [step('mail'), step('note')] },
  ];
  const id = sampleTask([step('order', { type: 'ERROR_HANDLER', branches: lanes })]);
  setScript({ charge: fail('No answer'), note: fail('Broken') });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  const charge = vi.fn();
  const note = vi.fn(({ bag }: StepContext) => bag.results.workflowError);
  setScript({ charge, mail: fail('They know already'), note });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(charge).not.toHaveBeenCalled();
  expect(note).toHaveReturnedWith(expect.objectContaining({ message: 'No answer' }));
  expect(stepOutcomes(id)).toEqual([
    'order SUCCEEDED',
    'charge SKIPPED',
    'mail SUCCEEDED',
    'note SUCCEEDED',
  ]);
});

test('a checkpoint that does not fit the records blocks the run and is kept', async () => {
  const id = sampleTask([step('a')]);
  for (const executionState of ['[]', '{"resumeAttempt":3,"results":{}}']) {
    taskRepo.update(id, { status: 'QUEUED', executionState });
    expect(await run(id)).toMatchObject({
      status: 'BLOCKED',
      executionState,
      startedAt: null,
      errorMessage: expect.stringContaining('The saved execution checkpoint is invalid'),
    });
  }
  expect(taskStepRepo.listByTask(id)).toEqual([]);
});

test('a step that cannot run blocks the run before others have done anything', async () => {
  const first = vi.fn();
  setScript({ a: first });
  const group = sampleStep('group', 'LOOP_STEPS', { source: '[1]' });
  const later = { ...group, loopBody: [sampleStep('code', 'AGENTIC_CODING', { goal: 'x' })] };
  const id = sampleTask([step('a'), later]);
  expect(await run(id)).toMatchObject({
    status: 'BLOCKED',
    errorMessage: 'Step "code" cannot run: It needs an AI agent, and none is set up yet.',
  });
  expect(first).not.toHaveBeenCalled();
  expect(await run(sampleTask([step('a'), { ...later, enabled: false }]))).toMatchObject({
    status: 'COMPLETED',
  });
});

test('a run waits while another program holds the database', async () => {
  getRawDb().pragma('busy_timeout = 20');
  const other = new DatabaseSync(getRawDb().filePath);
  const hold = () => {
    other.exec('BEGIN IMMEDIATE');
    setTimeout(() => other.exec('ROLLBACK'), 400);
  };
  const id = sampleTask([step('a'), step('b')]);
  setScript({ a: hold, b: hold });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(stepOutcomes(id)).toEqual(['a SUCCEEDED', 'b SUCCEEDED']);
  other.close();
});

test('missing secrets block the run before its first step', async () => {
  const id = sampleTask([step('a', { inputs: { label: '{{ secrets.TOKEN }}{{secrets.KEY}}' } })]);
  expect(await run(id)).toMatchObject({
    status: 'BLOCKED',
    errorMessage:
      "This workflow needs secrets that are not configured yet: KEY, TOKEN. Open the workflow's Secrets tab and add them before running.",
  });
  expect(stepOutcomes(id)).toEqual(['a PENDING']);

  secretsRepo.set('TOKEN', 'abc');
  getRawDb().exec("UPDATE secrets SET value_enc = 'sealed elsewhere'");
  const lost = sampleTask([step('a', { inputs: { label: '{{ secrets.TOKEN }}' } })]);
  expect(await run(lost)).toMatchObject({
    status: 'BLOCKED',
    errorMessage: expect.stringContaining(
      'Its secret "TOKEN" was saved on another computer, or its key has been lost. Enter it again.',
    ),
  });
});

test('a workflow that cannot be read fails the task and its run', async () => {
  const id = sampleTask([]);
  await expect(workflowEngine.run(id)).rejects.toThrow(
    'Cannot start task "Sample task": Workflow snapshot for "sample" failed validation',
  );
  expect(taskRepo.get(id)).toMatchObject({ status: 'FAILED', startedAt: null });
  const large = sampleTask(Array.from({ length: 5001 }, () => step('a')));
  await expect(workflowEngine.run(large)).rejects.toThrow('A workflow can have at most 5000 steps');
  await expect(workflowEngine.run('unknown')).rejects.toThrow('Task not found: unknown');
});

test('a cancel during the last step cancels the task, even if that step ends well', async () => {
  const id = sampleTask([step('a'), step('b')]);
  setScript({ a: () => workflowEngine.cancel(id) });
  expect(await run(id)).toMatchObject({
    status: 'CANCELLED',
    errorMessage: 'Workflow cancelled',
    executionState: null,
  });
  expect(stepOutcomes(id)).toEqual(['a CANCELLED', 'b SKIPPED']);
});

test('a run that is paused while it is prepared says so, and goes on when it is resumed', async () => {
  const id = sampleTask([step('a')]);
  const running = run(id);
  workflowEngine.pause(id);
  await delay(50);
  expect(taskRepo.get(id)).toMatchObject({ status: 'PAUSED', isHeld: true });
  workflowEngine.resume(id);
  expect(await running).toMatchObject({ status: 'COMPLETED' });
});

test('a pause holds the next step and leaves the running one alone', async () => {
  const id = sampleTask([step('a'), step('b')]);
  const second = vi.fn();
  setScript({ a: () => void workflowEngine.pause(id), b: second });
  const running = run(id);
  await vi.waitFor(() => expect(stepOutcomes(id)[0]).toBe('a SUCCEEDED'));
  await delay(50);
  expect(second).not.toHaveBeenCalled();
  expect(taskRepo.get(id)?.status).toBe('PAUSED');

  expect(workflowEngine.resume(id)).toBe(true);
  expect(await running).toMatchObject({ status: 'COMPLETED' });
  expect(workflowEngine.pause(id)).toBe(false);
  expect(workflowEngine.resume(id)).toBe(false);
});

test('a task that waits for an approval does not seem to run when it is resumed', async () => {
  const id = sampleTask([step('a', { type: 'HUMAN_APPROVAL' })]);
  setScript({ a: ({ signal }) => requestWorkflowApproval(id, 'Go on?', signal) });
  const running = run(id);
  const gate = await vi.waitFor(() => {
    const [open] = listPendingWorkflowApprovals();
    if (!open) throw new Error('No gate yet');
    return open;
  });
  expect(workflowEngine.resume(id)).toBe(true);
  expect(taskRepo.get(id)?.status).toBe('PAUSED');
  resolveWorkflowApprovalGate(gate, true);
  expect(await running).toMatchObject({ status: 'COMPLETED' });
});

const addAgent = () =>
  providerRepo.upsert({
    id: 'PV1',
    providerName: 'OPENAI',
    apiProtocol: 'OPENAI_COMPATIBLE',
    baseUrl: 'http://a.test',
    model: 'llama3.1:8b',
    models: ['llama3.1:8b'],
  });

test('what was meant for an agent that has been removed goes to no other', async () => {
  addAgent();
  const steps = [step('a', { type: 'AI_TRANSFORM', retryCount: 3, inputs: { prompt: 'Go' } })];
  const id = sampleTask(steps, {}, { providerId: 'PV-removed' });
  const asked = vi.fn();
  setScript({ a: asked });
  expect(await run(id)).toMatchObject({
    status: 'FAILED',
    errorMessage: expect.stringContaining('selected for this task has been removed'),
  });
  expect(asked).not.toHaveBeenCalled();
});

test('a line that holds a whole table leaves the others in the log', async () => {
  const id = sampleTask([step('a')]);
  setScript({ a: ({ log }) => log.info('x'.repeat(300_000)) });
  await run(id);
  expect(latestSteps(id)[0]?.logs).toMatch(/^\[INFO\] ▶ Step "a" [^]+xxx…\n/);
});

test('a long log still tells how to go back behind the agent', async () => {
  addAgent();
  const id = sampleTask([step('a', { type: 'AGENTIC_CODING' })]);
  setScript({ a: ({ log }) => Array(20).fill('x'.repeat(10_000)).forEach(log.info) });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(latestSteps(id)[0]?.logs).toMatch(/\n\[INFO\] Workspace snapshot created at \w+\.\n$/);
});

test('a workflow has its time, and no more', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const id = sampleTask([step('a', { timeoutSeconds: 600 }), step('b')], { timeoutMinutes: 1 });
  setScript({
    a: ({ signal }) => new Promise((resolve) => signal.addEventListener('abort', resolve)),
  });
  const running = run(id);
  await vi.waitFor(() => expect(stepOutcomes(id)[0]).toBe('a RUNNING'));
  await vi.advanceTimersByTimeAsync(61_000);
  vi.useRealTimers();
  expect(await running).toMatchObject({
    status: 'FAILED',
    errorMessage: 'Workflow "Sample" exceeded the 1-minute time limit',
  });
  expect(stepOutcomes(id)).toEqual(['a FAILED', 'b PENDING']);
});

test('what still runs when its run fails ends with it, and says nothing more', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const deaf = step('deaf', { timeoutSeconds: 600, continueOnFailure: true });
  const id = sampleTask([deaf], { timeoutMinutes: 1 });
  let late: StepContext | undefined;
  setScript({
    deaf(context) {
      context.neverRepeat?.();
      late = context;
      return new Promise(() => {});
    },
  });
  const running = run(id);
  await vi.waitFor(() => expect(late).toBeDefined());
  await vi.advanceTimersByTimeAsync(61_000);
  expect(stepOutcomes(id)).toEqual(['deaf FAILED']);
  expect(latestSteps(id)[0]?.logs).toContain('exceeded the 1-minute time limit');
  late?.setTaskMessage?.('Still at work');
  expect(taskRepo.get(id)?.errorMessage).toMatch(
    /exceeded the 1-minute time limit\. "deaf" was sending its request, which may have arrived\./,
  );
  await vi.advanceTimersByTimeAsync(600_000);
  vi.useRealTimers();
  await running;
  // As it said.
  const again = vi.fn();
  setScript({ deaf: again });
  await run(id);
  expect(again).toHaveBeenCalledOnce();
});

const loop = (body = [step('body')]) =>
  sampleStep('each', 'LOOP_STEPS', { source: '[1]' }, { loopBody: body, retryCount: 0 });

/** As the handler of loops does it. */
async function runLoop(context: StepContext, items: readonly unknown[], body = [step('body')]) {
  const rounds = [];
  for (const [index, item] of items.entries()) {
    rounds.push(await context.executeLoopIteration?.(loop(body), item, index, items.length));
  }
  context.bag.results.rounds = rounds.map((round) => round?.seen);
}

test('other work goes on while a run comes back to the rounds that it has done', async () => {
  const items = Array.from({ length: 100 }, (_, index) => index);
  const each = (context: StepContext) => runLoop(context, items);
  const last = ({ bag }: StepContext) => bag.results.__each_item === 99 && fail('Broken')();
  const id = sampleTask([loop()]);
  setScript({ each, body: last });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  let isOver = false;
  const again = run(id).finally(() => (isOver = true));
  let turns = 0;
  for (; !isOver; turns++) await nextTurn();
  expect(await again).toMatchObject({ status: 'FAILED' });
  expect(turns).toBeGreaterThan(items.length);
});

test('a run that broke off while a loop handled a failure goes on in that loop', async () => {
  const lanes = [
    { id: 'try', label: 'Try', kind: 'when' as const, steps: [step('charge')] },
    { id: 'error', label: 'On Error', kind: 'else' as const, steps: [loop([step('body')])] },
  ];
  const id = sampleTask([step('order', { type: 'ERROR_HANDLER', branches: lanes })]);
  const told: string[] = [];
  const each = (context: StepContext) => runLoop(context, ['Ann', 'Bo']);
  const body = (context: StepContext) =>
    told.push(renderTemplate('{{ loop.item }}: {{ results.workflowError.message }}', context));
  const onlyAnn = (context: StepContext) =>
    context.bag.results.__each_item === 'Ann' ? body(context) : fail('Broken')();
  setScript({ charge: fail('No answer'), each, body: onlyAnn });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  const charge = vi.fn();
  setScript({ charge, each, body });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(charge).not.toHaveBeenCalled();
  expect(told).toEqual(['Ann: No answer', 'Bo: No answer']);
});

test('a loop that was interrupted repeats no round', async () => {
  const seen: unknown[] = [];
  const body = [step('body'), step('second')];
  const id = sampleTask([loop(body)]);
  const script = {
    each: (context: StepContext) => runLoop(context, ['a', 'b', 'c'], body),
    body({ bag: { results } }: StepContext) {
      seen.push(results.__each_item);
      results.seen = results.__each_item;
    },
  };
  setScript({
    ...script,
    second: ({ bag }) => (bag.results.__each_index === 1 ? fail('Broken')() : undefined),
  });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  expect(stepOutcomes(id)).toEqual([
    'each FAILED',
    'each [1/3] › body SUCCEEDED',
    'each [1/3] › second SUCCEEDED',
    'each [2/3] › body SUCCEEDED',
    'each [2/3] › second FAILED',
  ]);

  setScript({
    ...script,
    second: ({ bag: { results } }) => (results.seen = String(results.seen).toUpperCase()),
  });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(seen).toEqual(['a', 'b', 'c']);
  const [each] = latestSteps(id);
  expect(each?.stepOutputs).toBe('{"rounds":["a","B","C"]}');
});

test('what may be sent only once is not broken off by the failure of another step', async () => {
  const sent = vi.fn();
  const order = ({ signal, neverRepeat }: StepContext) => {
    neverRepeat?.();
    sent();
    return delay(30, undefined, { signal });
  };
  const stops = ({ bag, signal }: StepContext) =>
    delay(30, undefined, { signal }).then(
      () => (bag.results.answer = 'whole'),
      () => (bag.results.answer = 'half'),
    );
  const steps = ['order', 'stops', 'other'].map((name) => step(name));
  const id = sampleTask(steps, { executionMode: 'PARALLEL' });
  setScript({ order, stops, other: fail('Broken') });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  setScript({ order, stops });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED', reply: 'whole' });
  expect(sent).toHaveBeenCalledOnce();
});

test('whoever cancels need not wait for what may be sent only once', async () => {
  const steps = ['order', 'other'].map((name) => step(name));
  const id = sampleTask(steps, { executionMode: 'PARALLEL' });
  const order = ({ signal, neverRepeat }: StepContext) => {
    neverRepeat?.();
    return delay(60_000, undefined, { signal });
  };
  setScript({ order, other: fail('Broken') });
  const running = run(id);
  await vi.waitFor(() => expect(stepOutcomes(id)).toContain('other FAILED'));
  workflowEngine.cancel(id);
  expect(await running).toMatchObject({ status: 'CANCELLED' });
});

test('a run that was blocked on its way back to a loop repeats no round of it either', async () => {
  const seen: unknown[] = [];
  const body = [step('body'), step('second')];
  const id = sampleTask([loop(body), step('last', { inputs: { key: '{{ secrets.KEY }}' } })]);
  const script = {
    each: (context: StepContext) => runLoop(context, ['a', 'b'], body),
    body: ({ bag }: StepContext) => void seen.push(bag.results.__each_item),
  };
  secretsRepo.set('KEY', 'first');
  setScript({ ...script, second: fail('Broken') });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  secretsRepo.delete('KEY');
  expect(await run(id)).toMatchObject({ status: 'BLOCKED' });
  secretsRepo.set('KEY', 'second');
  setScript(script);
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(seen).toEqual(['a', 'b']);
});

test('a run that goes on decides conditions anew in rounds that had not come to them', async () => {
  const lanes = [{ id: 'lane', label: '', kind: 'else' as const, steps: [step('book')] }];
  const choice = step('choice', { type: 'CONDITION', branches: lanes });
  saveWorkflow(sampleWorkflow([step('send'), choice], { id: 'called', name: 'Called' }));
  const call = sampleStep('call', 'SUB_WORKFLOW', {
    workflowId: 'called',
    workflowVersion: '1.0.0',
  });
  const id = sampleTask([loop([call])]);
  const book = vi.fn();
  const script = {
    each: (context: StepContext) => runLoop(context, ['a', 'b'], [call]),
    call: (context: StepContext) =>
      context.executeSubWorkflow?.({
        ...call,
        id: `call::iter${String(context.bag.results.__each_index)}`,
      }),
    book,
  };
  setScript({ ...script, send: () => book.mock.calls.length > 0 && fail('Broken')() });
  expect(await run(id)).toMatchObject({ status: 'FAILED' });
  setScript(script);
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(book).toHaveBeenCalledTimes(2);
});

test('the records of a round do not repeat the results from outside the loop', async () => {
  const id = sampleTask([step('list'), loop()]);
  setScript({
    list: ({ bag }) => (bag.results.list = ['a', 'b']),
    each: (context) => runLoop(context, ['a', 'b']),
    body: ({ bag: { results } }) => (results.seen = results.__each_item),
  });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  const [list, each, , second] = latestSteps(id).map(
    ({ stateSnapshot }) => JSON.parse(stateSnapshot ?? '').state,
  );
  expect(list).toEqual({ list: ['a', 'b'] });
  expect(each).toEqual({ list: ['a', 'b'], rounds: ['a', 'b'] });
  expect(second).toEqual({ __each_item: 'b', __each_index: 1, __each_total: 2, seen: 'b' });
});

test('the records of a call in a loop have all results of the called workflow', async () => {
  saveWorkflow(sampleWorkflow([step('inner')], { id: 'called', name: 'Called' }));
  const called = { workflowId: 'called', workflowVersion: '1.0.0' };
  const call = sampleStep('call', 'SUB_WORKFLOW', called);
  const id = sampleTask([step('state'), loop([call])]);
  const decide = ({ bag }: StepContext) => void (bag.results.state = 'ready');
  setScript({
    state: decide,
    each: (context) => runLoop(context, ['a'], [call]),
    call: (context) => context.executeSubWorkflow?.(call),
    inner: decide,
  });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  const inner = latestSteps(id).find(({ stepName }) => stepName.endsWith('inner'));
  expect(JSON.parse(inner?.stateSnapshot ?? '').state).toEqual({ state: 'ready' });
});

test('what a loop or call has sent is not sent again when a later step fails for good', async () => {
  const post = vi.fn();
  const body = [step('post'), step('refused', { retryCount: 2 })];
  saveWorkflow(sampleWorkflow(body, { id: 'called', name: 'Called' }));
  const call = sampleStep('call', 'SUB_WORKFLOW', {
    workflowId: 'called',
    workflowVersion: '1.0.0',
  });
  const outer = { ...loop([{ ...call, retryCount: 3 }]), retryCount: 3 };
  const id = sampleTask([outer]);
  const refuse = vi.fn(fail('Refused'));
  const script = {
    each: async (context: StepContext) =>
      void (await context.executeLoopIteration?.(outer, 'item', 0, 1)),
    call: async (context: StepContext) =>
      context.executeSubWorkflow?.({ ...call, id: 'call::iter0' }),
    post: ({ bag }: StepContext) => void post((bag.results.posted = 'number 1')),
  };
  setScript({ ...script, refused: refuse });
  expect(await run(id)).toMatchObject({ status: 'FAILED', errorMessage: 'Refused' });
  expect(post).toHaveBeenCalledTimes(1);
  expect(refuse).toHaveBeenCalledTimes(3);

  const seen = vi.fn();
  setScript({ ...script, refused: ({ bag }) => seen(bag.results.posted) });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(post).toHaveBeenCalledTimes(1);
  expect(seen).toHaveBeenCalledWith('number 1');
});

test('a round works only in folders that the user chose', async () => {
  const id = sampleTask([loop()]);
  const folders: string[] = [];
  const items = [{ workspaceRoot: 'sub' }, { workspaceRoot: '/etc' }];
  setScript({
    each: (context) => runLoop(context, items),
    body: ({ workspaceDir }) => void folders.push(workspaceDir),
  });
  expect(await run(id)).toMatchObject({
    status: 'FAILED',
    errorMessage: expect.stringContaining('This step may not work in "/etc"'),
  });
  expect(folders).toEqual([expect.stringMatching(`task-${id}.sub$`)]);
});

const saveWorkflow = (workflow: ReturnType<typeof sampleWorkflow>) =>
  workflowRepo.saveVersioned({
    ...workflow,
    version: workflow.workflowVersion,
    jsonContent: JSON.stringify(workflow),
    action: 'updated',
  });

test('a called workflow gets what is mapped and gives what it declares', async () => {
  const called = sampleWorkflow([step('inner')], {
    id: 'called',
    name: 'Called',
    contract: {
      inputs: [
        { key: 'n', type: 'number', required: true, description: '' },
        { key: 'zip', type: 'string', required: true, description: '' },
        { key: 'unit', type: 'string', required: false, description: '', defaultValue: 'km' },
      ],
      outputs: [
        { key: 'total', type: 'any', required: false, description: '' },
        { key: 'id', type: 'number', required: true, description: '' },
      ],
    },
  });
  saveWorkflow(called);
  saveWorkflow({ ...called, workflowVersion: '1.1.0', steps: [step('newer')] });

  const call = sampleStep('call', 'SUB_WORKFLOW', {
    workflowId: 'called',
    workflowVersion: '1.0.0',
    inputMapping: '{"n":"{{ results.count }}","zip":"02139"}',
    outputMapping: { hidden: 'results.other' },
  });
  const id = sampleTask([
    sampleStep('a', 'VARIABLE_SET', { key: 'count', value: '5' }),
    { ...call, retryCount: 0 },
  ]);
  const params = vi.fn();
  setScript({
    a: ({ bag }) => (bag.results.count = 5),
    call: (context) => context.executeSubWorkflow?.(call),
    inner({ bag }) {
      params(bag.input.params, { ...bag.results });
      // A number with too many digits, as answers are read.
      Object.assign(bag.results, { total: 1, id: '1234567890123456789', other: 2 });
    },
  });
  expect(await run(id)).toMatchObject({ status: 'COMPLETED' });
  expect(params).toHaveBeenCalledWith({ n: 5, zip: '02139', unit: 'km' }, {});
  expect(latestSteps(id)[1]?.stepOutputs).toBe(
    '{"subWorkflow":{"total":1,"id":"1234567890123456789"},"hidden":2}',
  );
  expect(stepOutcomes(id)).toContain('call › inner SUCCEEDED');
});

test('no secret of a run is stored in the clear, nor one of a workflow that it calls', async () => {
  secretsRepo.set('OWN', 'own-s3cret\n', 'sample');
  secretsRepo.set('INNER', 'inner-s3cret', 'called');
  saveWorkflow(sampleWorkflow([step('inner')], { id: 'called', name: 'Called' }));
  const call = sampleStep('call', 'SUB_WORKFLOW', {
    workflowId: 'called',
    workflowVersion: '1.0.0',
  });
  const form = { source: 'app', input: { pin: sealText('entered-s3cret') } } as const;
  const id = sampleTask([{ ...call, retryCount: 0 }, step('last')], {}, form);
  const used = vi.fn();
  const say = ({ bag, log }: StepContext) => {
    used(bag.results.answer);
    log.info(`Sent ${String(bag.results.answer)}`);
  };
  const stored = () => [
    taskRepo.get(id),
    taskStepRepo.listByTask(id),
    getRawDb().prepare('SELECT state FROM task_checkpoints').all(),
  ];
  setScript({
    call: (context) => context.executeSubWorkflow?.(call),
    inner(context) {
      context.bag.results.answer = 'Bearer own-s3cret inner-s3cret';
      say(context);
    },
    last(context) {
      const { subWorkflow } = context.bag.results;
      context.bag.results.answer = `${Object(subWorkflow).answer} ${context.bag.input.params.pin}`;
      say(context);
      expect(JSON.stringify(stored())).not.toContain('s3cret');
      throw new NonRetryableError(`No answer for ${String(context.bag.results.answer)}`);
    },
  });
  expect(await run(id)).toMatchObject({
    status: 'FAILED',
    errorMessage: 'No answer for Bearer [redacted] [redacted] [redacted]',
  });
  expect(JSON.stringify(stored())).not.toContain('s3cret');

  setScript({ last: say });
  taskRepo.update(id, { status: 'QUEUED' });
  expect(await run(id)).toMatchObject({ reply: 'Bearer [redacted] [redacted] [redacted]' });
  expect(used).toHaveBeenLastCalledWith('Bearer own-s3cret inner-s3cret entered-s3cret');
  expect(JSON.stringify(stored())).not.toContain('s3cret');
});
