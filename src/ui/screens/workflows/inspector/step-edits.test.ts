/*
 * Checks what the inspector's fields do to a step: which inputs are cleared along with a change,
 * how an input reads as text, and how clashing result names are settled. The first two work on
 * plain sample steps, which setInput changes in place. The last goes through a real
 * WorkflowEditing, connected to a workflow signal that is read again at the end.
 */
import { TestBed } from '@angular/core/testing';

import type { WorkflowStep } from '#shared/workflow/definition';
import { sampleStep } from '#shared/workflow/samples';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

import { WorkflowEditing } from '../editing/workflow-editing';
import { editedWorkflow } from '../editing/workflow-editing.fixture';
import { inputText, setInput, settleResults } from './step-edits';

describe('setInput', () => {
  // Has every input that a change of connector or tool may clear, so that the expected objects
  // show what stays as well as what goes.
  const connector = {
    connectorId: 'a',
    toolName: 'search',
    arguments: '{"q":1}',
    confirmDestructive: 'true',
    pathParameters: '{}',
    queryParameters: '{}',
    headers: '{}',
    authentication: 'x',
  };

  // All rows write 'b'. Another connector also loses its tool, headers and authentication, and
  // gets '{}' although an example is passed. Another tool keeps those two and takes the example.
  // In the last row the tool is 'b' already, so nothing at all is cleared.
  it.each([
    [
      'another connector',
      { ...connector },
      'connectorId',
      { connectorId: 'b', toolName: '', arguments: '{}', confirmDestructive: 'false' },
    ],
    [
      'another tool',
      { ...connector },
      'toolName',
      {
        connectorId: 'a',
        toolName: 'b',
        arguments: '{"id":""}',
        confirmDestructive: 'false',
        headers: '{}',
        authentication: 'x',
      },
    ],
    ['the same tool', { ...connector, toolName: 'b' }, 'toolName', { ...connector, toolName: 'b' }],
  ])('clears what only fitted before: %s', (_, inputs, key, expected) => {
    const step = sampleStep('a', 'MCP_TOOL', inputs);
    setInput(step, key, 'b', { example: '{"id":""}' });
    expect(step.inputs).toEqual(expected);
  });

  it('gives a tool that writes one attempt', () => {
    const step = sampleStep('a', 'MCP_TOOL', {}, { retryCount: 3 });
    // The two tool names must differ, since setInput returns early when the value stays the same
    // and would never reach the retries.
    setInput(step, 'toolName', 'read', { writes: false });
    expect(step.retryCount).toBe(3);
    setInput(step, 'toolName', 'write', { writes: true });
    expect(step.retryCount).toBe(0);
  });

  it('forgets the table of another database', () => {
    const step = sampleStep('a', 'DATABASE_FETCH', { connectionId: 'a', table: 'orders' });
    setInput(step, 'connectionId', 'b');
    expect(step.inputs).toEqual({ connectionId: 'b', table: '' });
  });
});

it('shows what a model wrote as an object as the JSON that a person would write', () => {
  const step = sampleStep('a', 'MCP_TOOL', {
    object: { id: 1 },
    rows: [{ id: 1 }],
    names: ['a', 'b'],
    text: '{{ results.x }}',
  });
  // Parsed before comparing, so that the indentation of the JSON is not part of the test. A list
  // of plain texts is not JSON but reads "a,b".
  expect(JSON.parse(inputText(step, 'object'))).toEqual({ id: 1 });
  expect(JSON.parse(inputText(step, 'rows'))).toEqual([{ id: 1 }]);
  expect(inputText(step, 'names')).toBe('a,b');
  expect(inputText(step, 'text')).toBe('{{ results.x }}');
  expect(inputText(step, 'missing')).toBe('');
});

// In the first row b takes the name of a, which comes before it, and ends as "one2". In the second
// a takes the name of b; simply numbering the later one would rename b under its readers, so a
// becomes "two2".
it.each([
  ['an earlier step', 'b', 'one', ['one', 'one2']],
  ['a later step, which others read by that name', 'a', 'two', ['two2', 'two']],
])('gives a result another name when it has that of %s', (_, id, typed, expected) => {
  const transform = (stepId: string, outputKey: string): WorkflowStep =>
    sampleStep(stepId, 'AI_TRANSFORM', { prompt: 'x', outputKey });
  const workflow = editedWorkflow([transform('a', 'one'), transform('b', 'two')]);
  TestBed.configureTestingModule({ providers: [WorkflowEditing] });
  const editing = TestBed.inject(WorkflowEditing);
  editing.connect(workflow);

  // For a moment both steps have the same key, just as while typing; the clash is only settled by
  // the next call.
  editing.editStep(id, ({ inputs }) => (inputs['outputKey'] = typed));
  settleResults(editing, id);
  expect(workflow.value()?.steps.flatMap(stepResultKeys)).toEqual(expected);
});
