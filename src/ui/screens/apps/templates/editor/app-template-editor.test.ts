/*
 * Runs the template editor in a real router against a small store held in memory, and checks
 * saving, undo, lost edits, AI answers and locks. The fake bridge lists templates from the stored
 * map, and its update call writes back to that map and notes the input, so a test can compare what
 * was sent with what the page shows. Each test opens an address, acts through visible names and
 * lets the page settle after every step. The AI tests add a provider and hold its answer back
 * until they release it.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import type { AppTemplateDefinition } from '#shared/records/app';

import { prepareEditors } from '../../../../kit/code-editor/code-editor.fixture';
import { ToastService } from '../../../../services/toast';
import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { routes } from '../../../../shell/routes';
import { windowProviders } from '../../../../shell/window-providers';
import AppTemplateEditorComponent from './app-template-editor';

/**
 * Takes the place of the other screens, so a route can be left or entered without loading them.
 */
@Component({ template: '' })
class OtherScreenComponent {}

/**
 * The sortOrder has no field in the editor. It is there to show that a save keeps what the user
 * cannot see.
 */
const offer: AppTemplateDefinition = {
  id: 'T1',
  name: 'Offer',
  description: '',
  enabled: true,
  template: { format: 'markdown', content: '# Offer' },
  presentation: { collection: 'Letters', tags: ['a'], sortOrder: 3 },
  createdAt: '2027-01-01',
  updatedAt: '2027-01-01',
};

