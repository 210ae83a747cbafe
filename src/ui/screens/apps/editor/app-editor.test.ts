/*
 * Drives the whole app editor through its page, from the route to the calls that reach the main
 * process. A fake bridge answers the channels from two lists, `apps` and `forms`, which the tests
 * change to play another window or a lost record. Each test sets special answers, opens an
 * address, then clicks, types and presses keys, and reads the result from the page, the lists or
 * the recorded payloads. The helpers wait after each action, because loading, saving and dialogs
 * all run asynchronously.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import type { AppDefinition, AppFormDefinition } from '#shared/records/app';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { routes } from '../../../shell/routes';
import { windowProviders } from '../../../shell/window-providers';
import AppEditorComponent from './app-editor';

/**
 * Takes the place of the screens that are not under test, so that the router can go to them
 * without loading them.
 */
@Component({ template: '' })
class OtherScreenComponent {}

const TIME = '2027-01-01T08:00:00.000Z';
/**
 * The notice shows the answer of the first field through `{{ customer }}`, which the test about
 * renaming a key relies on.
 */
const form = {
  id: 'F1',
  name: 'Offer Form',
  description: '',
  enabled: true,
  fields: [
    { id: 'a', key: 'customer', label: 'Customer', type: 'text', required: true, width: 'full' },
    {
      id: 'b',
      key: 'greeting',
      label: 'Greeting',
      type: 'notice',
      required: false,
      width: 'full',
      helpText: 'For {{ customer }}',
    },
  ],
  layout: null,
  createdAt: TIME,
  updatedAt: TIME,
} satisfies AppFormDefinition;
/**
 * Its `formFields` are empty, so the fields on the screen can only come from the form F1.
 */
const app = {
  id: 'A1',
  name: 'Offer',
  description: '',
  workflowId: 'W1',
  formId: 'F1',
  templateId: null,
  enabled: true,
  category: null,
  formFields: [],
  template: { format: 'markdown', content: '' },
  formLayout: null,
  previewMode: 'default',
  previewFormat: 'auto',
  createdAt: TIME,
  updatedAt: TIME,
} satisfies AppDefinition;

/**
 * A provider with a key and an active model. Only the test about AI puts it in the list; the
 * others run with no provider.
 */
const agent = {
  id: 'P1',
  providerName: 'OPENAI',
  apiProtocol: 'OPENAI_COMPATIBLE',
  hasApiKey: true,
  model: 'm',
  models: ['m'],
  active: true,
  purposes: [],
  modelClassifications: { m: ['general'] },
  agenticPolicy: { approvalMode: 'auto' },
};

