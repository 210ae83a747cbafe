import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { dependencyGraph } from '#shared/workflow/dependency-graph';
import { publishedResults } from '#shared/workflow/published-results';
import { runsByDependencies } from '#shared/workflow/structure-rules';

import { baseVariableGroups, LOOP_CONTEXT } from './run-variables';
import { type VariableGroup, variableItem } from './variable-group';

/** Everything that a step can read when it starts, at any depth. */
export function variablesForStep(workflow: WorkflowDefinition, stepId: string): VariableGroup[] {
  const way = wayTo(workflow.steps, stepId);
  const published = publishedResults(workflow.steps);
  const results = stepsBefore(workflow, way).flatMap((step) => {
    const { own, common } = published(step);
    return [...own, ...common];
  });
  const caught = way.flatMap(({ step }, depth) =>
    handlesError(step, way[depth + 1]?.step) ? published(step).own : [],
  );
  const items = [...new Set([...results, ...caught])].map((key) =>
    variableItem(`results.${key}`, 'Available when this step starts'),
  );
  const isInLoop = way.slice(0, -1).some(({ step }) => step.type === 'LOOP_STEPS');
  return [
    ...baseVariableGroups(workflow),
    ...(items.length > 0 ? [{ label: 'From earlier steps', items }] : []),
    ...(isInLoop ? [LOOP_CONTEXT] : []),
  ];
}

/** Whether the inner step runs after an error, which it can read then. */
const handlesError = ({ type, branches = [] }: WorkflowStep, inner: WorkflowStep | undefined) =>
  type === 'ERROR_HANDLER' &&
  branches.some(({ kind, steps }) => kind === 'else' && steps.some((step) => step === inner));

/** A step on the way, with the steps before it in its own list. */
interface Stage {
  readonly step: WorkflowStep;
  readonly before: readonly WorkflowStep[];
}

/** From the workflow's own list down to the step. Empty when there is no such step. */
function wayTo(steps: readonly WorkflowStep[], id: string): readonly Stage[] {
  for (const [index, step] of steps.entries()) {
    const stage = { step, before: steps.slice(0, index) };
    if (step.id === id) return [stage];
    for (const inner of [...(step.branches ?? []).map((lane) => lane.steps), step.loopBody ?? []]) {
      const rest = wayTo(inner, id);
      if (rest.length > 0) return [stage, ...rest];
    }
  }
  return [];
}

/** Only the workflow's own steps wait for what they depend on. All others run in their order. */
function stepsBefore(workflow: WorkflowDefinition, way: readonly Stage[]): WorkflowStep[] {
  const [outermost, ...inner] = way;
  if (!outermost) return [];
  const { step, before } = outermost;
  const inside = inner.flatMap((stage) => stage.before);
  if (!runsByDependencies(workflow)) return [...before, ...inside];
  const { waitsFor } = dependencyGraph(workflow.steps);
  const awaited = workflow.steps.filter((other) => other !== step && waitsFor(step, other));
  return [...awaited, ...inside];
}
