import type { WorkflowStep } from '#shared/workflow/definition';
import { cleanResultKey } from '#shared/workflow/result-key';

/** The words in which a type of step says under which keys it publishes, its primary key first. */

export type ResultKeyRule = (step: WorkflowStep) => string[];

/** The configured key, or else the default, followed by the same key with each suffix. */
export function keyed(
  configured: (step: WorkflowStep) => unknown,
  fallback: string,
  ...suffixes: readonly string[]
): ResultKeyRule {
  return (step) => {
    const key = cleanResultKey(configured(step)) || fallback;
    return ['', ...suffixes].map((suffix) => key + suffix);
  };
}

/** The key is configured among the step's outputs. */
export const byResultKey = (fallback: string): ResultKeyRule =>
  keyed((step) => step.outputs.resultKey, fallback);

/** The key is configured among the step's inputs. */
export const byOutputKey = (fallback: string, ...suffixes: readonly string[]): ResultKeyRule =>
  keyed((step) => step.inputs.outputKey, fallback, ...suffixes);

/** Adds keys that stay the same whatever is configured. */
export const and =
  (rule: ResultKeyRule, ...keys: readonly string[]): ResultKeyRule =>
  (step) => [...rule(step), ...keys];
