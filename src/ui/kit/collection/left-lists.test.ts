/*
 * Walks a real router between a list and other pages, to check when `LeftLists` gives a list its
 * former filters, page size and page. Each visit to `/books` makes a new view, so what survives
 * has come through that service.
 */
import { Component, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import { BookListView, Books } from './collection-section';

@Component({ template: '', providers: [Books, BookListView] })
class BooksComponent {
  readonly view = inject(BookListView);
}

@Component({ selector: 'qx-other', template: '' })
class OtherComponent {}

it('shows a list as it was left, but only to someone who comes back from one of its records', async () => {
  // `books` has no children, so `/books/b1` falls to the second route. That destroys the list,
  // which is when it reports how it was left.
  const routes = [
    { path: 'books', component: BooksComponent },
    { path: '**', component: OtherComponent },
  ];
  TestBed.configureTestingModule({ providers: [provideRouter(routes)] });
  const harness = await RouterTestingHarness.create();
  const open = async () => {
    const { view } = await harness.navigateByUrl('/books', BooksComponent);
    await view.refresh();
    return view;
  };
  const look = ({ filters, pages }: BookListView) => [
    filters().shelf,
    pages.size(),
    pages.current(),
  ];
  const view = await open();
  view.setFilters({ shelf: 'Poems' });
  view.pages.setSize(5);
  // Comes after `setFilters`, which goes back to page 1.
  view.pages.goTo(3);
  await harness.navigateByUrl('/books/b1');
  await harness.navigateByUrl('/books/b1/history');
  // The page before was `/books/b1/history`, which is still below `/books`, so the list is
  // restored.
  expect(look(await open())).toEqual(['Poems', 5, 3]);
  await harness.navigateByUrl('/books/b1');
  await harness.navigateByUrl('/home');
  // The list was left for a record again, but `/home` came in between, so it starts afresh.
  expect(look(await open())).toEqual(['ALL', 20, 1]);
});
