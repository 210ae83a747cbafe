/*
 * Checks changeRules together with WorkflowEditing: renaming a rule must yield a complete list
 * without losing fields, and typing must count as one step to undo.
 */
import { expect, it } from 'vitest';

import { blankStep } from '../../editing/step-inputs';
import { WorkflowEditing } from '../../editing/workflow-editing';
import { editedWorkflow } from '../../editing/workflow-editing.fixture';
import { changeRules } from './mapping-list';

function editingOf(mappings: unknown) {
  const step = {
    ...blankStep('DATA_MAPPING'),
    id: 'map',
    inputs: { mappings, mappingVersion: '2.0.0' },
  };
  const editing = new WorkflowEditing();
  editing.connect(editedWorkflow([step]));
  // Renames the first rule, as typing into its key field does.
  const type = (text: string) =>
    editing.editStep(
      'map',
      changeRules((rules) => Object.assign(rules[0] ?? {}, { key: text })),
    );
  return { editing, type, inputs: () => editing.places().get('map')?.step.inputs };
}

/**
 * Fields that the rows of the editor do not show; they have to survive a rename.
 */
const rows = { kind: 'rows', source: 'results.items', columns: ['{{ sku }}'] };

// In the object, the name "total" becomes the key of a rule and then gives way to "sum". The
// default of 0 must not be dropped as if it were empty.
it.each<[string, unknown, object]>([
  ['an object', { total: '5' }, { value: '5', type: 'auto', required: false }],
  [
    'a list in which things are missing',
    [{ key: 'total', value: '5', defaultValue: 0, ...rows }],
    { value: '5', type: 'auto', required: false, defaultValue: 0, ...rows },
  ],
])('makes a complete list of %s', (_, mappings, kept) => {
  const { type, inputs } = editingOf(mappings);
  type('sum');
  expect(inputs()).toEqual({ mappings: [{ key: 'sum', ...kept }], mappingVersion: '2.0.0' });
});

it('undoes what was typed into a field in one go', () => {
  const { editing, type, inputs } = editingOf([
    { key: '', value: '5', type: 'auto', required: false },
  ]);
  for (const text of ['s', 'su', 'sum']) type(text);
  editing.undo();
  expect(inputs()).toMatchObject({ mappings: [{ key: '' }] });
  // Three edits made one entry: a single undo goes from "sum" back to the empty key, with nothing
  // left behind it.
  expect(editing.canUndo()).toBe(false);
});
