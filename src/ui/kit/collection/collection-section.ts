/*
 * Shows the collection component at work on made-up books that exist only in memory. A small store
 * holds the books and the title opened last; the list view reads its records from there, and the
 * actions write to it. Changes therefore travel through the store's signals back into the cards
 * and the table. All three services are provided by the section component, so each section has its
 * own books, and its view and actions share them.
 */
import { Component, Injectable, inject, signal } from '@angular/core';

import { Collection } from './collection';
import { CollectionComponent } from './collection-view';
import type { CollectionFilters } from './filters';
import type { RecordAction, RecordActions } from './record-actions';
import { CardDirective, ColumnDirective } from './templates';

interface Book {
  readonly id: string;
  readonly title: string;
  readonly shelf: string;
  readonly pages: number;
}

const SHELVES = ['History', 'Poems', 'Travel'];

/**
 * The keys name the filters, and the list view takes its filter names from them.
 */
const FILTERS: CollectionFilters<Book, 'search' | 'shelf'> = {
  search: { kind: 'search', label: 'Search by title', text: ({ title }) => title },
  shelf: {
    kind: 'choice',
    label: 'Shelf',
    all: 'All shelves',
    options: SHELVES.map((value) => ({ value, label: value })),
    matches: (book, shelf) => book.shelf === shelf,
  },
};

/** What a screen has in a store. */
@Injectable()
export class Books {
  readonly books = signal<readonly Book[]>([]);
  readonly opened = signal('');

  /**
   * Builds 60 books, which fill three pages of 20. The shelves take turns, so b0, b3 and b6 are
   * all on History. Page numbers lie between 80 and 479: index 10 gives 80 + 370 = 450, and index
   * 11 starts over with 80 + 7 = 87. The result is the same at each call and replaces the whole
   * list, which brings deleted books back.
   */
  async load(): Promise<void> {
    const books = Array.from({ length: 60 }, (_, index) => ({
      id: `b${index}`,
      title: `Book ${index + 1}`,
      shelf: SHELVES[index % SHELVES.length] ?? '',
      pages: 80 + ((index * 37) % 400),
    }));
    this.books.set(books);
  }

  /**
   * Makes a new array instead of changing the old one, as a signal only tells its readers about a
   * new value. Ids that are not in the list are ignored.
   */
  remove(ids: ReadonlySet<string>): void {
    this.books.update((books) => books.filter(({ id }) => !ids.has(id)));
  }
}

@Injectable()
export class BookListView extends Collection<Book, keyof typeof FILTERS> {
  /**
   * The store is injected before super, which is allowed because nothing touches "this" yet, and
   * is needed because the options refer to it.
   */
  constructor() {
    const store = inject(Books);
    // The view gets the signal itself and not its present value, so later removals reach the list.
    super({
      noun: 'book',
      records: store.books,
      identify: ({ id }) => id,
      nameOf: ({ title }) => title,
      filters: FILTERS,
      pageSize: 20,
      load: () => store.load(),
    });
  }
}

@Injectable()
class BookActions implements RecordActions<Book> {
  private readonly store = inject(Books);
  private readonly view = inject(BookListView);

  /**
   * Opening only notes the title. The card with that title then hides its Read button, and the
   * status line shows it.
   */
  open({ title }: Book): void {
    this.store.opened.set(title);
  }

  menuItems({ id }: Book): readonly RecordAction[] {
    // The store removes sets of ids, so a single book goes in as a set of one.
    const run = () => this.store.remove(new Set([id]));
    return [{ id: 'delete', label: 'Delete', icon: 'trash', danger: true, keys: 'Delete', run }];
  }

  removeSelected(): void {
    this.store.remove(this.view.selectedIds());
  }
}

/** A whole list with its filters, cards and table, for the page that shows the kit. */
@Component({
  selector: 'qx-collection-section',
  imports: [CardDirective, CollectionComponent, ColumnDirective],
  providers: [Books, BookListView, BookActions],
  template: `
    <qx-collection
      menuButtons
      label="Books"
      emptyTitle="Nothing to read"
      emptyMessage="Books that you add stand here."
      createLabel="Put them back"
      [list]="view"
      [actions]="actions"
      (create)="view.refresh()"
    >
      <ng-template [qxCard]="view" let-book>
        <div class="qx-card">
          {{ book.title }}
          @if (store.opened() !== book.title) {
            <button type="button" (click)="actions.open(book)">Read</button>
          }
        </div>
      </ng-template>
      <ng-template [qxColumn]="view" label="Title" let-book>{{ book.title }}</ng-template>
      <ng-template [qxColumn]="view" label="Shelf" width="8rem" room="small" let-book>{{
        book.shelf
      }}</ng-template>
      <ng-template [qxColumn]="view" label="Pages" width="5rem" atEnd let-book>{{
        book.pages
      }}</ng-template>
    </qx-collection>
    <p role="status">{{ store.opened() }}</p>
  `,
  styles: `
    qx-collection {
      height: 28rem;
    }
  `,
})
export class CollectionSectionComponent {
  protected readonly view = inject(BookListView);
  protected readonly actions = inject(BookActions);
  protected readonly store = inject(Books);

  /**
   * The store starts empty, so the first load is asked for here. Nobody waits for it.
   */
  constructor() {
    void this.view.refresh();
  }
}
