/*
 * Checks the prompt library in two layers: the store against the real `localStorage`, then the
 * dialog with its form, driven through the DOM as a user would. Other windows are imitated by
 * writing to storage directly, and a full storage by a `setItem` that throws. Storage is emptied
 * before each test and the spies are undone after it, so each store starts from what its own test
 * put there.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';

import { shownToasts } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { ConfirmService } from '../../confirm/confirm';
import { PromptManagerDialogComponent } from './prompt-manager-dialog';
import { SavedPromptStore } from './saved-prompt-store';

const KEY = 'qx_saved_prompts_v1';
/**
 * A missing key becomes the text 'null', which parses to null instead of failing.
 */
const stored = () => JSON.parse(localStorage.getItem(KEY) ?? 'null');
const titles = (prompts: readonly { title: string }[]) => prompts.map(({ title }) => title);

/** Storage takes nothing more. */
function fillStorage(): void {
  // `localStorage` inherits `setItem` from the prototype, so the spy there catches the store's
  // writes. Reading still works.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
}

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

describe('SavedPromptStore', () => {
  // In order: nothing stored, an empty library, broken JSON, and valid JSON that is no array.
  it.each([null, '[]', '{', '{"a":1}'])(
    'begins with the built-in prompts instead of %s',
    (text) => {
      if (text) localStorage.setItem(KEY, text);
      const store = TestBed.inject(SavedPromptStore);
      expect(store.prompts().map(({ id }) => id)).toEqual(
        [1, 2, 3, 4, 5].map((n) => `preset-${n}`),
      );
      // The built-in prompts are also written at the start, not just shown.
      expect(stored()).toEqual(store.prompts());
      // 'General' leads although the last preset uses it; the others are sorted, and 'Coding'
      // appears once for its two prompts.
      expect(store.categories()).toEqual(['General', 'Coding', 'Workflows', 'Writing']);
    },
  );

  it('changes what other windows have stored meanwhile', () => {
    const store = TestBed.inject(SavedPromptStore);
    const other = { id: 'other', title: 'Other', content: 'text', category: ' Mine ', tags: ['a'] };
    // Storing directly sends no event to this window, so the store still holds its five presets.
    // The next save must start from storage, or they would come back.
    localStorage.setItem(KEY, JSON.stringify([other]));
    const added = store.savePrompt({ title: '  ', content: ' new ', category: ' ' });
    // Blank title and category fall back to the defaults, and the content loses its spaces.
    expect(added).toMatchObject({ title: 'Untitled Prompt', content: 'new', category: 'General' });
    store.savePrompt({ id: 'other', title: 'Changed', content: 'text', category: 'Mine' });
    // The new prompt stands in front and the changed one keeps its place. Its tag 'a' survives
    // because the call passes no tags.
    expect(stored()).toMatchObject([added, { ...other, title: 'Changed', category: 'Mine' }]);
    store.deletePrompt(added.id);
    expect(titles(store.prompts())).toEqual(['Changed']);
    // Deleted in the other window while it was being changed here.
    localStorage.setItem(KEY, '[]');
    // The id is no longer found, so the prompt is added again under that same id and the user's
    // text isn't lost.
    store.savePrompt({ id: 'other', title: 'Kept', content: 'text' });
    expect(titles(stored())).toEqual(['Kept']);
  });

  it('follows the other windows', () => {
    const store = TestBed.inject(SavedPromptStore);
    localStorage.setItem(KEY, '[{"id":"a"}]');
    // The browser sends this event only to other windows, so the test sends it itself. The store
    // reads storage again and fills in what the record lacks.
    window.dispatchEvent(new StorageEvent('storage', { key: KEY }));
    expect(store.prompts()).toMatchObject([{ id: 'a', title: 'Untitled Prompt', content: '' }]);
  });

  it('refuses a change that cannot be stored', () => {
    const store = TestBed.inject(SavedPromptStore);
    fillStorage();
    expect(() => store.savePrompt({ title: 'a', content: 'b' })).toThrow(
      'The prompt library is full',
    );
    // The store writes first and updates its signal afterwards, so a failed write leaves the five
    // presets showing.
    expect(store.prompts()).toHaveLength(5);
  });
});

