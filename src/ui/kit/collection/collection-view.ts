import {
  Component,
  Injector,
  type TemplateRef,
  afterNextRender,
  afterRenderEffect,
  booleanAttribute,
  computed,
  contentChild,
  contentChildren,
  inject,
  input,
  output,
  untracked,
  viewChild,
} from '@angular/core';

import { useScreenKeys } from '../keyboard/screen-keys';
import { PageStateComponent } from '../page/page-state';
import { SkeletonComponent } from '../page/skeleton';
import { PaginationComponent } from '../pagination/pagination';
import { drawInParts } from '../list/draw-in-parts';
import type { Collection } from './collection';
import { CollectionCardsComponent } from './collection-cards';
import { CollectionFiltersComponent } from './collection-filters';
import { CollectionStateComponent } from './collection-state';
import { CollectionTableComponent } from './collection-table';
import type { RecordActions } from './record-actions';
import { CardDirective, ColumnDirective } from './templates';

/**
 * A list with its filters, pages and everything that it says while there is nothing to show. It
 * draws a table of its `ng-template[qxColumn]`, cards of its `ng-template[qxCard]`, or what the user
 * chooses of the two. Other content stands beside the filters.
 */
@Component({
  selector: 'qx-collection',
  imports: [
    CollectionCardsComponent,
    CollectionFiltersComponent,
    CollectionStateComponent,
    CollectionTableComponent,
    PageStateComponent,
    PaginationComponent,
    SkeletonComponent,
  ],
  templateUrl: './collection-view.html',
  styleUrl: './collection-view.css',
})
export class CollectionComponent<Item> {
  readonly list = input.required<Collection<Item>>();
  readonly actions = input.required<RecordActions<Item>>();
  /** All that is listed: "Workflows". */
  readonly label = input.required<string>();
  readonly emptyTitle = input.required<string>();
  readonly emptyMessage = input.required<string>();
  /** What makes the first record. Without it there is no button. */
  readonly createLabel = input('');
  readonly create = output();
  /** Each row of the table ends with a button for its menu. */
  readonly menuButtons = input(false, { transform: booleanAttribute });

  protected readonly card = contentChild<CardDirective<Item>>(CardDirective);
  protected readonly columns = contentChildren<ColumnDirective<Item>>(ColumnDirective);
  protected readonly selectionBar = contentChild<TemplateRef<unknown>>('selectionBar');
  private readonly filters = viewChild<CollectionFiltersComponent<Item>>('filters');
  private readonly cards = viewChild<CollectionCardsComponent<Item>>('cards');
  private readonly table = viewChild<CollectionTableComponent<Item>>('table');
  private readonly instead = viewChild<CollectionStateComponent<Item>>('instead');
  private readonly injector = inject(Injector);

  protected readonly hasModes = computed(
    () => this.card() !== undefined && this.columns().length > 0,
  );
  /** The card to draw each record with, unless it is a row. */
  protected readonly shownCard = computed(() =>
    this.hasModes() && this.list().viewMode() === 'list' ? undefined : this.card(),
  );
  /** The filters are drawn first, then the records: the window answers between them. */
  private readonly drawnParts = drawInParts(1, (count) => count === 2);
  protected readonly hasFilters = computed(() => this.drawnParts() === 2);
  protected readonly placeholders = [62, 38, 81, 47, 70, 33, 55, 76];

  constructor() {
    useScreenKeys({ 'mod+f': () => this.filters()?.focus() });
    this.keepFocus();
    afterRenderEffect(() => {
      const drawn = this.cards() ?? this.table();
      if (!drawn || this.list().state() !== 'content') return;
      const id = untracked(() => this.list().takeReturn());
      if (id) drawn.show(id);
    });
  }

  focus(): void {
    (this.cards() ?? this.table() ?? this.instead())?.focus();
  }

  /** Leads to a record that was just made, whatever the filters and the page are. */
  show(id: string): void {
    const list = this.list();
    const find = () => list.filtered().findIndex((record) => list.options.identify(record) === id);
    if (find() === -1) list.clearFilters();
    list.pages.goTo(Math.floor(Math.max(0, find()) / list.pages.size()) + 1);
    afterNextRender(() => (this.cards() ?? this.table())?.show(id), { injector: this.injector });
  }

  /** From the search into the list. The arrow keys of a choice or a day belong to that. */
  protected leaveFilters(event: Event): void {
    if (!(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    this.focus();
  }

  /** The button that did it goes, and the focus must not go with it. */
  protected clearFilters(): void {
    this.list().clearFilters();
    this.filters()?.focus();
  }

  private takeLostFocus(): void {
    if (document.activeElement === document.body) this.focus();
  }

  /** What had the focus goes with a deleted record, or with the button for those that are ticked. */
  private keepFocus(): void {
    let former = 0;
    afterRenderEffect(() => {
      const size = this.list().records().length + this.list().selected().length;
      // The cards first: they know which one comes next.
      if (size < former) queueMicrotask(() => this.takeLostFocus());
      former = size;
    });
  }
}
