/*
 * Checks how OpenWorkflow keeps its model, its JSON text, the undo steps and the dirty flag in
 * agreement. Each test starts from a stored workflow named Mine with one variable, and then goes
 * through imports, restores, typed text or a faulty file.
 */
import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, it } from 'vitest';

import { validateWorkflow } from '#shared/workflow/workflow-schema';

import { newWorkflow } from './new-workflow';
import { OpenWorkflow } from './open-workflow';

let open: OpenWorkflow;
beforeEach(() => {
  TestBed.configureTestingModule({ providers: [OpenWorkflow] });
  open = TestBed.inject(OpenWorkflow);
  open.load({ ...newWorkflow(), name: 'Mine', variables: { region: 'north' } });
});

// The second undo brings back the variable region while the details tab is open, so the editor has
// to move to the variables tab.
it('takes an import back, shows where, and has nothing to save then', () => {
  open.setTab('details');
  open.take({ ...newWorkflow(), name: 'From a file', variables: {} });
  expect([open.model()?.name, open.dirty()]).toEqual(['From a file', true]);
  open.undo();
  expect([open.model()?.name, open.dirty()]).toEqual(['Mine', false]);
  open.edit((workflow) => (workflow.variables = {}));
  open.undo();
  expect(open.tab()).toBe('variables');
});

// Taking the version back and noting it as stored must give the same model as opening it directly,
// with nothing left to save.
it('shows a restored version as it was opened once', () => {
  const version = newWorkflow();
  open.load(version);
  const opened = open.model();
  open.take({ ...version, steps: [] });
  open.take(version);
  open.noteStored(version);
  expect(open.model()).toEqual(opened);
  expect(open.dirty()).toBe(false);
});

// Typed text counts as unsaved before it is parsed. Switching to visual mode reads it, and a
// single undo must then return to Mine.
it('makes one edit of what is written as text', () => {
  open.setMode('json');
  open.editJson(open.json().replace('Mine', 'Typed'));
  expect(open.dirty()).toBe(true);
  open.setMode('visual');
  expect(open.model()?.name).toBe('Typed');
  open.undo();
  expect([open.model()?.name, open.dirty()]).toEqual(['Mine', false]);
});

// While the faulty text is shown, the forms get null, although the model is still there. Undoing
// the file restores the earlier text, which equals the model, so the editor returns to visual
// mode.
it('goes back from a file with errors to what was here', () => {
  const broken = { steps: [] };
  open.loadText(broken, validateWorkflow(broken));
  expect([open.mode(), open.formModel(), open.dirty()]).toEqual(['json', null, true]);
  open.undoFile();
  expect([open.mode(), open.formModel()?.name, open.dirty()]).toEqual(['visual', 'Mine', false]);
});
