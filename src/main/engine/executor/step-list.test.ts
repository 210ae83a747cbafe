/*
 * Runs small workflows through runScript, with scripted handlers for the plain steps, and checks
 * the status that each step ends with. The cases cover where a list stops, how a skip spreads
 * along dependencies, how a SWITCH closes the lanes it did not choose, and what an ERROR_HANDLER
 * does with a failure. Outcomes name a control step before the steps in its lanes.
 */
import { expect, test, vi } from 'vitest';

import { NonRetryableError } from '#shared/errors';
import type { WorkflowStep } from '#shared/workflow/definition';
import { WorkflowBlockedError } from '#shared/workflow/errors';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { runScript, step } from './scripted-steps.fixture';

useTemporaryDatabase();

const fail =
  (error = new Error('Broken')) =>
  () => {
    throw error;
  };

/**
 * Without equals the lane gets no condition, and its id ends in the word undefined, as in
 * elseundefined; two such lanes of one kind in the same step would share an id.
 */
const lane = (kind: 'when' | 'else', steps: WorkflowStep[], equals?: string) => ({
  id: `${kind}${equals}`,
  label: kind,
  kind,
  steps,
  ...(equals && {
    condition: {
      match: 'all' as const,
      rules: [{ variable: 'results.x', operator: 'equals' as const, value: equals }],
    },
  }),
});

test('a list ends at its first failure, unless the step may fail', async () => {
  const steps = [step('a'), step('b'), step('c')];

  const strict = await runScript(steps, { b: fail() });
  expect(strict.outcomes).toEqual(['a SUCCEEDED', 'b FAILED', 'c PENDING']);
  expect(strict.error).toMatchObject({
    name: 'StepExecutionError',
    message: 'Broken',
    stepId: 'b',
  });

  const lenient = await runScript(steps, { b: fail() }, { continueOnFailure: true });
  expect(lenient.outcomes).toEqual(['a SUCCEEDED', 'b FAILED', 'c SUCCEEDED']);
  expect(lenient.error).toBeUndefined();

  // The error is final: retryCount 3 would allow four attempts, yet the handler is called once,
  // and continueOnFailure still lets c run.
  const refuse = vi.fn(fail(new NonRetryableError('No')));
  const final = await runScript(
    [step('a'), step('b', { retryCount: 3 }), step('c')],
    { b: refuse },
    { continueOnFailure: true },
  );
  expect(final.outcomes).toEqual(['a SUCCEEDED', 'b FAILED', 'c SUCCEEDED']);
  expect(refuse).toHaveBeenCalledTimes(1);
});

test('steps are skipped with those that depend on them', async () => {
  // Only a is disabled; b falls with it, and c with b. The case of d differs: e does succeed, but
  // later in the list, and steps are not reordered to meet a dependency.
  const { outcomes, lines } = await runScript([
    step('a', { enabled: false }),
    step('b', { dependsOn: ['a'] }),
    step('c', { dependsOn: ['b'] }),
    step('d', { dependsOn: ['e'] }),
    step('e'),
  ]);

  expect(outcomes).toEqual(['a SKIPPED', 'b SKIPPED', 'c SKIPPED', 'd SKIPPED', 'e SUCCEEDED']);
  expect(lines.filter((line) => line.startsWith('warn'))).toEqual([
    'warn: Step "b" skipped - dependency did not succeed: a',
    'warn: Step "c" skipped - dependency did not succeed: b',
    'warn: Step "d" skipped - dependency has not completed before this step: e',
  ]);
});

test.each(['SEQUENTIAL', 'DAG'] as const)(
  'a condition runs one lane and leaves nothing pending in the others (%s)',
  async (executionMode) => {
    const choice = step('choice', {
      type: 'SWITCH',
      dependsOn: ['set'],
      branches: [
        lane(
          'when',
          [step('one', { type: 'SWITCH', branches: [lane('else', [step('deep')])] })],
          '1',
        ),
        lane('when', [step('two')], '2'),
        lane('else', [step('other')]),
      ],
    });
    // The handler of set writes the number 2 while the lanes compare with text, and the lane for
    // '2' must still match.
    const steps = [step('set'), choice];
    const { outcomes } = await runScript(
      steps,
      { set: ({ bag }) => (bag.results.x = 2) },
      { executionMode },
    );
    expect(outcomes).toEqual([
      'set SUCCEEDED',
      'choice SUCCEEDED',
      'one SKIPPED',
      'deep SKIPPED',
      'two SUCCEEDED',
      'other SKIPPED',
    ]);
  },
);

test('a protected lane hands its failure to the lane for errors, but never a block', async () => {
  const handler = (inputs = {}) =>
    step('try', {
      type: 'ERROR_HANDLER',
      inputs,
      branches: [lane('when', [step('a'), step('b'), step('c')]), lane('else', [step('mend')])],
    });

  const caught = await runScript([handler(), step('after')], { b: fail() });
  expect(caught.outcomes).toEqual([
    'try SUCCEEDED',
    'a SUCCEEDED',
    'b FAILED',
    'c SKIPPED',
    'mend SUCCEEDED',
    'after SUCCEEDED',
  ]);
  expect(caught.results.workflowError).toMatchObject({
    name: 'StepExecutionError',
    message: 'Broken',
    controlStepId: 'try',
  });

  // The text 'True' is enough to switch rethrow on: mend runs first, and then the handler step
  // itself fails with the caught error.
  const rethrown = await runScript([handler({ rethrow: 'True' })], { b: fail() });
  expect(rethrown.outcomes).toContain('mend SUCCEEDED');
  expect(rethrown.outcomes).toContain('try FAILED');
  expect(rethrown.error).toMatchObject({ message: 'Broken' });

  // When nothing fails, the key named by errorKey is written as null rather than left out.
  const fine = await runScript([handler({ errorKey: 'problem' })]);
  expect(fine.results).toEqual({ problem: null });
  expect(fine.outcomes).toContain('mend SKIPPED');

  // A block passes by the error lane altogether, so mend stays PENDING instead of becoming
  // SKIPPED.
  const blocked = await runScript([handler()], { b: fail(new WorkflowBlockedError('Ask')) });
  expect(blocked.error).toBeInstanceOf(WorkflowBlockedError);
  expect(blocked.outcomes).toContain('mend PENDING');
});
