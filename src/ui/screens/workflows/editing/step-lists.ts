import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { allSteps } from '#shared/workflow/step-tree';

import { findList } from './workflow-editing';

/** Which list of steps: the workflow's own, that of a lane, or the body of a loop. */
export type StepListAddress =
  | { readonly of: 'workflow' }
  | { readonly of: 'lane'; readonly branchId: string }
  | { readonly of: 'loop'; readonly stepId: string };

/** In a draft, what it answers can be written into. A loop without a body has no list yet. */
export function findStepList(
  workflow: WorkflowDefinition,
  address: StepListAddress,
): WorkflowStep[] | undefined {
  switch (address.of) {
    case 'workflow':
      return workflow.steps;
    case 'lane':
      return allSteps(workflow.steps)
        .flatMap((step) => step.branches ?? [])
        .find((lane) => lane.id === address.branchId)?.steps;
    case 'loop':
      return allSteps(workflow.steps).find((step) => step.id === address.stepId)?.loopBody;
  }
}

/** The list that holds a step, and its position there. */
export function whereIs(
  workflow: WorkflowDefinition,
  stepId: string,
): { readonly address: StepListAddress; readonly index: number } | undefined {
  const list = findList(workflow.steps, stepId);
  if (!list) return undefined;
  const index = list.findIndex((step) => step.id === stepId);
  if (list === workflow.steps) return { address: { of: 'workflow' }, index };
  for (const { id, loopBody, branches = [] } of allSteps(workflow.steps)) {
    if (loopBody === list) return { address: { of: 'loop', stepId: id }, index };
    const lane = branches.find(({ steps }) => steps === list);
    if (lane) return { address: { of: 'lane', branchId: lane.id }, index };
  }
  return undefined;
}

/** As cards show it: "03". */
export const numberOf = ({ order }: Pick<WorkflowStep, 'order'>): string =>
  String(order).padStart(2, '0');

/** Steps are numbered by their position in their own list. */
export function renumber(list: WorkflowStep[]): void {
  for (const [index, step] of list.entries()) {
    if (step.order !== index + 1) step.order = index + 1;
  }
}
