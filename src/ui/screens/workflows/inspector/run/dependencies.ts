import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { dependencyGraph } from '#shared/workflow/dependency-graph';
import { runsByDependencies } from '#shared/workflow/structure-rules';

import { toggled } from '../step-edits';

/** For which steps a step waits. Only the workflow's own steps can wait for each other. */

/** The steps that a step can wait for: no step before it in time waits for it. */
export function otherSteps(workflow: WorkflowDefinition, step: WorkflowStep): WorkflowStep[] {
  const position = workflow.steps.indexOf(step);
  if (position < 0) return [];
  if (!runsByDependencies(workflow)) return workflow.steps.slice(0, position);
  const { waitsFor } = dependencyGraph(workflow.steps);
  return workflow.steps.filter((other) => other !== step && !waitsFor(other, step));
}

export function upstreamOf({ steps }: WorkflowDefinition, step: WorkflowStep): WorkflowStep[] {
  return steps.filter(({ id }) => step.dependsOn?.includes(id));
}

export function downstreamOf({ steps }: WorkflowDefinition, step: WorkflowStep): WorkflowStep[] {
  return steps.filter(({ dependsOn }) => dependsOn?.includes(step.id));
}

export const dependencyModeNote = (workflow: WorkflowDefinition): string =>
  runsByDependencies(workflow)
    ? 'This step starts as soon as all of these have succeeded.'
    : 'Steps run in their order. This one is left out unless all of these have succeeded.';

export function toggleDependency(step: WorkflowStep, id: string): void {
  const dependsOn = toggled(step.dependsOn ?? [], id);
  if (dependsOn.length > 0) step.dependsOn = dependsOn;
  else delete step.dependsOn;
}
