import type { WorkflowStep } from '#shared/workflow/definition';
import { cleanResultKey } from '#shared/workflow/result-key';
import type { StepContext } from '#shared/workflow/step-context';
import { ACCUMULATOR_RESULT_KEYS, stepResultKeys } from '#shared/workflow/step-result-keys';

/** The key under which a step publishes its result, when its outputs name one. */
export function stepResultKey({ outputs }: WorkflowStep, fallback: string): string {
  const { resultKey } = outputs;
  return (typeof resultKey === 'string' && cleanResultKey(resultKey)) || fallback;
}

/** The same for the types that name their key among their inputs. */
export function stepOutputKey({ inputs }: WorkflowStep, fallback: string): string {
  return cleanResultKey(inputs.outputKey) || fallback;
}

/** Publishes nothing under the keys of a step that did not run, so that later steps find them. */
export function markSkippedOutputs(
  step: WorkflowStep,
  { bag: { results }, log }: Pick<StepContext, 'bag' | 'log'>,
): void {
  const keys = stepResultKeys(step);
  if (keys.length === 0) return;
  for (const key of keys) {
    if (!Object.hasOwn(results, key)) results[key] = ACCUMULATOR_RESULT_KEYS.has(key) ? 0 : null;
  }
  log.info(`Marked skipped output(s): ${keys.map((key) => `results.${key}`).join(', ')}.`);
}
