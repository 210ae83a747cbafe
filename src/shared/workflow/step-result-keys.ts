import { STEPS } from '#shared/steps/steps';
import type { WorkflowStep } from '#shared/workflow/definition';

/** Keys that several steps of one workflow add to. */
export const ACCUMULATOR_RESULT_KEYS: ReadonlySet<string> = new Set(['totalEdits']);

/** Keys that nobody can rename: several steps of a workflow publish them, and the latest counts. */
export const SHARED_RESULT_KEYS: ReadonlySet<string> = new Set([
  ...ACCUMULATOR_RESULT_KEYS,
  'buildEnvironmental',
  'buildSandboxMode',
  'buildSandboxImage',
  'primaryRepository',
]);

/** Under which keys a step publishes its results, its primary key first: known without running it. */
export function stepResultKeys(step: WorkflowStep): string[] {
  return STEPS[step.type].resultKeys?.(step) ?? [];
}
