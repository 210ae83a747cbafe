import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';

import { newWorkflow } from './new-workflow';
import { OpenWorkflow } from './open-workflow';

it('has nothing to save once all edits are undone, but what came from elsewhere', () => {
  TestBed.configureTestingModule({ providers: [OpenWorkflow] });
  const open = TestBed.inject(OpenWorkflow);
  open.load(newWorkflow());
  const stored = open.model() ?? newWorkflow();
  const edited = { ...stored, name: 'Other' };
  open.replace(edited);
  expect(open.dirty()).toBe(true);
  open.replace(stored);
  expect(open.dirty()).toBe(false);

  // The undo of an edit that was saved meanwhile is an edit too.
  open.replace(edited);
  open.storedAt(open.moment());
  open.replace(stored);
  expect(open.dirty()).toBe(true);

  open.load(newWorkflow());
  open.markUnsaved();
  expect(open.dirty()).toBe(true);
});
