/*
 * Tests the editor as a user meets it: through the app's routes, its buttons and fields, and a
 * fake bridge that answers from a map of stored workflows. A test calls open() first, which sets
 * up the page that the other helpers read, then clicks and types, and at last checks the page, the
 * map or the number of calls on a channel. The map stands for the storage, so a test changes it
 * directly to play somebody who saves or deletes elsewhere.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import type { WorkflowDefinition } from '#shared/workflow/definition';

import { ToastService } from '../../../services/toast';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { WorkflowStore } from '../../../services/workflow-store';
import { routes } from '../../../shell/routes';
import { windowProviders } from '../../../shell/window-providers';
import { newWorkflow } from './new-workflow';
import WorkflowEditorComponent from './workflow-editor';

/**
 * Takes the place of the screens that are not under test, so that leaving the editor loads nothing
 * else.
 */
@Component({ template: '' })
class OtherScreenComponent {}

/**
 * A delay needs no AI agent. The bridge lists no providers, and an enabled workflow with AI steps
 * would be refused on saving, as the last test shows.
 */
const waiting: WorkflowDefinition = {
  ...newWorkflow(),
  id: 'W1',
  name: 'First',
  steps: newWorkflow().steps.map((step) => ({
    ...step,
    type: 'DELAY',
    name: 'Wait',
    inputs: { seconds: '1' },
  })),
};

