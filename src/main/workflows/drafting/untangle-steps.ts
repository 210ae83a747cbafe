import type { WorkflowStep } from '#shared/workflow/definition';
import { ACCUMULATOR_RESULT_KEYS, stepResultKeys } from '#shared/workflow/step-result-keys';
import { allSteps } from '#shared/workflow/step-tree';

/** Forgets dependencies on steps that are not there, and of steps on themselves. */
export function pruneUnknownDependencies(steps: readonly WorkflowStep[]): void {
  const all = allSteps(steps);
  const ids = new Set(all.map((step) => step.id));
  for (const step of all) {
    const known = step.dependsOn?.filter((id) => id !== step.id && ids.has(id)) ?? [];
    if (known.length > 0) step.dependsOn = known;
    else delete step.dependsOn;
  }
}

/**
 * Gives a step another primary result key when a step before it publishes under the same. A loop
 * has its results to itself.
 */
export function uniquifyResultKeys(
  steps: readonly WorkflowStep[],
  claimed: Set<string> = new Set(),
): void {
  for (const step of steps) {
    const [primary] = stepResultKeys(step);
    if (primary && !ACCUMULATOR_RESULT_KEYS.has(primary)) {
      let key = primary;
      for (let number = 2; claimed.has(key.toLowerCase()); number++) key = primary + number;
      if (key !== primary) setPrimaryResultKey(step, key);
    }
    for (const key of stepResultKeys(step)) {
      if (!ACCUMULATOR_RESULT_KEYS.has(key)) claimed.add(key.toLowerCase());
    }
    for (const lane of step.branches ?? []) uniquifyResultKeys(lane.steps, claimed);
    uniquifyResultKeys(step.loopBody ?? []);
  }
}

/** Where the types of steps have the name of their primary result. */
const RESULT_KEY_FIELDS = [
  ['outputs', 'resultKey'],
  ['inputs', 'outputKey'],
  ['inputs', 'responseKey'],
  ['inputs', 'errorKey'],
  ['inputs', 'key'],
] as const;

/** Steps that publish a whole list of results keep theirs: which one to rename is not ours to say. */
function setPrimaryResultKey(step: WorkflowStep, key: string): void {
  for (const [side, field] of RESULT_KEY_FIELDS) {
    const values = { ...step[side], [field]: key };
    if (stepResultKeys({ ...step, [side]: values })[0] !== key) continue;
    step[side] = values;
    return;
  }
}
