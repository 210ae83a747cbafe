/*
 * Drives the menu as a user would, through its buttons and search field, and checks what it draws
 * and emits. One test walks from a category through paging and search to an item and hands the
 * choice back as an owner does; the other takes away a choice that no category holds. Both start
 * with show(), which mounts a fresh menu and returns the helpers.
 */
import { TestBed } from '@angular/core/testing';

import { findControl } from '../../../../services/window.fixture';
import { ContextMenuComponent, type ContextMenuSelection } from './context-menu';

/**
 * With the pinned entry these make 61, which fills more than two pages of 25.
 */
const items = Array.from({ length: 60 }, (_, index) => ({
  id: `${index}`,
  label: `Document ${index}`,
}));
const categories = [
  {
    id: 'rag',
    label: 'Knowledge',
    icon: 'search' as const,
    items: [{ id: 'all', label: 'All of them', pinned: true }, ...items],
  },
  { id: 'app', label: 'App', icon: 'apps' as const, emptyText: 'No apps yet.', items: [] },
];

async function show() {
  const fixture = TestBed.createComponent(ContextMenuComponent);
  fixture.componentRef.setInput('categories', categories);
  // The helpers query the whole document, so the element has to stand in it.
  document.body.append(fixture.nativeElement);
  await fixture.whenStable();
  const chosen: ContextMenuSelection[] = [];
  fixture.componentInstance.selectionChange.subscribe((selection) => chosen.push(selection));
  const entries = () =>
    [...document.querySelectorAll('[role=menu] .qx-popover-item .text > span')].map(
      ({ textContent }) => textContent,
    );
  const press = async (name: string | RegExp) => {
    // Buttons of an open menu come first. With the menu closed there is no match, and findControl
    // looks for the trigger or the remove button instead.
    const button = [...document.querySelectorAll<HTMLElement>('[role=menu] button')].find((each) =>
      each.textContent.match(name),
    );
    (button ?? findControl(String(name))).click();
    await fixture.whenStable();
  };
  return { fixture, chosen, entries, press };
}

afterEach(() => TestBed.resetTestingModule());

it('leads through a category to an item, and leaves the choice to its owner', async () => {
  const { fixture, chosen, entries, press } = await show();
  await press('Add context');
  expect(entries()).toEqual(['Knowledge', 'App']);
  await press('Knowledge');
  expect(entries()).toHaveLength(25);
  await press(/Show more/);
  await press(/Show more/);
  // Two presses raise the limit from 25 to 50 and then 75, which covers all 61.
  expect(entries()).toHaveLength(61);

  const search = document.querySelector<HTMLInputElement>('[role=menu] input')!;
  // Outer spaces and capitals don't count: “ment 59” is only in “Document 59”, and the pinned
  // entry stays anyway.
  search.value = ' MENT 59 ';
  search.dispatchEvent(new Event('input'));
  await fixture.whenStable();
  expect(entries()).toEqual(['All of them', 'Document 59']);

  await press('Document 59');
  expect(chosen).toEqual([{ categoryId: 'rag', itemId: '59' }]);
  expect(document.querySelector('[role=menu]')).toBeNull();
  // The choice was emitted but not yet handed back, so the button must not show it.
  expect(fixture.nativeElement.textContent).not.toContain('Document 59');
  fixture.componentRef.setInput('selection', chosen[0]);
  await fixture.whenStable();
  expect(fixture.nativeElement.textContent).toContain('Document 59');

  await press('Document 59');
  await press('App');
  expect(document.querySelector('[role=menu]')?.textContent).toContain('No apps yet.');
});

it('can always be cleared, also when what was chosen is gone', async () => {
  const { fixture, press } = await show();
  const cleared = vi.fn();
  fixture.componentInstance.cleared.subscribe(cleared);
  fixture.componentRef.setInput('selection', { categoryId: 'gone', itemId: 'x' });
  fixture.componentRef.setInput('disabled', true);
  await fixture.whenStable();
  await press('Remove selection');
  expect(cleared).toHaveBeenCalledOnce();
});
