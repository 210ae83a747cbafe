/*
 * Finds a step by its id, however deep it is nested, and collects on the way the steps that come
 * before it. The recursive search fills one shared list, so the order of the walk decides what
 * that list holds.
 */
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';

export interface FoundStep {
  readonly step: WorkflowStep;
  /** The steps whose results it sees: those before it, in lanes too, and not in other loops. */
  readonly earlier: readonly WorkflowStep[];
}

export function findStep({ steps }: WorkflowDefinition, stepId: string): FoundStep {
  const earlier: WorkflowStep[] = [];
  const step = search(steps);
  if (!step) throw new Error(`Workflow step not found: ${stepId}`);
  return { step, earlier };

  function search(list: readonly WorkflowStep[]): WorkflowStep | undefined {
    for (const candidate of list) {
      if (candidate.id === stepId) return candidate;
      earlier.push(candidate);
      for (const lane of candidate.branches ?? []) {
        const found = search(lane.steps);
        if (found) return found;
      }
      const outside = earlier.length;
      const found = search(candidate.loopBody ?? []);
      if (found) return found;
      // Cuts off the steps of a loop body that did not hold the target. With A, loop L of X and Y,
      // then B, the search for B gives A and L, while that for Y gives A, L and X.
      earlier.length = outside;
    }
    return undefined;
  }
}
