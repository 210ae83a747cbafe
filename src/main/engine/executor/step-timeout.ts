import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import { STEPS } from '#shared/steps/steps';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import type { StepHandler } from '../../step-kit/step-handler';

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
  );
}

function neededSeconds(step: WorkflowStep, context: StepContext, handler: StepHandler): number {
  try {
    return handler.neededSeconds?.(step, context) ?? 0;
  } catch {
    // An input that cannot be read fails the step itself, with the reason.
    return 0;
  }
}
