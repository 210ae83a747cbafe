import type { StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';
import type { StepHandler } from '#shared/workflow/step-context';

/** Holds the place of a handler that is still to be built. Only a run that needs it fails. */
export function standInStep(type: StepType): StepHandler {
  return {
    type,
    async execute() {
      const { title } = STEPS[type].contract;
      throw new Error(`${title} steps are not part of this version of Orvane yet.`);
    },
  };
}
