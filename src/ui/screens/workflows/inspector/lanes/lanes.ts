import type { WorkflowBranch, WorkflowStep } from '#shared/workflow/definition';

/** The lanes of a step that have a condition. The edits write into a draft. */

export const whenBranches = ({ branches = [] }: WorkflowStep): WorkflowBranch[] =>
  branches.filter(({ kind }) => kind === 'when');

/** The new case comes last, before the lane for everything else. */
export function addCase(step: WorkflowStep): void {
  const lanes = (step.branches ??= []);
  let number = whenBranches(step).length + 1;
  while (lanes.some(({ label }) => label === `Case ${number}`)) number++;
  const otherwise = lanes.findIndex(({ kind }) => kind === 'else');
  lanes.splice(otherwise < 0 ? lanes.length : otherwise, 0, {
    id: crypto.randomUUID(),
    label: `Case ${number}`,
    kind: 'when',
    condition: { match: 'all', rules: [] },
    steps: [],
  });
}

/** The steps of the case go with it. The last case stays. */
export function removeCase(step: WorkflowStep, branchId: string): void {
  if (whenBranches(step).length < 2) return;
  step.branches = step.branches?.filter(({ id }) => id !== branchId);
}
