/*
 * Builds the groups of variables that do not depend on a step's place in the workflow: what the
 * trigger hands over, the run's context and the workflow's own variables. Fixed lists are joined
 * with entries made from the contract's inputs and the workflow's variables. The loop group stays
 * separate because nothing here knows the step; variablesForStep adds it for steps inside a loop.
 */
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { type VariableGroup, variableItem } from './variable-group';

/** What steps can read without any step before them. */

const TRIGGER = [
  variableItem('input.message', 'The request that started the run'),
  variableItem('input.params', 'All values from the trigger or the app form'),
  variableItem('input.files', 'The paths of the attached files'),
  variableItem('input.attachmentSummary', 'What is attached, in words'),
];

const CONTEXT = [
  variableItem('task.name', 'The name of the task that runs'),
  variableItem('task.prompt', 'What the task was asked to do'),
  variableItem('workflow.name', 'The name of this workflow'),
  variableItem('repositoryUrl', 'The repository that the run works on'),
  variableItem('today', "Today's date, such as 2027-01-31"),
  variableItem('now', 'The date and time, in UTC'),
];

/** For each round of a loop. */
export const LOOP_CONTEXT: VariableGroup = {
  label: 'Loop context',
  items: [
    variableItem('loop.item', 'The item of this round'),
    variableItem('loop.index', 'Its position, counted from 0'),
    variableItem('loop.total', 'How many items there are'),
    variableItem('loop.key', 'Its name, when the loop goes over an object'),
    variableItem('loop.value', 'Its value, when the loop goes over an object'),
  ],
};

/** What the trigger of a run hands over. */
export function triggerVariables({ contract }: WorkflowDefinition): VariableGroup {
  // An input with the key customer becomes input.params.customer. An empty description gets the
  // general hint.
  const parameters = contract.inputs.map(({ key, description }) =>
    variableItem(`input.params.${key}`, description || 'An input of this workflow'),
  );
  return { label: 'Trigger & Input', items: [...TRIGGER, ...parameters] };
}

export function baseVariableGroups(workflow: WorkflowDefinition): VariableGroup[] {
  // Only names are used: { region: 'EU' } gives variables.region, without its value.
  const variables = Object.keys(workflow.variables).map((name) =>
    variableItem(`variables.${name}`, 'A variable of this workflow'),
  );
  // The first two groups are always present, the third only when the workflow has variables.
  return [
    triggerVariables(workflow),
    { label: 'Context', items: CONTEXT },
    ...(variables.length > 0 ? [{ label: 'Workflow variables', items: variables }] : []),
  ];
}
