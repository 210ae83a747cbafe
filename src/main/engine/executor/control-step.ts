/*
 * Runs the steps that hold lanes of other steps and keeps the record of the control step itself. A
 * condition or switch runs one lane and marks the rest as skipped; an error handler runs its
 * protected lane and turns to the recovery lane on failure. Lanes go back through the step lists,
 * which call this code again for nested control steps. Records of earlier runs come before fresh
 * decisions, so that a resumed run stays on the lane that it had begun.
 */
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import type { Redact, StepContext } from '#shared/workflow/step-context';

import { now, whenWritable } from '../../database/client';
import { endStep, type StepRecords, updateStep } from '../records/step-records';
import { chooseBranch } from './conditions';
import { executeStepListParallel } from './parallel-steps';
import { endsEveryRun, SentEarlierError, withOwnAbort } from './run-state';
import { markLanesSkipped } from './skipped-steps';
import { executeStepList } from './step-list';

/**
 * Counted in characters, after redaction.
 */
const MAX_ERROR_LENGTH = 2000;

/** Runs the lane that a control step leads to. It has no attempts of its own; the lane's steps do. */
export async function executeControlStep(
  step: WorkflowStep,
  outer: StepContext,
  records: StepRecords,
): Promise<void> {
  // Either setting lets the run go on after a failure; the steps inside learn of it through
  // outlivesFailure.
  const mayContinue = step.continueOnFailure || outer.workflow.continueOnFailure;
  const context = { ...outer, outlivesFailure: mayContinue || outer.outlivesFailure };
  const record = records.of(step);
  const end = async (status: 'SUCCEEDED' | 'FAILED') => {
    await whenWritable();
    endStep(context, record, { status });
  };

  await whenWritable();
  updateStep(record, { status: 'RUNNING', startedAt: now() });
  context.hintStatus?.('EXECUTING');
  try {
    if (step.type === 'ERROR_HANDLER') await tryLane(step, context, records);
    else await chosenLane(step, context, records);
  } catch (error) {
    // Recorded here but thrown on, since the list around the step decides whether the run
    // continues.
    await end('FAILED');
    throw error;
  }
  // Outside of the try, so that trouble in recording the success is not recorded as a failure of
  // the lane.
  await end('SUCCEEDED');
}

async function chosenLane(
  step: WorkflowStep,
  context: StepContext,
  records: StepRecords,
): Promise<void> {
  const kind = step.type === 'SWITCH' ? 'Switch' : 'Condition';
  context.log.info(`▶ ${kind} "${step.name}" evaluating…`);
  // What a lane has done may have changed what its condition looks at.
  const begun = step.branches?.find((lane) => records.hasBegun(lane.steps));
  const chosen = begun ?? chooseBranch(step, context);
  // Without a chosen lane this holds all of them, and the step still succeeds.
  const others = (step.branches ?? []).filter((lane) => lane !== chosen);
  markLanesSkipped(others, records, context);
  if (!chosen) {
    context.log.info(`No matching lane for "${step.name}"; nothing to run.`);
    return;
  }
  context.log.info(`→ "${step.name}": taking the "${chosen.label || chosen.kind}" lane.`);
  const { executionMode } = context.workflow;
  const isParallel = executionMode === 'DAG' || executionMode === 'PARALLEL';
  const run = isParallel ? executeStepListParallel : executeStepList;
  // With its own abort, a failing step stops its siblings in the lane but not the steps beside the
  // control step.
  await run(chosen.steps, withOwnAbort(context), records);
}

/** Runs the protected lane and, when that fails, the lane for its failure. */
async function tryLane(
  step: WorkflowStep,
  context: StepContext,
  records: StepRecords,
): Promise<void> {
  const { bag, log } = context;
  log.info(`▶ Try / On Error "${step.name}" evaluating…`);
  // Here the kinds only tell the lanes apart: "when" is the protected one, "else" the recovery. No
  // condition is evaluated.
  const protectedLane = step.branches?.find(({ kind }) => kind === 'when');
  const recovery = step.branches?.find(({ kind }) => kind === 'else');
  if (!protectedLane || !recovery) throw new Error('Try / On Error requires both lanes.');
  const errorKey = cleanResultKey(step.inputs.errorKey) || 'workflowError';
  const rethrows = plainText(step.inputs.rethrow).trim().toLowerCase() === 'true';

  // Whoever was told of the failure by an earlier run must not find the work done after all.
  if (!rethrows && records.hasBegun(recovery.steps)) {
    log.info(`Going on with "${recovery.label}", which an earlier run has begun.`);
    markLanesSkipped([protectedLane], records, context);
    await executeStepList(recovery.steps, context, records);
    return;
  }
  try {
    // Whoever tries again after the whole step has failed wants its work done.
    const isHandled = !rethrows || records.of(step).brokeOff;
    const outlivesFailure = isHandled || context.outlivesFailure;
    await executeStepList(protectedLane.steps, { ...context, outlivesFailure }, records);
  } catch (error) {
    // Cancelled, blocked and rejected runs get no recovery. The second check is for a cancellation
    // that surfaces as an ordinary error.
    if (endsEveryRun(error) || context.isCancelled()) throw error;
    markLanesSkipped([protectedLane], records, context);
    const failure = describeFailure(error, context.redact);
    // On a later run the error may only say that a step was not tried again. The failure stored
    // earlier tells more, so it stays.
    if (!SentEarlierError.isIn(error) || !bag.results[errorKey]) {
      bag.results[errorKey] = {
        ...failure,
        handledAt: now(),
        controlStepId: step.id,
      };
    }
    // A later run may go on in the middle of the first step.
    context.persistExecutionState?.();
    log.warn(`Protected lane failed; running "${recovery.label}". ${failure.message}`);
    await executeStepList(recovery.steps, context, records);
    // Reached only when the recovery has succeeded; if it fails, its own error is thrown instead
    // of this one.
    if (rethrows) throw error;
    return;
  }
  // Clears a failure left by an earlier run, so later steps that look at the key find null.
  bag.results[errorKey] = null;
  markLanesSkipped([recovery], records, context);
  log.info(`Protected lane "${protectedLane.label}" completed; recovery was not needed.`);
}

function describeFailure(
  error: unknown,
  redact: Redact,
): { readonly name: string; readonly message: string } {
  const { name, message } = error instanceof Error ? error : new Error(plainText(error));
  // Redaction comes before the cut: a secret cut in half might no longer be recognised, and its
  // beginning would stay in the message.
  return {
    name: name || 'Error',
    message: redact(message || 'Unknown workflow error').slice(0, MAX_ERROR_LENGTH),
  };
}
