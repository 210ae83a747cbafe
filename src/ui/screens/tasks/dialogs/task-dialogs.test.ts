/*
 * Tests the continue and edit dialogs through what a user sees and does, with a fake bridge in
 * place of the main process. Each test opens a dialog with the same finished task, types and
 * clicks by visible label, then checks the text, the close result and the payloads sent. Answers
 * can be replaced in the middle of a test, which lets one dialog fail first and succeed on the
 * next try.
 */
import { Dialog } from '@angular/cdk/dialog';
import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import type { Task } from '#shared/records/task';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { TaskContinueDialogComponent } from './task-continue-dialog';
import { TaskEditDialogComponent } from './task-edit-dialog';

/**
 * The cast allows a record with just the fields that matter here.
 */
const task = {
  id: 'T1',
  name: 'Report',
  workflowId: 'w1',
  prompt: 'Write it',
  providerId: null,
  model: null,
  status: 'COMPLETED',
} as Task;

let bridge: ReturnType<typeof installFakeBridge>;
// The answers must be in place before a dialog opens, as the edit dialog may load workflows in its
// constructor.
beforeEach(() => {
  bridge = installFakeBridge();
  bridge.answer('workflow:list', () => [{ id: 'w1', name: 'Write', enabled: true }]);
  bridge.answer('provider:list', () => []);
  bridge.answer('task:get', () => task);
  bridge.answer('task:list', () => [task]);
  bridge.answer('task:steps', () => []);
  bridge.answer('workflow:pendingApprovals', () => []);
});
afterEach(() => bridge.remove());

/**
 * Opens the dialog with the shared task and returns helpers for it. Closing is recorded by a spy,
 * so a test can check the result as well as that nothing has closed yet.
 */
async function open(component: Type<unknown>) {
  TestBed.configureTestingModule({ providers: windowProviders });
  const closed = vi.fn();
  TestBed.inject(Dialog).open(component, { data: task }).closed.subscribe(closed);
  // A real wait of 20 ms, which lets pending promises and rendering finish before the next step
  // looks at the page.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 20));
  await settle();
  return {
    closed,
    text: () => document.querySelector('.qx-dialog')?.textContent ?? '',
    async type(label: string, text: string) {
      const labels = [...document.querySelectorAll<HTMLLabelElement>('.qx-dialog label')];
      // A label's control is the field its "for" points to, so this also relies on the ids that
      // tie the two together.
      const element = labels.find(({ textContent }) => textContent === label)?.control;
      if (!(element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement)) {
        throw new Error(`There is no field "${label}".`);
      }
      element.value = text;
      // Setting a value by code fires no event, so the form would not hear of it without this one.
      element.dispatchEvent(new Event('input', { bubbles: true }));
      await settle();
    },
    async click(label: string) {
      // Searches all open dialogs, so a question on top of the edit dialog can be answered too. A
      // label that matches no button clicks nothing, and the test then fails at its next
      // expectation.
      const buttons = [...document.querySelectorAll<HTMLElement>('.qx-dialog button')];
      buttons.find((button) => button.textContent.trim() === label)?.click();
      await settle();
    },
  };
}

it('continues a task with the next instruction', async () => {
  const { closed, text, type, click } = await open(TaskContinueDialogComponent);
  await type('Name', '  ');
  await click('Continue in Workspace');
  // The s flag lets the dot match line breaks between the two messages.
  expect(text()).toMatch(/Enter a task name\..*Enter the next instruction\./s);
  await type('Name', ' Report 2 ');
  await type('Next instruction', ' Add a chart ');
  // The rejected first try must leave the dialog open and free again, or the second click would do
  // nothing.
  bridge.answer('task:continue', () => Promise.reject(new Error('It runs already.')));
  await click('Continue in Workspace');
  expect(text()).toContain('It runs already.');
  bridge.answer('task:continue', () => task);
  await click('Continue in Workspace');
  expect(closed).toHaveBeenCalledWith('continued');
  // The spaces typed around name and instruction must be gone from the payload.
  expect(bridge.payloadsOf('task:continue').at(-1)).toEqual({
    id: 'T1',
    name: 'Report 2',
    prompt: 'Add a chart',
    providerId: null,
    model: null,
    attachments: [],
  });
});

it.each([TaskContinueDialogComponent, TaskEditDialogComponent])(
  'closes on Escape as long as nothing would be lost: %o',
  async (component) => {
    const { closed, type } = await open(component);
    const pressEscape = () =>
      document
        .querySelector('cdk-dialog-container')
        ?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    // An edited name counts as something to lose, so Escape must not close the dialog.
    await type('Name', 'Another name');
    pressEscape();
    expect(closed).not.toHaveBeenCalled();
    // Takes down the first dialog with its services, so the second one opens untouched and Escape
    // finds the right container.
    TestBed.resetTestingModule();

    const untouched = await open(component);
    pressEscape();
    expect(untouched.closed).toHaveBeenCalled();
  },
);

it('saves a task, and runs it again when asked to', async () => {
  const { closed, text, type, click } = await open(TaskEditDialogComponent);
  // A prompt of spaces only is allowed when editing; it is sent as null in the patch below.
  await type('Requirement / Prompt', ' ');
  bridge.answer('task:update', () => task);
  bridge.answer('task:retry', () => Promise.reject(new Error('It runs already.')));
  await click('Save & Retry');
  expect(text()).toContain('It runs already.');
  bridge.answer('task:retry', () => task);
  bridge.answer('task:workAtRisk', () => ({ files: 2, commits: 1 }));
  // Earlier clicks may have sent retries already, so the count so far is the base: while the
  // question is open, it must not grow.
  const tries = bridge.payloadsOf('task:retry').length;
  void click('Save & Retry');
  // Looks at the whole body, because text() reads just the first dialog and the question is
  // another one.
  await vi.waitFor(() =>
    expect(document.body.textContent).toContain('deletes 2 changed files and 1 commit'),
  );
  expect(bridge.payloadsOf('task:retry')).toHaveLength(tries);
  await click('Delete and start over');
  expect(closed).toHaveBeenCalledWith('retried');
  const patch = { name: 'Report', workflowId: 'w1', prompt: null, providerId: null, model: null };
  expect(bridge.payloadsOf('task:update').at(-1)).toEqual({ id: 'T1', patch });
});
