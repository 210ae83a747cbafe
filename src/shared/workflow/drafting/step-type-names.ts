import { STEP_TYPES, type StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';
import { isOneOf, textOf } from '#shared/workflow/drafting/loose-values';

const STEP_TYPE_ALIASES: ReadonlyMap<string, StepType> = new Map(
  STEP_TYPES.flatMap((type) =>
    (STEPS[type].spellings ?? []).map((spelling): [string, StepType] => [spelling, type]),
  ),
);

/** The type that a model meant. What nobody knows becomes a step that only maps data. */
export function normalizeStepType(value: unknown): StepType {
  const name = textOf(value).trim().toUpperCase();
  if (isOneOf(STEP_TYPES, name)) return name;
  return STEP_TYPE_ALIASES.get(name.replace(/[^A-Z0-9/]/g, '')) ?? 'DATA_MAPPING';
}
