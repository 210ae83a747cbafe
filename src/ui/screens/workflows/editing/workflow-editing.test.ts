/*
 * Checks WorkflowEditing through its public calls, on a workflow with one plain step and one loop
 * that holds another. Every test connects a newly made record, so undo history does not pass
 * between them. Edits go in by step id, and the results are read back through the places map. Only
 * Date is faked, which lets the undo test decide how much time passes between edits.
 */
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { sampleStep } from '#shared/workflow/samples';

import { WorkflowEditing } from './workflow-editing';
import { editedWorkflow } from './workflow-editing.fixture';

const log = (id: string) => sampleStep(id, 'LOG_OUTPUT', { message: 'Hello' });
const steps = [log('first'), sampleStep('each', 'LOOP_STEPS', {}, { loopBody: [log('inner')] })];

describe('WorkflowEditing', () => {
  const start = () => {
    const editing = TestBed.configureTestingModule({ providers: [WorkflowEditing] }).inject(
      WorkflowEditing,
    );
    editing.connect(editedWorkflow(steps));
    return { editing };
  };
  const message = (editing: WorkflowEditing, id: string) =>
    editing.places().get(id)?.step.inputs['message'];

  beforeEach(() => vi.useFakeTimers({ toFake: ['Date'] }));
  afterEach(() => vi.useRealTimers());

  it('changes a step at any depth and shares the others', () => {
    const { editing } = start();
    const before = editing.workflow();
    // The step sits in the loop's body, so the edit has to search below the top list.
    expect(editing.editStep('inner', (inner) => (inner.inputs['message'] = 'Bye'))).toBe(true);
    expect(message(editing, 'inner')).toBe('Bye');
    // Compares by identity: the untouched step must remain the same object, not an equal copy.
    expect(editing.workflow()?.steps[0]).toBe(before?.steps[0]);
    expect(
      editing
        .places()
        .get('inner')
        ?.containers.map(({ id }) => id),
    ).toEqual(['each']);
    expect(editing.editStep('gone', (gone) => (gone.name = 'x'))).toBe(false);
  });

  it('takes typing back at once, and everything else edit by edit', () => {
    const { editing } = start();
    const type = (text: string) =>
      editing.editStep('first', (first) => (first.inputs['message'] = text));
    // No time passes between these two edits, so they become one undo step. The 2000 ms before the
    // next text start another, and switching the step off is a third although the clock stands
    // still.
    type('Hello t');
    type('Hello th');
    vi.advanceTimersByTime(2000);
    type('Hello you');
    editing.editStep('first', (first) => (first.enabled = false));

    const seen = [];
    while (editing.undo()) seen.push(message(editing, 'first'));
    expect(seen).toEqual(['Hello you', 'Hello th', 'Hello']);
    while (editing.redo());
    expect(message(editing, 'first')).toBe('Hello you');
    expect(editing.canRedo()).toBe(false);
  });
});
