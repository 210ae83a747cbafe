import type { StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';
import type { JsonRecord } from '#shared/workflow/json-value';

/**
 * Gives a generated step the inputs that its type needs to run, so that a model may name only the
 * essentials. Of what it gave, nothing changes but what could not run.
 */
export function normaliseStepInputs(type: StepType, given: JsonRecord): JsonRecord {
  const { defaultInputs = {}, correctInputs } = STEPS[type];
  const defaults = typeof defaultInputs === 'function' ? defaultInputs(given) : defaultInputs;
  const missing = Object.entries(defaults).filter(([key]) => !isGiven(given[key]));
  return { ...given, ...Object.fromEntries(missing), ...correctInputs?.(given) };
}

/** Models write 0 for a number that they do not know, but false for a decision. */
const isGiven = (value: unknown): boolean => value != null && value !== '' && value !== 0;
