import { isOnThisComputer } from '#shared/ai/provider-defaults';
import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import { STEPS } from '#shared/steps/steps';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import type { StepHandler } from '../../step-kit/step-handler';

/** What one call of a model on the user's own machine may take, and a little more. */
const LOCAL_MODEL_SECONDS = 630;

/** How long one attempt may take, in seconds. A step can ask for more than its type needs, not for less. */
export function stepTimeoutSeconds(
  step: WorkflowStep,
  context: StepContext,
  handler: StepHandler,
): number {
  return Math.max(
    step.timeoutSeconds || ENGINE_DEFAULTS.stepTimeoutSeconds,
    STEPS[step.type].minimumSeconds ?? 0,
    neededSeconds(step, context, handler),
    asksModelHere(step, context) ? LOCAL_MODEL_SECONDS : 0,
  );
}

const asksModelHere = ({ type }: WorkflowStep, { providers: [first] }: StepContext): boolean =>
  STEPS[type].agent === 'required' && first !== undefined && isOnThisComputer(first);

function neededSeconds(step: WorkflowStep, context: StepContext, handler: StepHandler): number {
  try {
    return handler.neededSeconds?.(step, context) ?? 0;
  } catch {
    // An input that cannot be read fails the step itself, with the reason.
    return 0;
  }
}
