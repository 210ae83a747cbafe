import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';

export interface DebugStepEntry {
  readonly step: WorkflowStep;
  /** How many lanes it is in. */
  readonly depth: number;
}

/** The steps of the workflow with those of its lanes, in document order. Loops run as a whole. */
export function flattenStepsWithDepth({ steps }: WorkflowDefinition): DebugStepEntry[] {
  return flatten(steps, 0);
}

const flatten = (steps: readonly WorkflowStep[], depth: number): DebugStepEntry[] =>
  steps.flatMap((step) => [
    { step, depth },
    ...(step.branches ?? []).flatMap((lane) => flatten(lane.steps, depth + 1)),
  ]);
