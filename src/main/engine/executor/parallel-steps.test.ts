/*
 * Checks how lists of steps behave in parallel mode: order by dependencies, failures, nested
 * lanes, cycles, pauses and the limit on steps at work together. Each test describes steps and
 * scripts what they do by id, lets runScript run them against a temporary database, and compares
 * the recorded outcomes and the error. Timing is steered by short delays and by promises that one
 * step resolves for another.
 */
import { setTimeout as delay } from 'node:timers/promises';

import { expect, test, vi } from 'vitest';

import { NonRetryableError } from '#shared/errors';
import { WorkflowCancelledError, WorkflowRejectedError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { runScript, step } from './scripted-steps.fixture';

useTemporaryDatabase();

const PARALLEL = { executionMode: 'PARALLEL' } as const;

/**
 * Never resolves: without an abort, a step with this script hangs and its test times out.
 */
const untilAborted = ({ signal }: StepContext) =>
  new Promise((_, reject) => signal.addEventListener('abort', () => reject(new Error('Stopped'))));

test('steps start when those that they depend on have ended, and otherwise together', async () => {
  const order: string[] = [];
  const last = Promise.withResolvers<void>();
  // Notes the start and the end of a step around its work, in an order shared by all three.
  const log = (name: string, work: () => unknown) => async () => {
    order.push(`${name} starts`);
    await work();
    order.push(`${name} ends`);
  };
  // Here c is listed first but must wait for a, while b can end only once c has run. If c waited
  // for the whole first batch, neither would ever end. The setImmediate lets "c ends" be noted
  // before b goes on.
  const { outcomes, error } = await runScript(
    [step('c', { dependsOn: ['a'] }), step('a'), step('b')],
    {
      a: log('a', () => delay(20)),
      b: log('b', () => last.promise),
      c: log('c', () => void setImmediate(last.resolve)),
    },
    PARALLEL,
  );
  expect(error).toBeUndefined();
  expect(order).toEqual(['a starts', 'b starts', 'a ends', 'c starts', 'c ends', 'b ends']);
  // Outcomes follow the list, not the order in which the steps ran.
  expect(outcomes).toEqual(['c SUCCEEDED', 'a SUCCEEDED', 'b SUCCEEDED']);
});

test('a failure stops the others and is the one that is told', async () => {
  const steps = [step('fetch'), step('a'), step('b'), step('late', { dependsOn: ['fetch'] })];
  const script = {
    fetch: async () => {
      await delay(10);
      throw new Error('No network');
    },
    a: untilAborted,
    b: untilAborted,
  };
  // When fetch fails after 10 ms, the abort makes a and b fail too: three failures less the first
  // give the 2 siblings in the message. The step "late" never starts.
  const { outcomes, error } = await runScript(steps, script, PARALLEL);

  expect(error).toMatchObject({
    name: 'StepExecutionError',
    message: 'Step "fetch" failed: No network (2 sibling step(s) aborted)',
    stepId: 'fetch',
  });
  expect(outcomes).toEqual(['fetch FAILED', 'a FAILED', 'b FAILED', 'late SKIPPED']);
});

test('any failure but a rejection may pass, and takes its dependants along', async () => {
  const steps = [step('a'), step('b', { dependsOn: ['a'] }), step('c')];
  const lenient = { ...PARALLEL, continueOnFailure: true };
  const failWith = (error: Error) => () => {
    throw error;
  };

  // The failure of a is let pass, but b needs its success and is skipped; c depends on nothing and
  // runs.
  const passed = await runScript(steps, { a: failWith(new NonRetryableError('No')) }, lenient);
  expect(passed.error).toBeUndefined();
  expect(passed.outcomes).toEqual(['a FAILED', 'b SKIPPED', 'c SUCCEEDED']);

  const rejected = await runScript(
    steps,
    { a: failWith(new WorkflowRejectedError('No')) },
    lenient,
  );
  // The rejection comes out as itself, not wrapped in a StepExecutionError, and continueOnFailure
  // does not hold it back.
  expect(rejected.error).toBeInstanceOf(WorkflowRejectedError);
});

test('a failure inside of a step that takes it stops no others', async () => {
  const inner = { id: 'inner', label: '', kind: 'when' as const, steps: [step('x'), step('y')] };
  const choice = step('choice', { type: 'CONDITION', branches: [inner] });
  const lanes = [
    { id: 'try', label: 'Try', kind: 'when' as const, steps: [choice] },
    { id: 'error', label: 'On error', kind: 'else' as const, steps: [step('rescue')] },
  ];
  // The failure of x aborts only the lane of "choice", so y stops with a cancellation that must
  // not be taken for one of the whole run. The guard then runs "rescue".
  const { outcomes, error } = await runScript(
    [step('guard', { type: 'ERROR_HANDLER', branches: lanes }), step('b')],
    {
      x: () => {
        throw new Error('Broken');
      },
      // As an approval that nobody can give any more.
      y: ({ signal }) =>
        new Promise((_, reject) =>
          signal.addEventListener('abort', () => reject(new WorkflowCancelledError())),
        ),
      // Long enough to be still at work when x fails, so an abort that spread too far could show.
      b: () => delay(30),
    },
    PARALLEL,
  );
  expect(error).toBeUndefined();
  expect(outcomes).toEqual([
    'guard SUCCEEDED',
    'choice FAILED',
    'x FAILED',
    'y FAILED',
    'rescue SUCCEEDED',
    'b SUCCEEDED',
  ]);
});

test('steps that can never start are skipped', async () => {
  // Each of a and b waits for the other; once c has ended nothing runs and nothing is ready, so
  // both are skipped without an error.
  const { outcomes, error } = await runScript(
    [step('a', { dependsOn: ['b'] }), step('b', { dependsOn: ['a'] }), step('c')],
    {},
    PARALLEL,
  );
  expect(error).toBeUndefined();
  expect(outcomes).toEqual(['a SKIPPED', 'b SKIPPED', 'c SUCCEEDED']);
});

test('a lane that was stopped before it began does not count as done', async () => {
  const lane = { id: 'lane', label: '', kind: 'else' as const, steps: [step('inner')] };
  let goOn = () => {};
  const gate = new Promise<void>((resolve) => (goOn = resolve));
  // The first two calls of waitIfPaused, made by the outer steps, return at once; the one for
  // "inner" waits for the gate. It opens 20 ms after "fails" has begun, when the run is already
  // aborted, so "inner" stays PENDING and "choice" must not succeed.
  const { outcomes } = await runScript(
    [step('fails'), step('choice', { type: 'CONDITION', branches: [lane] })],
    {
      fails: () => {
        setTimeout(goOn, 20);
        throw new Error('Broken');
      },
    },
    PARALLEL,
    // The lane's steps are held until the other step has stopped the run.
    {
      waitIfPaused: vi
        .fn(() => gate)
        .mockResolvedValueOnce()
        .mockResolvedValueOnce(),
    },
  );
  expect(outcomes).toEqual(['fails FAILED', 'choice FAILED', 'inner PENDING']);
});

test('many steps leave room for others', async () => {
  const steps = Array.from({ length: 300 }, (_, index) => step(`s${index}`));
  let [together, most] = [0, 0];
  const request = async () => {
    // Counted before the first await, so that the peak includes this step.
    most = Math.max(most, ++together);
    await delay(1);
    together--;
  };
  const script = Object.fromEntries(steps.map(({ id }) => [id, request]));
  const { outcomes } = await runScript(steps, script, { executionMode: 'PARALLEL' });
  expect(outcomes.every((outcome) => outcome.endsWith(' SUCCEEDED'))).toBe(true);
  // Exactly ten: the limit is kept, and it is also reached.
  expect(most).toBe(10);
});
