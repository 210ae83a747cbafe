/*
 * Tells which step types can be set up but not yet run, and holds the note about them.
 */
import type { StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';

/**
 * A step that leaves comesLater out counts as available.
 */
export const isComing = (type: StepType): boolean => STEPS[type].comesLater === true;

export const COMING_STEP_NOTE =
  'Steps of this type are not part of this version of Orvane yet. You can set them up, but not run them.';
