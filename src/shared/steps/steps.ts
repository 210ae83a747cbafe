import type { StepType } from '#shared/step-types';
import type { StepFacts } from '#shared/steps/step-facts';
import * as list from '#shared/steps/step-list';

/** What is known of each type of step. `STEP_TYPES` has their order. */
export const STEPS: Readonly<Record<StepType, StepFacts>> = list;
