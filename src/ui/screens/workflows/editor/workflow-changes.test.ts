/*
 * Runs each row's changes against one base workflow and checks the lines that describe the
 * difference. A row replaces whole fields of the base, so one that gives steps gives the complete
 * list.
 */
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';

import { newWorkflow } from './new-workflow';
import { compareWorkflows, describeWorkflowChanges } from './workflow-changes';

const [blank] = newWorkflow().steps as [WorkflowStep];
const step = (id: string, more: Partial<WorkflowStep> = {}): WorkflowStep => ({
  ...blank,
  id,
  name: id.toUpperCase(),
  ...more,
});
/**
 * The ids never vary, so a step held here is placed in the list "if/yes" on both sides of a
 * comparison.
 */
const holding = (...steps: WorkflowStep[]) => {
  const lane = { id: 'yes', label: '', kind: 'when' as const, steps };
  return step('if', { type: 'CONDITION', branches: [lane] });
};
const base: WorkflowDefinition = {
  ...newWorkflow(),
  steps: [step('a'), step('b'), step('c'), holding(step('d'))],
};

// In the lane row, b leaves the top list. That makes a the step before c on both sides, so c is
// not told as moved.
it.each<[string, Partial<WorkflowDefinition>, string[]]>([
  ['nothing', {}, ['No functional changes from the current editor state.']],
  ['a setting', { description: 'New' }, ['Settings changed: Description']],
  [
    'a new first step, which moves none of the others',
    { steps: [step('n'), ...base.steps].map((each, index) => ({ ...each, order: index + 1 })) },
    ['Steps added: N'],
  ],
  [
    'a step that went into a lane, and got another name',
    { steps: [step('a'), step('c'), holding(step('d'), step('b', { name: 'Bee' }))] },
    ['Steps changed: Bee', 'Steps moved: Bee'],
  ],
  [
    'a lane that is gone with what was in it',
    { enabled: false, steps: base.steps.slice(0, 3) },
    ['Settings changed: Enabled', 'Steps removed: IF, D'],
  ],
])('tells of %s', (_what, changes, lines) => {
  expect(describeWorkflowChanges(compareWorkflows(base, { ...base, ...changes }))).toEqual(lines);
});
