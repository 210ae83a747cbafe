/*
 * Exercises the retry loop of single steps through runScript: how attempts are counted and
 * reported, which outputs reach the step's record, and which interruptions are free. Handlers
 * fail, stall or report on cue, and the assertions read the log lines, the outcomes and the stored
 * records. A policy refusal and a cancellation are covered too, as neither follows the usual way
 * of a failed attempt.
 */
import { setTimeout as delay } from 'node:timers/promises';

import { expect, test, vi } from 'vitest';

import { DEFAULT_GOVERNANCE_POLICY } from '#shared/governance/governance-policy';
import type { StepContext } from '#shared/workflow/step-context';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskStepRepo } from '../../database/repos/task-step-repo';
import { RateLimitError } from '../../providers/gateway/rate-limit';
import { updateSettings } from '../../settings/settings';
import { runScript, step } from './scripted-steps.fixture';

// Keeps the retries from waiting between attempts.
vi.mock('./backoff', () => ({ backoffForAttempt: () => 0 }));

useTemporaryDatabase();

/** Does one thing after another, a thing for each call. */
const inTurn = (...things: ((context: StepContext) => unknown)[]) => {
  // A call beyond the last thing does nothing and so succeeds, because the optional call on
  // undefined gives undefined.
  let calls = 0;
  return (context: StepContext) => things[calls++]?.(context);
};
const fail = (error: Error) => () => {
  throw error;
};
const warnings = (lines: readonly string[]) =>
  lines.filter((line) => line.startsWith('warn: ')).map((line) => line.slice('warn: '.length));

test('a step has as many attempts as it may, and its record tells what came of them', async () => {
  // An undefined retryCount leaves the decision to maxRetries: 2 retries and the first try make
  // the 3 attempts in the log.
  const { lines, error } = await runScript(
    [step('a', { retryCount: undefined })],
    {
      a: ({ bag }) => {
        bag.results.found = 3;
        throw new Error('Busy');
      },
    },
    { maxRetries: 2 },
  );
  expect(error).toMatchObject({ name: 'StepExecutionError', message: 'Busy' });
  expect(warnings(lines)).toEqual([1, 2, 3].map((n) => `✖ Step "a" attempt ${n}/3 failed: Busy`));
  const [record] = taskStepRepo.listByTask('TK1');
  expect(record).toMatchObject({ status: 'FAILED', stepOutputs: '{"found":3}' });
});

test('what the result of a step lacks is the last thing that its log tells', async () => {
  const { lines } = await runScript([step('a')], { a: ({ leftOut }) => leftOut?.('Half of it.') });
  expect(lines.at(-1)).toBe('warn: Half of it.');
});

test('only what a step really changed counts as its output', async () => {
  // The second step writes same again as a new but equal object, which must not count as a change;
  // only other, which goes from old to new, belongs to b.
  await runScript([step('a'), step('b')], {
    a: ({ bag: { results } }) => Object.assign(results, { same: { x: 1 }, other: 'old' }),
    b: ({ bag: { results } }) => Object.assign(results, { same: { x: 1 }, other: 'new' }),
  });
  expect(taskStepRepo.listByTask('TK1').map(({ stepOutputs }) => stepOutputs)).toEqual([
    '{"same":{"x":1},"other":"old"}',
    '{"other":"new"}',
  ]);
});

test('what comes from an attempt after its time is dropped', async () => {
  // The attempt times out after 1000 ms and this handler wakes at 1100 ms, so its writes meet a
  // fence that is already closed. It writes x twice, but the log reports a late results.x only
  // once.
  const late = async ({ bag, setTaskMessage }: StepContext) => {
    await delay(1100);
    bag.results.x = 'late';
    bag.results.x = 'later';
    setTaskMessage?.('late');
    bag.results.seen = bag.results.x;
  };
  const say = vi.fn();
  const { lines, results, error } = await runScript(
    [step('a', { timeoutSeconds: 1, retryCount: 1 })],
    { a: inTurn(late, ({ bag }) => (bag.results.x = 'in time')) },
    {},
    { setTaskMessage: say },
  );
  expect(error).toBeUndefined();
  expect(results).toEqual({ x: 'in time' });
  // The single call is the null with which a succeeding step clears the message; the late text
  // never got through.
  expect(say.mock.calls).toEqual([[null]]);
  expect(warnings(lines)).toEqual([
    '✖ Step "a" attempt 1/2 failed: Step "a" timed out after 1s',
    'Ignored a late results.x from step "a" after its attempt ended.',
    'Ignored a late task message from step "a" after its attempt ended.',
    'Ignored a late results.seen from step "a" after its attempt ended.',
  ]);
});

test('pauses of the providers and the first crash of a worker cost no attempt', async () => {
  const limited = fail(new RateLimitError('All busy.', 1));
  const crashed = fail(new Error('Worker ai exited with code 9'));
  // The step meets three interruptions before it succeeds, and none of them is logged as a failed
  // attempt.
  const { lines, error } = await runScript([step('a')], {
    a: inTurn(limited, crashed, limited, () => {}),
  });
  expect(error).toBeUndefined();
  expect(warnings(lines)).toEqual([
    'All busy. Pausing ~1s before resuming "a". This will continue automatically.',
    'Worker "ai" crashed during step "a"; restarting only that worker and retrying once.',
    'All busy. Pausing ~1s before resuming "a". This will continue automatically.',
  ]);

  // Only the first crash is forgiven. A third call would have succeeded, so the error shows that
  // the second crash used up the only attempt.
  const again = await runScript([step('a')], { a: inTurn(crashed, crashed) });
  expect(again.error).toMatchObject({ message: 'Worker ai exited with code 9' });
});

test('a step that the policy denies never begins', async () => {
  updateSettings({
    governancePolicy: { ...DEFAULT_GOVERNANCE_POLICY, mode: 'enforce', destructiveActions: 'deny' },
  });
  const push = vi.fn();
  // GIT_PUSH is a destructive type, so the refusal comes before the handler is called.
  const { outcomes, error } = await runScript([step('push', { type: 'GIT_PUSH' })], { push });
  expect(push).not.toHaveBeenCalled();
  expect(outcomes).toEqual(['push FAILED']);
  expect(error).toMatchObject({
    message: 'Policy denied workflow.step.destructive: Destructive step "push" is denied.',
  });
});

test('a cancelled run keeps no step from ending', async () => {
  // The first step cancels the run from inside its own handler and returns normally. The check
  // after the handler still finds the cancellation, and the record stays RUNNING because a
  // cancelled step is not ended here.
  let cancelled = false;
  const { outcomes, error } = await runScript(
    [step('a'), step('b')],
    { a: () => void (cancelled = true) },
    {},
    { isCancelled: () => cancelled },
  );
  expect(error).toMatchObject({ name: 'WorkflowCancelledError' });
  expect(outcomes).toEqual(['a RUNNING', 'b PENDING']);
});
