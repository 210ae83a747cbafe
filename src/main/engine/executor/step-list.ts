/*
 * Decides for the steps of a list, one by one, whether each is skipped, taken as done from an
 * earlier run, or run now; PARALLEL and DAG workflows go to the parallel executor instead. Plain
 * steps wait for their turn and go through runStepWithRetry, control steps through runControlStep.
 * Either may throw, which ends the list, or return, after which the step's record tells whether it
 * succeeded.
 */
import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import type { StepRecords } from '../records/step-records';
import { markSkippedOutputs } from '../../step-kit/result-keys';
import { executeControlStep } from './control-step';
import { executeStepListParallel } from './parallel-steps';
import { assertExecutionActive, contextForStep, endsEveryRun, isControlStep } from './run-state';
import { markLanesSkipped, markStepSkipped } from './skipped-steps';
import { runStepWithRetry } from './step-run';
import { inTurn } from './step-turn';

/** Runs the steps of the context's workflow in the way that the workflow asks for. */
export async function executeWorkflowSteps(
  context: StepContext,
  records: StepRecords,
): Promise<void> {
  assertExecutionActive(context);
  const { steps, executionMode } = context.workflow;
  const run =
    executionMode === 'PARALLEL' || executionMode === 'DAG'
      ? executeStepListParallel
      : executeStepList;
  await run(steps, context, records);
}

/** Runs the steps one after another. The first failure that nobody allows to pass ends the list. */
export async function executeStepList(
  steps: readonly WorkflowStep[],
  listContext: StepContext,
  records: StepRecords,
): Promise<void> {
  const succeeded = new Set<string>();
  // Ids of steps that were skipped, or that failed and were passed over. They only choose the
  // wording of the reason: whatever is missing from succeeded blocks its dependents.
  const passedOver = new Set<string>();

  for (const step of steps.toSorted((one, other) => one.order - other.order)) {
    assertExecutionActive(listContext);
    await listContext.waitIfPaused();
    // A pause can last long and the run may end meanwhile, so the check is repeated before the
    // record is touched.
    assertExecutionActive(listContext);

    const record = records.of(step);
    const context = contextForStep(listContext, record);
    const skip = () => {
      markStepSkipped(context, step, record);
      markLanesSkipped(step.branches, records, context);
      passedOver.add(step.id);
    };

    if (!step.enabled) {
      skip();
      context.log.info(`Step "${step.name}" skipped (disabled).`);
      continue;
    }
    const unmet = (step.dependsOn ?? []).filter((id) => !succeeded.has(id));
    if (unmet.length > 0) {
      const ended = unmet.filter((id) => passedOver.has(id));
      const reason =
        ended.length > 0
          ? `dependency did not succeed: ${ended.join(', ')}`
          : `dependency has not completed before this step: ${unmet.join(', ')}`;
      context.log.warn(`Step "${step.name}" skipped - ${reason}`);
      skip();
      continue;
    }
    if (record.status === 'SUCCEEDED') {
      context.log.info(`Step "${step.name}" already completed in a previous run — skipping.`);
      succeeded.add(step.id);
      continue;
    }

    if (isControlStep(step)) await runControlStep(step, context, records);
    else {
      await inTurn(step, context, () => {
        // The run may also have ended while the step waited for its turn.
        assertExecutionActive(context);
        return runStepWithRetry(step, context, record);
      });
    }
    // A normal return does not mean success: a failure that may be passed over leaves FAILED in
    // the record, and steps that depend on it are then skipped.
    (records.of(step).status === 'FAILED' ? passedOver : succeeded).add(step.id);
  }
}

async function runControlStep(
  step: WorkflowStep,
  context: StepContext,
  records: StepRecords,
): Promise<void> {
  try {
    await executeControlStep(step, context, records);
  } catch (error) {
    // Errors that end every run go through even when the step or the workflow has
    // continueOnFailure.
    if (endsEveryRun(error) || !(step.continueOnFailure || context.workflow.continueOnFailure)) {
      throw error;
    }
    markSkippedOutputs(step, context);
    context.passFailure?.(step.name, error);
    context.persistExecutionState?.();
    context.log.warn(`Continuing past failed control step "${step.name}" (continueOnFailure).`);
  }
}
