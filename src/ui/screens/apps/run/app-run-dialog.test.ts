/*
 * Tests the run dialog from the filled-in form to the shown result, with a fake bridge in place of
 * the main process. Each channel gets a fixed answer, and the progress of a run is played by
 * telling task-updated events. open() has to come first in each test: it sets up answers and
 * providers, opens the dialog and waits for its form. Answers can be replaced later, and hold for
 * the calls that follow.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import type { AppDefinition } from '#shared/records/app';

import { layOutLists } from '../../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { findControl } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
// Loaded on demand, which takes its time on a busy machine.
import './app-run-dialog';
import { openAppRunDialog } from './open-app-run-dialog';

/**
 * Only what the dialog reads, hence the cast. Without a layout, and with a preview mode other than
 * "none", the result stands beside the form.
 */
const app = {
  id: 'a',
  name: 'App a',
  description: '',
  workflowId: 'w',
  enabled: true,
  formFields: [
    { id: 'who', key: 'who', label: 'Who', type: 'text', required: false, width: 'full' },
  ],
  formLayout: null,
  previewMode: 'default',
  previewFormat: 'auto',
} as unknown as AppDefinition;

/**
 * The events below reuse this id, so they update this run instead of adding one. QUEUED is what
 * makes the progress say "Waiting for its turn".
 */
const run = { id: 't', status: 'QUEUED', input: { appId: 'a' }, createdAt: '1', source: 'app' };

async function open(more: Partial<AppDefinition> = {}) {
  const bridge = installFakeBridge();
  // Registered before anything else can fail, so the next test starts without this bridge and
  // these providers even then.
  onTestFinished(() => {
    TestBed.resetTestingModule();
    bridge.remove();
  });
  // Scrolling does nothing here, though the dialog asks for it after a start. A test that wants to
  // watch it must put its own function in place after open(), which would overwrite it.
  Element.prototype.scrollIntoView = () => undefined;
  // Drafts are kept here under the app's id, and both tests use the same app.
  localStorage.clear();
  bridge.answer('apps:runs', () => []);
  bridge.answer('apps:run', () => run);
  bridge.answer('task:steps', () => []);
  bridge.answer('workflow:pendingApprovals', () => []);
  bridge.answer('task:outputs', () => [{ path: 'r', content: 'Hello Ada', format: 'text' }]);
  TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
  void openAppRunDialog(TestBed.inject(Dialog), { ...app, ...more });
  // The component is imported on demand, so the dialog comes later. Throwing makes waitFor try
  // again until there is an input.
  const dialog = await vi.waitFor(() => {
    const found = document.querySelector('qx-app-run-dialog');
    if (!found?.querySelector('input')) throw new Error('There is no form.');
    return found;
  });
  return { bridge, dialog };
}

it('runs an app with what was filled in, and shows the result beside it', async () => {
  const { bridge, dialog } = await open();
  // A function, so that each check reads the draft as it is at that moment.
  const draft = () => localStorage.getItem('orvane:form-draft:a');
  const field = dialog.querySelector('input');
  if (field) field.value = 'Ada';
  field?.dispatchEvent(new Event('input'));
  // Tried again only if it throws, so a click that succeeds happens once; the next check but one
  // expects a single payload.
  await vi.waitFor(() => findControl('Run').click());
  await vi.waitFor(() => expect(dialog.textContent).toContain('Waiting for its turn'));
  expect(bridge.payloadsOf('apps:run')).toEqual([
    { id: 'a', values: { who: 'Ada' }, attachments: [] },
  ]);
  await vi.waitFor(() => expect(draft()).toContain('Ada'));

  // Same id, new status: the run goes from QUEUED to COMPLETED, and its output is fetched and
  // shown.
  const done = { ...run, status: 'COMPLETED', completedAt: '2' };
  bridge.tell('event:task-updated', Object(done));
  await vi.waitFor(() => expect(dialog.textContent).toContain('Hello Ada'));
  // A completed run leaves no draft behind: the stored text is the JSON null.
  expect(draft()).toBe('null');

  // Now the run has no documents but a file in its folder, which has to be listed instead. The
  // later completedAt makes this event differ from the last one.
  bridge.answer('task:outputs', () => []);
  bridge.answer('task:files', () => ({ workspaceDir: '/w', files: [{ file: 'letter.pdf' }] }));
  bridge.tell('event:task-updated', Object({ ...done, completedAt: '3' }));
  await vi.waitFor(() =>
    expect(dialog.querySelector('.made')?.textContent).toContain('letter.pdf'),
  );

  // Another id and a later createdAt make this the latest run, while "t" stays the last one with a
  // result. So the error and the older result have to be seen together.
  const later = { ...run, id: 'u', status: 'FAILED', createdAt: '3', errorMessage: 'No disk.' };
  bridge.answer('apps:run', () => later);
  findControl('Run').click();
  await vi.waitFor(() => expect(dialog.textContent).toContain('No disk.'));
  expect(dialog.textContent).toContain('From an earlier run');
});

it('brings a result that stands in the form into sight', async () => {
  onTestFinished(layOutLists());
  // In this mode the form holds the result itself, so there is no pane beside it.
  const formLayout = { mode: 'split' } as AppDefinition['formLayout'];
  const { bridge, dialog } = await open({ formLayout });
  const shown: Element[] = [];
  // A function rather than an arrow, since `this` is the element being scrolled.
  Element.prototype.scrollIntoView = function (this: Element) {
    shown.push(this);
  };
  await vi.waitFor(() => findControl('Run').click());
  // Makes sure that the run was taken before its end is told.
  await vi.waitFor(() => expect(bridge.payloadsOf('apps:run')).toHaveLength(1));
  bridge.tell('event:task-updated', Object({ ...run, status: 'COMPLETED', completedAt: '2' }));
  await vi.waitFor(() => expect(shown).toContain(dialog.querySelector('qx-form-result')));
});