describe('qx-prompt-manager-dialog', () => {
  async function draw(data: object | null = null) {
    const close = vi.fn();
    TestBed.configureTestingModule({
      providers: [
        ...windowProviders,
        { provide: DialogRef, useValue: { close } },
        { provide: DIALOG_DATA, useValue: data },
        { provide: ConfirmService, useValue: { confirm: async () => true } },
      ],
    });
    const fixture = TestBed.createComponent(PromptManagerDialogComponent);
    const element = fixture.nativeElement as HTMLElement;
    // Only an element within the document can take the focus, which the first test checks.
    document.body.append(element);
    await fixture.whenStable();
    const find = <Found extends HTMLElement>(selector: string) =>
      element.querySelector<Found>(selector)!;
    return {
      close,
      element,
      cards: () => [...element.querySelectorAll('.qx-card h3')].map((each) => each.textContent),
      toasts: shownToasts,
      async click(label: string) {
        const buttons = [...element.querySelectorAll('button')];
        // Takes the first button whose title or text contains the label, so of several cards the
        // topmost is meant. With no match nothing is clicked.
        buttons.find((each) => `${each.title} ${each.textContent}`.includes(label))?.click();
        await fixture.whenStable();
      },
      async type(selector: string, text: string) {
        find<HTMLInputElement>(selector).value = text;
        // Setting `value` by script fires no event, so the component would not hear of the text
        // without this.
        find(selector).dispatchEvent(new Event('input'));
        await fixture.whenStable();
      },
      submit: async () => {
        find('form').dispatchEvent(new Event('submit', { cancelable: true }));
        await fixture.whenStable();
      },
    };
  }

  it('finds, deletes and chooses prompts', async () => {
    const dialog = await draw();
    expect(document.activeElement).toBe(dialog.element.querySelector('input'));
    await dialog.type('input', ' coding ');
    expect(dialog.cards()).toHaveLength(2);
    // The confirm stub says yes each time, so two clicks remove both matches, 'preset-1' and
    // 'preset-2'.
    await dialog.click('Delete prompt');
    await dialog.click('Delete prompt');
    expect(dialog.element.textContent).toContain('No prompts match your filter criteria.');
    // The category goes from the filter too once its last prompt is deleted.
    expect(dialog.element.textContent).not.toContain('Coding');
    await dialog.click('Clear Filters');
    expect(dialog.cards()).toHaveLength(3);
    expect(dialog.close).not.toHaveBeenCalled();
    await dialog.click('Use Prompt');
    // With the first two presets gone, the topmost card is the third.
    expect(dialog.close).toHaveBeenCalledWith(expect.objectContaining({ id: 'preset-3' }));
  });

  it('saves a prompt in a new category, and keeps the form open while it cannot', async () => {
    // 'Mine' is not listed yet, so the form starts at its new-category entry. The content is
    // missing, and the first submit only warns.
    const dialog = await draw({ mode: 'create', initialTitle: ' ', initialCategory: 'Mine' });
    await dialog.submit();
    await dialog.type('input', 'Title');
    await dialog.type('textarea', 'Text');
    fillStorage();
    await dialog.submit();
    vi.restoreAllMocks();
    // Nothing is typed again before this submit, so its success shows that the failed one kept the
    // texts.
    await dialog.submit();
    expect(dialog.cards()[0]).toBe('Title');
    // One toast for each of the three submits, in their order.
    expect(dialog.toasts()).toEqual([
      'Incomplete Prompt: Please enter both a title and prompt content.',
      'Prompt Not Saved: The prompt library is full. Delete prompts that you no longer need.',
      'Prompt Saved: "Title" saved in Mine.',
    ]);
    await dialog.click('Edit prompt');
    // Now that a stored prompt uses 'Mine', the select shows it by name and no longer as a new
    // category.
    expect(dialog.element.querySelector('qx-select')?.textContent.trim()).toBe('Mine');
  });
});
