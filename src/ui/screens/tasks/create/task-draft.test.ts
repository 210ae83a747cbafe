import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';

import { TaskDraft } from './task-draft';

it.each([
  ['', 'normal', ''],
  ['Half a wish', 'scheduled', 'news'],
])(
  'begins a visit anew after the last task, and keeps what was typed: "%s"',
  (name, type, workflowId) => {
    const draft = TestBed.inject(TaskDraft);
    draft.createType.set('scheduled');
    draft.form.update((form) => ({ ...form, name, workflowId: 'news' }));
    draft.startVisit();
    expect([draft.createType(), draft.form().workflowId]).toEqual([type, workflowId]);
  },
);
