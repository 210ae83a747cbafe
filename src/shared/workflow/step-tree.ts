import type { WorkflowStep } from '#shared/workflow/definition';

/** Every step at any depth: a step, then the steps of its lanes, then those of its loop body. */
export function allSteps(steps: readonly WorkflowStep[]): WorkflowStep[] {
  const found: WorkflowStep[] = [];
  const collect = (step: WorkflowStep) => {
    found.push(step);
    step.branches?.forEach((lane) => lane.steps.forEach(collect));
    step.loopBody?.forEach(collect);
  };
  steps.forEach(collect);
  return found;
}
