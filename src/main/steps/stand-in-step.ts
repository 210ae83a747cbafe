import { NonRetryableError } from '#shared/errors';
import type { StepType } from '#shared/step-types';
import { COMING_STEP_NOTE } from '#shared/steps/coming-steps';
import type { StepHandler } from '#shared/workflow/step-context';

/** Holds the place of a handler that is still to be built. Only a run that needs it fails. */
export function standInStep(type: StepType): StepHandler {
  return {
    type,
    async execute() {
      throw new NonRetryableError(COMING_STEP_NOTE);
    },
  };
}
