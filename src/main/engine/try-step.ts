import { STEPS } from '#shared/steps/steps';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import { providerService } from '../providers/provider-service';
import { RunClock } from '../human-work/run-clock';
import { getSettings } from '../settings/settings';
import { chooseBranch } from './executor/conditions';
import { assertStepAllowed } from './executor/step-policy';
import { stepProviders } from './executor/step-providers';
import { stepTimeoutSeconds } from './executor/step-timeout';
import { ABANDONED_SETTLE_GRACE_MS, settleWithin, withTimeout } from './executor/time-limits';
import { assertChosenFolder } from './run/chosen-folder';
import { RUN_SETTINGS } from './run/run-context';
import { getStepHandler } from './step-handlers';

/** Steps that run by themselves, once and without a record. The caller brings what they see. */

/**
 * Ends with the step's own time limit, and gives a handler that is late a moment to stop. `ending`
 * is behind the signal of the context.
 */
export async function tryStep(
  step: WorkflowStep,
  context: StepContext,
  ending: AbortController,
): Promise<void> {
  if (STEPS[step.type].hasLanes) {
    context.log.info(describeChoice(step, context));
    return;
  }
  const handler = await getStepHandler(step.type);
  const seconds = stepTimeoutSeconds(step, context, handler);
  const work = handler.execute(step, context);
  const late = `Step "${step.name}" timed out after ${seconds}s`;
  try {
    await withTimeout(work, new RunClock(), seconds * 1000, late, () => ending.abort());
  } finally {
    await settleWithin(work, ABANDONED_SETTLE_GRACE_MS);
  }
}

/** Which of its lanes a control step takes. The steps in there can be tried one by one. */
function describeChoice(step: WorkflowStep, context: StepContext): string {
  const { type, branches = [] } = step;
  if (type === 'ERROR_HANDLER') {
    const [first, otherwise] = ['when', 'else'].map(
      (kind) => branches.find((lane) => lane.kind === kind)?.label || kind,
    );
    return `A run begins with the branch "${first}", and goes on with "${otherwise}" when a step in it fails.`;
  }
  const lane = chooseBranch(step, context);
  return lane
    ? `A run takes the branch "${lane.label || lane.kind}", with ${lane.steps.length} step(s).`
    : 'A run takes none of the branches: no condition is met, and there is no branch for everything else.';
}

/**
 * The same with all that a run has. The governance policy may forbid the step, and its folder must be
 * one that the user chose: it can come from data that somebody else wrote.
 */
export async function tryLiveStep(
  step: WorkflowStep,
  context: StepContext,
  ending: AbortController,
): Promise<void> {
  const { workspaceRoot } = getSettings();
  const { workspaceDir } = context;
  if (workspaceDir !== workspaceRoot) assertChosenFolder(workspaceDir, workspaceRoot);
  const providers = stepProviders(step, providerService.resolveForPurpose('automation'));
  assertStepAllowed(step, context.task);
  await tryStep(step, { ...context, providers, settings: RUN_SETTINGS }, ending);
}
