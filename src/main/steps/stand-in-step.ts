import { NonRetryableError } from '#shared/errors';
import type { StepType } from '#shared/step-types';
import { COMING_STEP_NOTE } from '#shared/steps/coming-steps';

import type { StepHandler } from '../step-kit/step-handler';

/** Holds the place of a handler that is still to be built. Only a run that needs it fails. */
export function standInStep(type: StepType, summary?: StepHandler['summary']): StepHandler {
  return {
    type,
    summary,
    async execute() {
      throw new NonRetryableError(COMING_STEP_NOTE);
    },
  };
}
