/*
 * Tests a collection of sixty books as a user meets it: keys go to whatever has the focus, clicks
 * go to real elements, and results are read from the store, the view and the focus. Each test
 * calls `draw`, which builds the section anew and hands back helpers that wait until Angular has
 * settled. Some state, such as the current page or a deletion made elsewhere, is set directly on
 * the view or the store.
 */
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';

import { windowProviders } from '../../shell/window-providers';
import { layOutLists } from '../list/list-view.fixture';
import { BookListView, Books, CollectionSectionComponent } from './collection-section';
import { CollectionComponent } from './collection-view';

// Ids count from zero and titles from one, so `b3` is "Book 4". With twenty books to a page, `b20`
// to `b39` stand on page 2.
describe('qx-collection', () => {
  let restore: () => void;
  beforeEach(() => (restore = layOutLists()));
  afterEach(() => restore());

  async function draw(mode: 'grid' | 'list', cameFrom?: string) {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixture = TestBed.createComponent(CollectionSectionComponent);
    // An element outside the document cannot take the focus, so the section has to be attached.
    // Replacing all children also drops what an earlier test drew, which the document-wide queries
    // would otherwise find.
    document.body.replaceChildren(fixture.nativeElement);
    const { injector } = fixture.debugElement;
    const view = injector.get(BookListView);
    view.setViewMode(mode);
    // Plays a return from a record. It has to be in place before the wait below, in which the list
    // is drawn. The first call gets this answer; later ones reach the real method.
    if (cameFrom) vi.spyOn(view, 'takeReturn').mockReturnValueOnce(cameFrom);
    await fixture.whenStable();
    return {
      view,
      store: injector.get(Books),
      collection: fixture.debugElement.query(By.directive(CollectionComponent))
        .componentInstance as CollectionComponent<unknown>,
      settle: () => fixture.whenStable(),
      focused: () => document.activeElement?.ariaLabel,
      // Looks up the focused element for each key, as the key before may have moved the focus. The
      // event bubbles, so that handlers on the elements around it hear it too.
      async press(key: string, init: KeyboardEventInit = {}) {
        const event = new KeyboardEvent('keydown', {
          key,
          bubbles: true,
          cancelable: true,
          ...init,
        });
        document.activeElement?.dispatchEvent(event);
        await fixture.whenStable();
      },
    };
  }

  it('is searched, walked, opened and emptied by keyboard, as cards', async () => {
    const { view, store, press, focused } = await draw('grid');
    await press('f', { ctrlKey: true });
    expect(focused()).toBe('Search by title');
    await press('ArrowDown');
    await press('ArrowRight');
    await press('Enter');
    expect(store.opened()).toBe('Book 2');
    // Nothing is ticked, so Delete takes the card at the focus, Book 2, and the focus goes on to
    // the one after it. Sixty less one leaves 59.
    await press('Delete');
    expect(focused()).toBe('Book 3');
    expect(view.records()).toHaveLength(59);
  });

  it('opens a card wherever it is clicked, except on its controls', async () => {
    const { store } = await draw('grid');
    document.querySelector<HTMLElement>('[aria-label="Actions for Book 4"]')?.click();
    expect(store.opened()).toBe('');
    // Index 3 is Book 4, the same card whose menu button opened nothing just before.
    document.querySelectorAll<HTMLElement>('.qx-card')[3]?.click();
    expect(store.opened()).toBe('Book 4');
  });

  it('keeps the focus at a card whose button goes, and brings nobody back', async () => {
    const { settle, store, focused } = await draw('grid');
    // Queries anew at each call, because a button that goes shifts the index of those after it.
    const read = (at: number) => document.querySelectorAll<HTMLElement>('.qx-card button')[at];
    read(1)?.focus();
    read(1)?.click();
    await settle();
    expect(focused()).toBe('Book 2');
    // This time the focus is given up before the store opens a book, so the redrawn cards must not
    // pull it back from the body.
    read(2)?.focus();
    read(2)?.blur();
    await settle();
    store.opened.set('Book 4');
    await settle();
    expect(document.activeElement).toBe(document.body);
  });

  it.each(['grid', 'list'] as const)('goes on where the user was (%s)', async (mode) => {
    const { press, store } = await draw(mode, 'b3');
    await press('Enter');
    expect(store.opened()).toBe('Book 4');
  });

  it('ticks a page by keyboard, and forgets what another window deletes', async () => {
    const { view, store, press, collection } = await draw('list');
    view.pages.goTo(2);
    collection.focus();
    await press('a', { ctrlKey: true });
    await press('ArrowDown');
    await press(' ');
    // Mod+A ticks the twenty books of page 2 and Space takes one tick back. That leaves 19: some,
    // but not all.
    expect(view.selected()).toHaveLength(19);
    expect([view.allSelected(), view.someSelected()]).toEqual([false, true]);
    // `b21` and `b22` are ticked and `b0` on page 1 is not, so 19 ticks become 17. `selected` is
    // derived from the records that exist, so nobody has to untick them. Of the 57 books left,
    // Delete then takes the 17 ticked ones, which leaves 40.
    store.remove(new Set(['b21', 'b22', 'b0']));
    expect(view.selected()).toHaveLength(17);
    await press('Delete');
    expect(view.records()).toHaveLength(40);
  });

  it('takes keys after a row was ticked with the mouse', async () => {
    const { view, press, settle, store } = await draw('list');
    document.querySelector<HTMLElement>('[aria-label="Select Book 3"]')?.click();
    await settle();
    for (const key of ['ArrowDown', 'Enter']) await press(key);
    expect(store.opened()).toBe('Book 4');
    // The focus is at Book 4, but ticks come first: Delete takes the ticked Book 3, which is `b2`,
    // and `b3` stays.
    await press('Delete');
    expect(view.records().slice(1, 3)).toMatchObject([{ id: 'b1' }, { id: 'b3' }]);
  });

  it('goes on at the next row when one is deleted', async () => {
    const { view, press, collection } = await draw('list');
    collection.focus();
    // The arrow leads from `b0` to `b1`. The first Delete removes that and moves on to `b2`, which
    // the second removes without another arrow.
    for (const key of ['ArrowDown', 'Delete', 'Delete']) await press(key);
    expect(view.records().slice(0, 2)).toMatchObject([{ id: 'b0' }, { id: 'b3' }]);
  });

  it('opens the menu of a row that nobody was at, and goes there', async () => {
    const { settle, press, store } = await draw('list');
    document.querySelector<HTMLElement>('[aria-label="Actions for Book 3"]')?.click();
    await settle();
    // The opened menu has taken the focus, so a click on the active element runs its Delete entry,
    // here for `b2`.
    expect(document.activeElement?.textContent).toContain('Delete');
    (document.activeElement as HTMLElement).click();
    await press('Escape');
    expect(store.books().slice(1, 3)).toMatchObject([{ id: 'b1' }, { id: 'b3' }]);
  });

  it('leads on when its last record is deleted', async () => {
    const { store, press, settle, collection } = await draw('list');
    // Removes `b0` to `b58`, so that `b59` is the single row left. Once it is deleted too, no row
    // can take the focus.
    store.remove(new Set(Array.from({ length: 59 }, (_, index) => `b${index}`)));
    await settle();
    collection.focus();
    for (const key of ['ArrowDown', 'Delete']) await press(key);
    expect(document.activeElement?.textContent).toContain('Put them back');
  });

  it.each(['grid', 'list'] as const)(
    'leads to a record that the filters hide (%s)',
    async (mode) => {
      const { view, collection, settle, press, store } = await draw(mode);
      view.setFilters({ search: 'nothing like it' });
      await settle();
      expect(document.body.textContent).toContain('No book matches these filters');
      // `b44` is the 45th book, and page 3 holds the 41st to the 60th. Enter then opens it without
      // an arrow key, which shows that the focus went there as well.
      collection.show('b44');
      await settle();
      expect([view.pages.current(), view.hasActiveFilters()]).toEqual([3, false]);
      await press('Enter');
      expect(store.opened()).toBe('Book 45');
    },
  );

  it('heeds the newest of two loads, and keeps what it has when that fails', async () => {
    const { view, store } = await draw('list');
    // A promise runs its executor at once, so `answer` already settles the first load before
    // `refresh` is called.
    let answer = () => {};
    vi.spyOn(store, 'load')
      .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
      .mockRejectedValueOnce(new Error('The disk is gone.'));
    const slow = view.refresh();
    // The second load starts while the first still waits, and fails. The late answer of the first
    // must then change nothing, or it would wipe the error. The state stays `content` because the
    // books from before are still there.
    await view.refresh();
    answer();
    await slow;
    expect([view.state(), view.loadError(), view.isBusy()]).toEqual([
      'content',
      'The disk is gone.',
      false,
    ]);
  });
});
