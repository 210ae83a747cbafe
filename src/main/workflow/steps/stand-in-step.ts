import type { StepType } from '#shared/step-types';
import type { StepHandler } from '#shared/workflow/step-context';
import { STEP_CONTRACTS } from '#shared/workflow-contracts/step-contracts';

/** Holds the place of a handler that is still to be built. Only a run that needs it fails. */
export function standInStep(type: StepType): StepHandler {
  return {
    type,
    async execute() {
      const { title } = STEP_CONTRACTS[type];
      throw new Error(`${title} steps are not part of this version of Orvane yet.`);
    },
  };
}