describe('qx-app-editor', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let apps: AppDefinition[];
  let forms: AppFormDefinition[];
  let harness: RouterTestingHarness;
  let page: HTMLElement;
  let count: number;

  beforeEach(() => {
    // A draft left in the storage by one test would otherwise be offered for restoring in the
    // next.
    localStorage.clear();
    // A test DOM does no layout and may lack this method, in which case code that scrolls to an
    // element would throw.
    Element.prototype.scrollIntoView = () => undefined;
    bridge = installFakeBridge();
    apps = [app];
    forms = [form];
    count = 0;
    /** As the main process does: a record without an id is a new one. */
    const keep = <Stored extends { readonly id: string }>(
      list: Stored[],
      blank: Stored,
      input: object,
    ) => {
      const given = Object(input);
      // One counter serves ids and times. The first new record gets the id "new-1" and a time
      // ending in "+2", so no two stored versions share a time.
      const id = given.id ?? `new-${++count}`;
      const stored = { ...blank, ...given, id, updatedAt: `${TIME}+${++count}` };
      // Changes the list in place and puts the stored record first, replacing one of the same id.
      // That is why tests find what was saved last at index 0.
      list.splice(0, list.length, stored, ...list.filter((each) => each.id !== id));
      return stored;
    };
    bridge.answer('provider:list', () => []);
    bridge.answer('marketplace:sourceLockInfo', () => null);
    bridge.answer('workflow:list', () => [{ id: 'W1', name: 'Write it', enabled: true }]);
    bridge.answer('apps:categories:list', () => []);
    // A copy, since `keep` changes the list in place and would otherwise also change what the
    // screen was given before.
    bridge.answer('apps:list', () => [...apps]);
    bridge.answer('apps:forms:list', () => [...forms]);
    bridge.answer('apps:update', (input) => keep(apps, app, Object(input)));
    bridge.answer('apps:forms:update', (input) => keep(forms, form, Object(input)));
  });
  afterEach(() => bridge.remove());

  const delay = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  async function settle() {
    // The pause lets pending answers and timers begin, before the fixture is asked whether it is
    // stable.
    await delay(30);
    // Never, while somebody is asked whether to leave.
    await Promise.race([harness.fixture.whenStable(), delay(100)]);
  }

  async function open(address: string) {
    // Keeps the real route table with its paths and guards, and swaps only the components.
    // "apps/new" and "apps/:id/edit" lead to the editor, "apps" to the empty screen.
    const screens = routes.map((route) =>
      route.loadComponent
        ? {
            ...route,
            loadComponent: async () =>
              route.path?.match(/^apps\/(new|:id)/) ? AppEditorComponent : OtherScreenComponent,
          }
        : route,
    );
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter(screens)] });
    harness = await RouterTestingHarness.create();
    // Focus and document-wide keys need an element that is attached to the document. Replacing the
    // children also removes what an earlier test left there.
    document.body.replaceChildren(harness.fixture.nativeElement);
    await harness.navigateByUrl(address);
    await settle();
    // The whole body and not just the fixture, because dialogs are attached outside of it.
    page = document.body;
  }

  // Finds the first match by its exact aria-label or by how its text begins, so "App name" finds
  // "App name *". Case counts: "Add Field" opens the dialog and "Add field" confirms it.
  const named = (text: string, selector: string) =>
    [...page.querySelectorAll<HTMLElement>(selector)].find(
      (element) =>
        element.getAttribute('aria-label') === text || element.textContent.trim().startsWith(text),
    );
  async function click(text: string) {
    const button = named(text, 'button, [role=tab]');
    if (!button) throw new Error(`No button "${text}" in: ${page.textContent}`);
    button.click();
    await settle();
  }
  async function type(label: string, text: string) {
    // Dialogs load when they are first asked for.
    const input = await vi.waitFor(() => {
      const found = named(label, 'label')?.querySelector('input');
      if (!found) throw new Error(`No field "${label}" in: ${page.textContent}`);
      return found;
    });
    input.value = text;
    // Both events are sent, as some fields take over a text while it is typed and others only when
    // it is left.
    input.dispatchEvent(new Event('input', { bubbles: true }));
    input.dispatchEvent(new Event('change', { bubbles: true }));
    await settle();
  }
  async function press(key: string, more: KeyboardEventInit = {}) {
    // Keys go to the focused element and bubble up from there, so a test has to focus a row before
    // it presses a key meant for it.
    const target = document.activeElement ?? document.body;
    target.dispatchEvent(
      new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }),
    );
    await settle();
  }
  const rows = () =>
    [...page.querySelectorAll('qx-field-row .label')].map((label) => label.textContent);

  it('leads from a name to a stored app with its form, by keyboard too', async () => {
    const focused = () => document.activeElement?.closest('label, button')?.textContent.trim();
    await open('/apps/new');
    expect(focused()).toBe('App name *');
    // The spaces around the name are there on purpose: the stored app and its form must come out
    // as "Letter" and "Letter Form".
    await type('App name', ' Letter ');
    await click('Next: Form Builder');
    expect(focused()).toBe('Add Field');
    await click('Add Field');
    await type('Field Label', 'Full Name');
    await click('Add field');
    expect([rows(), focused()]).toEqual([['Full Name'], 'Add Field']);
    await click('Next: Review');
    expect(focused()).toBe('Create App');
    await click('Create App');

    expect(bridge.payloadsOf('apps:forms:update')).toMatchObject([
      { name: 'Letter Form', fields: [{ key: 'fullName', label: 'Full Name', type: 'text' }] },
    ]);
    // The app must carry the id that its form was given when it was stored, so the form has to be
    // saved first.
    const formId = forms[0]?.id;
    expect(bridge.payloadsOf('apps:update')).toMatchObject([
      { name: 'Letter', workflowId: 'W1', formId, templateId: null },
    ]);
    expect(TestBed.inject(Router).url).toBe(`/apps/${apps[0]?.id}/edit`);
    expect(page.textContent).not.toContain('Unsaved changes');
  });

  it('makes no second form when the app was refused', async () => {
    bridge.answer('apps:update', () => {
      throw new Error('Choose an enabled workflow.');
    });
    await open('/apps/A1/edit');
    // With both lists emptied after opening, whatever stands in `forms` at the end was stored by
    // these two clicks. Saves under two different ids would leave two forms.
    apps = [];
    forms = [];
    await type('App name', 'Again');
    await click('Update App');
    await click('Update App');
    expect(page.querySelector('[role=alert]')?.textContent).toContain(
      'Choose an enabled workflow.',
    );
    expect(forms).toHaveLength(1);
  });

  it('takes its own form for no newer change after the app was refused', async () => {
    bridge.answer('apps:update', () => {
      throw new Error('Choose an enabled workflow.');
    });
    await open('/apps/A1/edit');
    await type('App name', 'Again');
    await click('Update App');
    await click('Update App');
    // The first click stores the form with a new time before the app is refused. The second must
    // count that as its own change, and so reach the app again without a question.
    expect(page.textContent).not.toContain('was changed elsewhere');
    expect(bridge.payloadsOf('apps:update')).toHaveLength(2);
  });

  it('leaves no form behind when a new app was refused', async () => {
    bridge.answer('apps:forms:delete', (input) => {
      forms = forms.filter(({ id }) => id !== Object(input).id);
      return [...forms];
    });
    bridge.answer('apps:update', () => {
      throw new Error('Choose an enabled workflow.');
    });
    // A2 uses the same form as A1, so saving it makes a form of its own. Once the app is refused,
    // that form has to be deleted again and F1 must still be there.
    apps.push({ ...app, id: 'A2', name: 'Copy' });
    await open('/apps/A2/edit');
    await type('App name', 'Again');
    await click('Update App');
    expect(bridge.payloadsOf('apps:forms:update')).toHaveLength(1);
    expect(forms).toEqual([form]);
  });

  it('leaves the form alone that another app uses too', async () => {
    apps.push({ ...app, id: 'A2', name: 'Copy' });
    await open('/apps/A2/edit');
    await click('Form Builder');
    page.querySelector<HTMLElement>('qx-field-row .head')?.focus();
    await press('Delete');
    await click('Update App');
    // `toBe` compares the object itself. Even a save with equal content would have put a new
    // object in the list.
    expect(forms.find(({ id }) => id === 'F1')).toBe(form);
    expect(apps.find(({ id }) => id === 'A2')?.formId).not.toBe('F1');
    expect(apps.find(({ id }) => id === 'A1')?.formId).toBe('F1');
  });

  it('asks before it replaces what another window stored', async () => {
    await open('/apps/A1/edit');
    await type('App name', 'Mine');
    // Only the form gets another time, which shows that a change to either record is enough for
    // the question.
    forms = [{ ...form, updatedAt: 'later' }];
    await click('Update App');
    expect(page.textContent).toContain('was changed elsewhere');
    expect(bridge.payloadsOf('apps:update')).toEqual([]);
    await click('Save anyway');
    expect(apps[0]?.name).toBe('Mine');
  });

  it('shows what an undo brings back, wherever the user is', async () => {
    await open('/apps/A1/edit');
    await click('Form Builder');
    page.querySelector<HTMLElement>('qx-field-row .head')?.focus();
    await press('ArrowDown', { altKey: true });
    expect(rows()).toEqual(['Greeting', 'Customer']);
    await press('Delete');
    expect(rows()).toEqual(['Greeting']);
    await click('General');
    await press('z', { ctrlKey: true });
    await press('z', { ctrlKey: true });
    // The rows are visible again although the user was on General, so undo also leads to the place
    // of the change. Two steps bring back the stored order, and the app no longer counts as
    // changed.
    expect(rows()).toEqual(['Customer', 'Greeting']);
    expect(page.textContent).not.toContain('Unsaved changes');
  });

  it('renames a field in the texts that show its answer', async () => {
    await open('/apps/A1/edit');
    await click('Form Builder');
    await click('Expand Customer');
    await type('Parameter Key', 'client');
    // An empty label is stored as "Untitled field". The new key also has to reach the notice,
    // whose text becomes "For {{ client }}".
    await type('Field Label', '');
    await click('Update App');
    expect(forms[0]?.fields).toMatchObject([
      { key: 'client', label: 'Untitled field' },
      { helpText: 'For {{ client }}' },
    ]);
  });

  it('takes what a model made of the form as one edit, of what stands on the screen', async () => {
    bridge.answer('provider:list', () => [agent]);
    bridge.answer('mentions:catalog', () => []);
    // Answers with the fields it was sent plus one more. If "Client" shows up afterwards, the
    // unsaved label was part of the request.
    bridge.answer('apps:forms:refine', (input) => {
      const { fields } = Object(input).current;
      return { ...form, fields: [...fields, { ...fields[0], id: 'c', key: 'day', label: 'Day' }] };
    });
    await open('/apps/A1/edit');
    await click('Form Builder');
    await click('Expand Customer');
    await type('Field Label', 'Client');
    await click('Edit with AI');
    await vi.waitFor(() => expect(named('Add a review page', '.qx-dialog button')).toBeTruthy());
    await click('Add a review page');
    const start = [...page.querySelectorAll<HTMLElement>('.qx-dialog .qx-button-primary')];
    start[0]?.click();
    await vi.waitFor(() => expect(rows()).toEqual(['Client', 'Greeting', 'Day']));
    await settle();
    // One undo takes away "Day" alone and leaves the label that was typed before, so the model's
    // answer is a step of its own.
    await press('z', { ctrlKey: true });
    expect(rows()).toEqual(['Client', 'Greeting']);
  });

  it('offers what was not stored when the window ended, and says what else changed', async () => {
    // Its `updatedAt` is the app's time alone, while an opened app joins the times of app and
    // form. The two differ, and the page is expected to say so.
    const draft = { ...app, name: 'Half done', fields: form.fields, layout: null };
    const left = { from: 'earlier', at: TIME, draft };
    localStorage.setItem('orvane:app-builder:A1', JSON.stringify(left));
    await open('/apps/A1/edit');
    expect(page.textContent).toContain('The app was changed since');
    await click('Restore');
    expect(named('App name', 'label')?.querySelector('input')?.value).toBe('Half done');
    // Restoring is an edit like any other, so a single undo returns to the stored name.
    await press('z', { ctrlKey: true });
    expect(named('App name', 'label')?.querySelector('input')?.value).toBe('Offer');
  });
});