describe('qx-app-template-editor', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // What the bridge holds, by id. A test can change it behind the editor's back to act as a second
  // writer.
  let stored: Map<string, AppTemplateDefinition>;
  let inputs: unknown[];
  let page: HTMLElement;
  let harness: RouterTestingHarness;

  beforeAll(prepareEditors);
  beforeEach(() => {
    bridge = installFakeBridge();
    inputs = [];
    stored = new Map([
      ['T1', offer],
      ['T2', { ...offer, id: 'T2', name: 'Letter' }],
    ]);
    bridge.answer('provider:list', () => []);
    bridge.answer('apps:forms:list', () => []);
    bridge.answer('apps:templates:list', () => [...stored.values()]);
    bridge.answer('marketplace:sourceLockInfo', () => null);
    bridge.answer('apps:templates:update', (input) => {
      inputs.push(input);
      // The input is spread after the id, so T9 is given only to a template that comes without
      // one; an input with id T1 stays T1. The number of saves serves as updatedAt, which thus
      // differs after each save.
      const record = { ...offer, id: 'T9', ...Object(input), updatedAt: `${inputs.length}` };
      stored.set(record.id, record);
      return record;
    });
  });
  afterEach(() => bridge.remove());

  const delay = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  async function settle() {
    await delay(30);
    // Never, while somebody is asked whether to leave.
    await Promise.race([harness.fixture.whenStable(), delay(100)]);
  }

  async function open(address: string) {
    // Keeps the paths of the real routes and swaps only what they load. Paths such as
    // apps/templates/new and apps/templates/:id/edit get the editor, other lazy ones the empty
    // screen.
    const screens = routes.map((route) =>
      route.loadComponent
        ? {
            ...route,
            loadComponent: async () =>
              route.path?.match(/^apps\/templates\/(new|:id)/)
                ? AppTemplateEditorComponent
                : OtherScreenComponent,
          }
        : route,
    );
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter(screens)] });
    harness = await RouterTestingHarness.create();
    // Replaces the whole body, so dialogs left by an earlier test cannot be found by click().
    document.body.replaceChildren(harness.fixture.nativeElement);
    await harness.navigateByUrl(address);
    page = harness.fixture.nativeElement;
    await settle();
  }

  async function click(name: string) {
    // Takes the last match in the document. An open dialog stands after the page, so its "Cancel"
    // wins over one of the same name in the page.
    const button = [...document.querySelectorAll<HTMLElement>('button, a')].findLast(
      (each) => each.ariaLabel === name || each.textContent.trim() === name,
    );
    if (!button) throw new Error(`There is no "${name}".`);
    button.click();
    await settle();
  }
  const field = (name: string) => {
    const labels = [...page.querySelectorAll('label')];
    const label = labels.find((each) => each.textContent.trim() === name);
    return label?.querySelector('input') as HTMLInputElement;
  };
  async function type(control: HTMLInputElement | HTMLTextAreaElement, text: string) {
    control.value = text;
    // Setting the value from code fires no event, so the input event is sent by hand for the
    // editor to notice.
    control.dispatchEvent(new Event('input', { bubbles: true }));
    await settle();
  }
  const isDirty = () => page.textContent.includes('Unsaved changes');
  const notices = () =>
    TestBed.inject(ToastService)
      .toasts()
      .map(({ title, body }) => [title, body].filter(Boolean).join(': '));

  it('stores a new template once, and goes on at its address', async () => {
    await open('/apps/templates/new?collection=Letters');
    await click('Save');
    expect(notices()).toEqual(['Template Not Saved: Give the template a name before saving.']);
    await type(field('Template Name'), ' Invoice ');
    // With the AI panel open there is no text editor, so the divider goes to the end of the
    // content. That is empty here, and the content becomes just the block itself.
    await click('AI Generate');
    await click('Divider Line');
    await click('Save');
    // The refused first save sent nothing, so this is the only input. It has no id, its name is
    // trimmed, and its collection comes from the address.
    expect(inputs).toEqual([
      {
        name: 'Invoice',
        description: '',
        enabled: true,
        template: { format: 'markdown', content: '\n---\n' },
        presentation: { collection: 'Letters', tags: [] },
      },
    ]);
    expect(TestBed.inject(Router).url).toBe('/apps/templates/T9/edit');
    expect([page.querySelector('h1')?.textContent, isDirty()]).toEqual(['Edit Template', false]);

    await type(field('Description'), 'For customers');
    await click('Save');
    // The second save carries the id that the first one received; without it, a second template
    // would be stored.
    expect(inputs[1]).toMatchObject({ id: 'T9', description: 'For customers' });
  });

  it('keeps what no field shows, and takes edits back', async () => {
    await open('/apps/templates/T1/edit');
    // Splitting at the commas gives "b", " ", "c " and an empty part; trimmed and without the
    // blanks, b and c remain.
    await type(field('Tags'), 'b, ,c ,');
    await type(field('Collection'), '  ');
    await click('Save');
    expect(inputs).toMatchObject([{ id: 'T1', presentation: { tags: ['b', 'c'], sortOrder: 3 } }]);
    // A blank collection is left out and not stored as spaces, so the template counts as having
    // none.
    expect(Object(inputs[0]).presentation).not.toHaveProperty('collection');
    await click('Undo');
    // Undo still works after a save. It brings back Letters, which now differs from the stored
    // template, and so the editor has unsaved changes again.
    expect([field('Collection').value, isDirty()]).toEqual(['Letters', true]);
  });

  it('asks before edits are lost, and before newer ones are replaced', async () => {
    await open('/apps/templates/T1/edit');
    await type(field('Template Name'), 'Mine');
    // Not awaited, as the navigation stays open until the question is answered. After Cancel the
    // old template and its edit must still be there.
    void TestBed.inject(Router).navigateByUrl('/apps/templates/T2/edit');
    await settle();
    await click('Cancel');
    expect(field('Template Name').value).toBe('Mine');

    // Someone else saves meanwhile: the stored updatedAt no longer matches the one the editor
    // loaded. The save has to ask first, and Cancel must send nothing.
    stored.set('T1', { ...offer, name: 'Theirs', updatedAt: 'later' });
    void click('Save');
    await vi.waitFor(() => expect(document.body.textContent).toContain('Replace newer changes?'));
    await click('Cancel');
    expect(inputs).toEqual([]);
  });

  describe('with AI', () => {
    let answer: (template: AppTemplateDefinition) => void;
    beforeEach(async () => {
      bridge.answer('provider:list', () => [
        {
          id: 'P1',
          providerName: 'OLLAMA',
          model: 'm',
          models: ['m'],
          modelClassifications: { m: ['coding'] },
        },
      ]);
      // Hands out the resolve function in place of an answer, so the test decides when the AI is
      // done and what may happen before that.
      bridge.answer(
        'apps:templates:refine',
        () => new Promise((resolve) => (answer = resolve as typeof answer)),
      );
    });
    const ask = async () => {
      await click('AI Generate');
      await type(page.querySelector('textarea') as HTMLTextAreaElement, 'Shorter');
      await click('Generate Document');
      await vi.waitFor(() => expect(answer).toBeDefined());
    };
    const written = { ...offer, name: 'By AI', template: { format: 'html', content: '<p>' } };

    it('takes what was written as one edit, which is not stored yet', async () => {
      await open('/apps/templates/T1/edit');
      await ask();
      // The answer lacks a presentation, so the collection must stay as it was. One Undo then
      // takes back name and content together and leaves the editor clean.
      answer({ ...written, presentation: undefined } as unknown as AppTemplateDefinition);
      await settle();
      expect([field('Template Name').value, isDirty()]).toEqual(['By AI', true]);
      expect(field('Collection').value).toBe('Letters');
      await click('Undo');
      expect([field('Template Name').value, isDirty()]).toEqual(['Offer', false]);
    });

    it('drops an answer that comes when another template is open', async () => {
      await open('/apps/templates/T1/edit');
      await ask();
      // Leaves T1 while its question is still open. There are no edits yet, so nothing asks. The
      // late answer belongs to T1 and must not change T2, which is now shown.
      await TestBed.inject(Router).navigateByUrl('/apps/templates/T2/edit');
      await settle();
      answer(written as AppTemplateDefinition);
      await settle();
      expect([field('Template Name').value, isDirty()]).toEqual(['Letter', false]);
    });
  });

  it('changes nothing of a template that its publisher has locked', async () => {
    bridge.answer('marketplace:sourceLockInfo', () => ({ locked: true, itemId: 'M1' }));
    await open('/apps/templates/T1/edit');
    expect(page.textContent).toContain('editing disabled by the publisher');
    // Save can still be pressed on a locked template, but it ends in a notice and no update
    // reaches the bridge.
    await click('Save');
    expect(notices()[0]).toContain('Duplicate it to make changes.');
    expect(field('Template Name').readOnly).toBe(true);
    expect(inputs).toEqual([]);
  });

  it('says that a template is not there', async () => {
    await open('/apps/templates/T7/edit');
    expect(page.textContent).toContain('This template cannot be opened');
  });
});