describe('qx-workflow-editor', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // Made anew for each test, so that what one of them saves is not there for the next.
  let stored: Map<string, WorkflowDefinition>;
  let page: HTMLElement;
  let harness: RouterTestingHarness;

  beforeEach(() => {
    bridge = installFakeBridge();
    stored = new Map([
      ['W1', waiting],
      ['W2', { ...waiting, id: 'W2', name: 'Second' }],
    ]);
    // Stores under the workflow's own id and gives it back, as the answers to create and update
    // need both.
    const keep = (workflow: WorkflowDefinition) => {
      stored.set(workflow.id, workflow);
      return workflow;
    };
    bridge.answer('provider:list', () => []);
    bridge.answer('dataSources:list', () => []);
    bridge.answer('secrets:list', () => []);
    bridge.answer('marketplace:sourceLockInfo', () => null);
    bridge.answer('workflow:history', () => []);
    bridge.answer('workflow:list', () => [...stored.values()]);
    bridge.answer('workflow:usage', () => null);
    // Object() lets the fields of an untyped input be read. An unknown id gives null, which is how
    // the editor learns that a workflow was deleted.
    bridge.answer('workflow:get', (input) => stored.get(Object(input).id) ?? null);
    bridge.answer('workflow:create', (input) => keep(Object(input).workflow));
    // Counts versions up: whoever sends the stored 1.0.0 gets 1.0.1. Any other version is kept as
    // it was sent, so a test can see from the result which version the editor went on from.
    bridge.answer('workflow:update', (input) => {
      const { id, workflow } = Object(input);
      const { workflowVersion } = stored.get(id) ?? waiting;
      // Takes the last run of digits as a number, so 1.0.9 becomes 1.0.10.
      const next = workflowVersion.replace(/\d+$/, (patch) => `${Number(patch) + 1}`);
      const version =
        workflow.workflowVersion === workflowVersion ? next : workflow.workflowVersion;
      return keep({ ...workflow, id, workflowVersion: version });
    });
  });
  afterEach(() => bridge.remove());

  const delay = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  // Gives timers and answers 30 ms to start, then waits until Angular is stable, but 100 ms at
  // most. An open question keeps a navigation pending, and without the limit the test would hang
  // there.
  async function settle() {
    await delay(30);
    // Never, while somebody is asked whether to leave.
    await Promise.race([harness.fixture.whenStable(), delay(100)]);
  }

  // Starts the app at an address. A draft plays the workflow that another screen hands over, such
  // as an imported file.
  async function open(address: string, draft?: unknown) {
    // Keeps all else that the routes define and replaces only what they load. The pattern matches
    // workflows/new and the paths that start with workflows/:id, and these get the editor.
    const screens = routes.map((route) =>
      route.loadComponent
        ? {
            ...route,
            loadComponent: async () =>
              route.path?.match(/^workflows\/(new|:id)/)
                ? WorkflowEditorComponent
                : OtherScreenComponent,
          }
        : route,
    );
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter(screens)] });
    // Has to come before the navigation, since the editor looks for the draft while it opens.
    if (draft) TestBed.inject(WorkflowStore).draftHandoff.set(draft as WorkflowDefinition);
    harness = await RouterTestingHarness.create();
    // Puts the page into the document, where find() searches and where events can bubble up to
    // document listeners. It also clears what the test before left in the body.
    document.body.replaceChildren(harness.fixture.nativeElement);
    await harness.navigateByUrl(address);
    page = harness.fixture.nativeElement;
    await settle();
  }

  // Searches the whole document, because dialogs are outside the page. The last match wins, so a
  // dialog's "Restore" is taken before the button of the same name that opened it. A text needs
  // only to start with the name, which allows for a count behind it.
  const find = (name: string) => {
    const found = [...document.querySelectorAll<HTMLElement>('button, a, summary')].findLast(
      (each) =>
        each.ariaLabel === name || each.textContent.trim().replaceAll(/\s+/g, ' ').startsWith(name),
    );
    if (!found) throw new Error(`There is no "${name}".`);
    return found;
  };
  // Finds a field by the start of its label. The cast hides that there may be none; reading a
  // value from it then throws, which fails the test.
  const field = (name: string) => {
    const label = [...page.querySelectorAll('label')].find((each) =>
      each.textContent.trim().startsWith(name),
    );
    return label?.querySelector<HTMLInputElement>('input, textarea') as HTMLInputElement;
  };
  async function click(name: string) {
    // Dialogs load when they are first asked for.
    (await vi.waitFor(() => find(name))).click();
    await settle();
  }
  // Sends both events, as some fields take over their text on input and others only on change. The
  // field is looked up each time, since the page may have drawn it anew.
  async function type(name: string, text: string) {
    field(name).value = text;
    field(name).dispatchEvent(new Event('input', { bubbles: true }));
    field(name).dispatchEvent(new Event('change', { bubbles: true }));
    await settle();
  }
  // Reads the page and not the state, so it also proves that the user is told.
  const isDirty = () => page.textContent.includes('Unsaved changes');
  const notices = () =>
    TestBed.inject(ToastService)
      .toasts()
      .map(({ title }) => title);
  const calls = (channel: Parameters<typeof bridge.payloadsOf>[0]) =>
    bridge.payloadsOf(channel).length;

  it('opens a stored workflow once, and leaves it unchanged until it is edited', async () => {
    await open('/workflows/W1/edit');
    expect(page.textContent).toContain('Workflow steps');
    expect(calls('workflow:get')).toBe(1);
    expect(isDirty()).toBe(false);
  });

  it('undoes all edits of the page, and shows each', async () => {
    // What it repeats for is missing. That keeps nobody from looking.
    const steps = waiting.steps.map((step) => ({ ...step, type: 'LOOP_STEPS' as const }));
    stored.set('W1', { ...waiting, steps });
    await open('/workflows/W1/edit?tab=steps');
    // Sends the key with Ctrl to the first element that matches. If none does, nothing happens,
    // and the expectation that follows has to notice.
    const press = async (key: string, selector: string) => {
      const event = new KeyboardEvent('keydown', {
        key,
        ctrlKey: true,
        bubbles: true,
        cancelable: true,
      });
      page.querySelector(selector)?.dispatchEvent(event);
      await settle();
    };
    const cards = () => page.querySelectorAll('qx-step-card').length;
    await press('d', 'qx-step-card');
    expect(cards()).toBe(2);

    // Visits the other views between the two edits, which must neither add steps to the undo
    // history nor clear it.
    for (const place of ['JSON', 'Visual', 'Details']) await click(place);
    await type('Workflow name', 'Renamed');
    await click('Steps');
    // The last edit first, and where it can be seen.
    await press('z', '.viewport');
    // The name was edited in Details and undone from Steps. That its field is found at all shows
    // that undo went back to that tab.
    expect(field('Workflow name').value).toBe('First');
    // The second undo takes back the copied step. Now everything is as stored, so nothing counts
    // as unsaved.
    await press('z', 'h1');
    expect(cards()).toBe(1);
    expect(isDirty()).toBe(false);
  });

  it('stores a new workflow and goes on with it in place', async () => {
    // The draft has the id of a stored workflow, so saving it under that id would replace the
    // other one.
    await open('/workflows/new?tab=details', { ...waiting, name: 'From a file' });
    const editor = page.querySelector('qx-workflow-editor');
    expect(notices()).toEqual(['Imported. Review and Save to persist.']);
    expect(isDirty()).toBe(true);
    await click('Save details');

    // The file came from this machine: what it was exported from stays.
    expect(stored.get('W1')?.name).toBe('First');
    await vi.waitFor(() => {
      const copy = [...stored.values()].find(({ name }) => name === 'From a file');
      expect(TestBed.inject(Router).url).toBe(`/workflows/${copy?.id}/edit`);
    });
    // The same element means that the new address did not build a second editor, which would have
    // lost its state. For the same reason the workflow is not fetched again.
    expect(page.querySelector('qx-workflow-editor')).toBe(editor);
    expect(calls('workflow:get')).toBe(0);
    expect(isDirty()).toBe(false);
  });

  it('gives a file no secrets that a deleted workflow of its id left behind', async () => {
    // The id is free among the workflows, yet secrets are stored for it. The copy must therefore
    // get another id.
    bridge.answer('secrets:list', (input) => (Object(input).workflowId === 'gone' ? [{}] : []));
    await open('/workflows/new?tab=details', { ...waiting, id: 'gone', name: 'From a file' });
    await click('Save details');
    await vi.waitFor(() => expect([...stored.values()].at(-1)?.name).toBe('From a file'));
    expect(stored.has('gone')).toBe(false);
  });

  it('keeps what is edited while a save runs, and never goes back to an older version', async () => {
    await open('/workflows/W1/edit?tab=details');
    await type('Description', 'one');
    // Clicks without settling, so that the next text is typed while the save still runs.
    find('Save details').click();
    await type('Description', 'one and two');
    await vi.waitFor(() =>
      expect(stored.get('W1')).toMatchObject({ description: 'one', workflowVersion: '1.0.1' }),
    );
    expect(field('Description').value).toBe('one and two');
    expect(isDirty()).toBe(true);

    await click('Save details');
    await vi.waitFor(() => expect(isDirty()).toBe(false));
    // The second save leads to 1.0.2, so the editor took over version 1.0.1 from the first one
    // although it kept the newer text.
    expect(stored.get('W1')).toMatchObject({
      description: 'one and two',
      workflowVersion: '1.0.2',
    });
  });

  it('makes no other version of what is stored already', async () => {
    await open('/workflows/W1/edit?tab=details');
    await type('Description', 'one');
    await click('Save details');
    await vi.waitFor(() => expect(isDirty()).toBe(false));
    await click('Save details');
    // Both saves are confirmed to the user, but only the first reached the bridge.
    await vi.waitFor(() => expect(notices()).toEqual(['Workflow saved.', 'Workflow saved.']));
    expect(calls('workflow:update')).toBe(1);
  });

  it('goes on from a restored version, not from the last one', async () => {
    const { name, createdAt } = waiting;
    const version = { id: 'V1', version: '1.0.0', action: 'created', stepCount: 1 };
    bridge.answer('workflow:history', () => [{ ...version, workflowId: 'W1', name, createdAt }]);
    bridge.answer('workflow:versionSnapshot', () => waiting);
    // Puts the first definition back, version 1.0.0 included. Map.set returns the map, which
    // allows the get behind it.
    bridge.answer('workflow:restoreVersion', () => stored.set('W1', waiting).get('W1'));
    await open('/workflows/W1/edit?tab=details');
    for (const text of ['one', 'two']) {
      await type('Description', text);
      await click('Save details');
    }
    expect(stored.get('W1')?.workflowVersion).toBe('1.0.2');
    await click('Restore');
    await vi.waitFor(() => expect(document.querySelector('.qx-dialog')).toBeTruthy());
    // The first click opened the dialog. This one confirms in it, which is why the test waits for
    // the dialog in between.
    await click('Restore');
    await type('Description', 'three');
    await click('Save details');
    await vi.waitFor(() => expect(stored.get('W1')?.description).toBe('three'));
    // The stored 1.0.0 counts up to 1.0.1. Had the editor gone on from 1.0.2, that version would
    // differ from the stored one and be kept as sent.
    expect(stored.get('W1')?.workflowVersion).toBe('1.0.1');
  });

  it('asks before a save replaces what was stored elsewhere meanwhile', async () => {
    await open('/workflows/W1/edit?tab=details');
    await type('Description', 'mine');
    // Another version and another time of change are what a save from elsewhere leaves behind.
    const theirs = { workflowVersion: '1.0.1', description: 'theirs', updatedAt: 'later' };
    stored.set('W1', { ...waiting, ...theirs });
    await click('Save details');
    await click('Cancel');
    expect(stored.get('W1')?.description).toBe('theirs');
    expect(isDirty()).toBe(true);
    await click('Save details');
    await click('Save anyway');
    await vi.waitFor(() => expect(isDirty()).toBe(false));
    // Saving anyway goes on from their 1.0.1, so their version number is not used twice.
    expect(stored.get('W1')).toMatchObject({ description: 'mine', workflowVersion: '1.0.2' });
  });

  it('keeps edits of a workflow that was deleted elsewhere', async () => {
    await open('/workflows/W1/edit?tab=details');
    await type('Description', 'mine');
    stored.delete('W1');
    await click('Save details');
    await vi.waitFor(() => expect(isDirty()).toBe(false));
    expect(stored.get('W1')?.description).toBe('mine');
    // With no update sent, the workflow must have been created again, under its old id.
    expect(calls('workflow:update')).toBe(0);
  });

  it('asks before the edits of a stored workflow are lost to another one', async () => {
    await open('/workflows/W1/edit?tab=details');
    await type('Description', 'edited');
    // Not awaited, because the navigation ends only when the question has been answered.
    void harness.navigateByUrl('/workflows/W2/edit');
    await vi.waitFor(() => expect(document.body.textContent).toContain('Discard unsaved changes?'));
    await click('Cancel');
    expect(TestBed.inject(Router).url).toBe('/workflows/W1/edit?tab=details');
    expect(field('Description').value).toBe('edited');

    void harness.navigateByUrl('/workflows/W2/edit');
    await settle();
    await click('Discard and open');
    await vi.waitFor(() => expect(page.querySelector('h1')?.textContent).toBe('Second'));
    expect(isDirty()).toBe(false);
  });

  it('asks before edits are lost to another screen or a quit, also those of a new workflow', async () => {
    await open('/workflows/new?tab=details');
    // An untouched new workflow has nothing to lose, so this navigation ends without a question.
    await harness.navigateByUrl('/workflows');
    expect(TestBed.inject(Router).url).toBe('/workflows');

    await harness.navigateByUrl('/workflows/new?tab=details');
    await settle();
    await type('Workflow name', 'Invoices');
    // The name goes out through the bridge as soon as there are edits, so that a quit can ask too.
    // An empty text, as at the end, takes that back.
    expect(bridge.payloadsOf('quit:holdEdits').at(-1)).toEqual({ what: '“Invoices”' });
    void harness.navigateByUrl('/home');
    await settle();
    await click('Cancel');
    expect(field('Workflow name').value).toBe('Invoices');
    void harness.navigateByUrl('/home');
    await settle();
    await click('Discard and leave');
    await vi.waitFor(() => expect(TestBed.inject(Router).url).toBe('/home'));
    expect(bridge.payloadsOf('quit:holdEdits').at(-1)).toEqual({ what: '' });
  });

  it('shows a file with errors as text until it is mended', async () => {
    // A workflow without steps is not valid, so it opens in the JSON view.
    await open('/workflows/new', { ...waiting, steps: [] });
    expect(page.textContent).toContain('A workflow requires at least one step');
    await click('Visual');
    expect(notices()).toContain('Fix the JSON errors before switching to Visual mode.');
    expect(find('JSON').ariaPressed).toBe('true');
    await click('Details');
    expect(page.textContent).toContain('The JSON text has errors');
  });

  it('saves nothing while a text of the variables is wrong, until another workflow opens', async () => {
    await open('/workflows/W1/edit?tab=variables');
    await type('Variables (JSON object)', '[]');
    expect(page.textContent).toContain('Workflow variables must be a JSON object.');
    await click('Details');
    // The save is refused from another tab as well, where the wrong text cannot be seen.
    await click('Save details');
    await vi.waitFor(() =>
      expect(notices()).toContain('Fix the workflow contract or variables JSON before saving.'),
    );
    expect(calls('workflow:update')).toBe(0);

    await harness.navigateByUrl('/workflows/W2/edit');
    await settle();
    // The wrong text belonged to the first workflow. If it stayed, this save would be refused too.
    await type('Description', 'edited');
    await click('Save details');
    await vi.waitFor(() => expect(calls('workflow:update')).toBe(1));
  });

  it('refuses to enable AI steps without an agent', async () => {
    await open('/workflows/new?tab=details');
    expect(isDirty()).toBe(false);
    await click('Save details');
    await vi.waitFor(() =>
      expect(page.textContent).toContain('No usable default AI agent is configured.'),
    );
    expect(calls('workflow:create')).toBe(0);
    // Switches off what the new workflow starts with. The same steps can then be stored without an
    // agent.
    field('Enabled for execution').click();
    await settle();
    await click('Save details');
    await vi.waitFor(() => expect(calls('workflow:create')).toBe(1));
  });
});
