/*
 * Checks when a new visit clears the draft and that an address can open the form. The first test
 * works on the draft alone, the second goes through the router with a faked bridge.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
// The route finds it loaded.
import '../tasks-workspace';
import { TaskDraft } from './task-draft';

it.each([
  ['', 'normal', ''],
  ['Half a wish', 'scheduled', 'news'],
])(
  'begins a visit anew after the last task, and keeps what was typed: "%s"',
  (name, type, workflowId) => {
    const draft = TestBed.inject(TaskDraft);
    draft.createType.set('scheduled');
    // A chosen workflow does not count as typed, so the name decides: empty resets type and
    // workflow, while 'Half a wish' makes startVisit return early.
    draft.form.update((form) => ({ ...form, name, workflowId: 'news' }));
    draft.startVisit();
    expect([draft.createType(), draft.form().workflowId]).toEqual([type, workflowId]);
  },
);

it('opens from an address that asks for a new task, once', async () => {
  const bridge = installFakeBridge();
  onTestFinished(() => bridge.remove());
  bridge.answer('task:list', () => []);
  bridge.answer('scheduler:list', () => []);
  bridge.answer('workflow:list', () => []);
  bridge.answer('task:recentFolders', () => []);
  TestBed.configureTestingModule({ providers: windowProviders });
  const { fixture } = await RouterTestingHarness.create('/tasks?new');
  await vi.waitFor(async () => {
    await fixture.whenStable();
    expect(fixture.nativeElement.textContent).toContain('Create Task');
  });
  // The parameter is gone from the address once the form is open, so this address asks for no
  // second one.
  expect(TestBed.inject(Router).url).toBe('/tasks?tab=tasks');
});
