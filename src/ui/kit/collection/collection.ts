import { DestroyRef, type Signal, computed, inject, signal } from '@angular/core';

import { failureText } from '../../services/failure-text';
import { LatestRequest } from '../../services/latest-request';
import { readStored, writeStored } from '../../services/stored-value';
import { ListPages } from '../list/list-pages';
import { Selection } from '../list/selection';
import { resolveViewState } from '../page/view-state';
import {
  type CollectionFilters,
  type FilterValues,
  countFilters,
  filterRecords,
  openFilters,
} from './filters';
import { LeftLists } from './left-lists';

interface CollectionOptions<Item, Name extends string> {
  /** One of the records, in the user's words: "workflow". */
  readonly noun: string;
  /** All records, in the order in which they show. */
  readonly records: Signal<readonly Item[]>;
  /** A sentence about what the records leave out, or an empty text. */
  readonly leftOut?: Signal<string>;
  /** Tells a record from all others. */
  readonly identify: (record: Item) => string;
  readonly nameOf: (record: Item) => string;
  /**
   * Reads the records anew. It fails with a sentence for the user, and may give one about what else
   * could not be read.
   */
  readonly load: () => Promise<string | void>;
  readonly filters: CollectionFilters<Item, Name>;
  /** How many records make a page. Without it there are no pages. */
  readonly pageSize?: number;
  /** Whether a record can be ticked. Each can, when absent. */
  readonly canSelect?: (record: Item) => boolean;
  /** Records have no box to tick. */
  readonly withoutTicks?: true;
  /** "Select all" ticks every page. Then a filter takes back all ticks, as it hides what they are on. */
  readonly selectsAllPages?: boolean;
  /** Keeps whether the user wants cards or a table. */
  readonly viewModeKey?: string;
}

/**
 * What a page shows of the records that it lists, and what is ticked there. It lives as long as the
 * page, which provides a class of its own: `class WorkflowListView extends Collection<…>`.
 */
export class Collection<Item, Name extends string = string> {
  private readonly request = new LatestRequest();
  private readonly failed = signal(false);
  private readonly selection = new Selection();

  /** Several records, in the user's words: "workflows". */
  readonly nouns: string;

  /** A load runs and there is nothing to show meanwhile, or there is. */
  readonly initialLoading = signal(true);
  readonly refreshing = signal(false);
  readonly isBusy = computed(() => this.initialLoading() || this.refreshing());
  /** What the last load could not read, or an empty text. */
  readonly loadError = signal('');

  readonly records: Signal<readonly Item[]>;
  readonly filters;
  readonly hasActiveFilters = computed(() => countFilters(this.filters()) > 0);
  readonly filtered = computed(() =>
    filterRecords(this.records(), this.options.filters, this.filters()),
  );
  readonly pages;
  readonly state = computed(() =>
    resolveViewState({
      loading: this.initialLoading(),
      loadFailed: this.failed(),
      total: this.records().length,
      filtered: this.filtered().length,
    }),
  );

  /** Records that are gone are ticked no more. */
  readonly selected = computed(() => {
    const ids = this.selection.ids();
    return ids.size === 0
      ? []
      : this.records().filter((record) => ids.has(this.options.identify(record)));
  });
  readonly selectedIds: Signal<ReadonlySet<string>> = computed(
    () => new Set(this.selected().map(this.options.identify)),
  );
  /** What "Select all" means. */
  readonly selectable = computed(() => {
    const { selectsAllPages, identify } = this.options;
    const records = selectsAllPages ? this.filtered() : this.pages.shown();
    return records.filter((record) => this.canSelect(record)).map(identify);
  });
  readonly allSelected = computed(
    () =>
      this.selectable().length > 0 && this.selectable().every((id) => this.selectedIds().has(id)),
  );
  readonly someSelected = computed(
    () => !this.allSelected() && this.selectable().some((id) => this.selectedIds().has(id)),
  );

  readonly viewMode;

  /** The record where the user is. */
  readonly place = signal<string | undefined>(undefined);
  private cameFrom: string | undefined;

  constructor(readonly options: CollectionOptions<Item, Name>) {
    this.nouns = `${options.noun}s`;
    this.records = options.records;
    const [before, leave] = inject(LeftLists).enter();
    this.filters = signal({ ...openFilters(options.filters), ...before?.filters });
    const pageSize = before?.pageSize ?? options.pageSize ?? Number.MAX_SAFE_INTEGER;
    this.pages = new ListPages(this.filtered, pageSize);
    if (before) this.pages.goTo(before.page);
    this.cameFrom = before?.record;
    const mode = options.viewModeKey && readStored(options.viewModeKey);
    this.viewMode = signal<'grid' | 'list'>(mode === 'list' ? 'list' : 'grid');
    inject(DestroyRef).onDestroy(() => {
      // A page that was left wants no answers any more.
      this.request.begin();
      const { current, size } = this.pages;
      const record = this.place();
      leave({ filters: this.filters(), page: current(), pageSize: size(), record });
    });
  }

  /** Reads all that the page shows. What fails is told, and what was there stays. */
  async refresh(): Promise<void> {
    const isLatest = this.request.begin();
    const hasRecords = this.records().length > 0;
    this.refreshing.set(hasRecords);
    this.initialLoading.set(!hasRecords);
    this.tell(false, '');
    try {
      const gaps = await this.options.load();
      if (isLatest()) this.tell(false, gaps ?? '');
    } catch (error) {
      if (isLatest()) this.tell(true, failureText(error, `Could not load ${this.nouns}.`));
    } finally {
      if (isLatest()) {
        this.initialLoading.set(false);
        this.refreshing.set(false);
      }
    }
  }

  /** Once: the record that the user comes back from, if this page shows it. */
  takeReturn(): string | undefined {
    const id = this.cameFrom;
    this.cameFrom = undefined;
    return this.pages.shown().some((record) => this.options.identify(record) === id)
      ? id
      : undefined;
  }

  setFilters(changes: Partial<FilterValues<Name>>): void {
    this.filters.update((filters) => ({ ...filters, ...changes }));
    this.pages.goTo(1);
    if (this.options.selectsAllPages) this.clearSelection();
  }

  clearFilters(): void {
    this.setFilters(openFilters(this.options.filters));
  }

  setViewMode(mode: 'grid' | 'list'): void {
    this.viewMode.set(mode);
    if (this.options.viewModeKey) writeStored(this.options.viewModeKey, mode);
  }

  canSelect(record: Item): boolean {
    return !this.options.withoutTicks && (this.options.canSelect?.(record) ?? true);
  }

  toggle(record: Item): void {
    if (this.canSelect(record)) this.selection.toggle(this.options.identify(record));
  }

  /** Ticks all, or nothing of them. What is ticked on other pages stays. */
  toggleAll(): void {
    const ids = new Set(this.selectable());
    const others = [...this.selectedIds()].filter((id) => !ids.has(id));
    this.selection.set(this.allSelected() ? others : [...others, ...ids]);
  }

  clearSelection(): void {
    this.selection.clear();
  }

  private tell(failed: boolean, message: string): void {
    this.failed.set(failed);
    this.loadError.set(message);
  }
}
