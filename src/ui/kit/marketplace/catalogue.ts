/*
 * Holds the state of a marketplace listing as signals and reloads it whenever a filter, the order,
 * the page or its size changes. Changes other than paging go through `loadFirst`, which returns to
 * page 0; `load` then asks with whatever the signals hold at that moment. Requests may overlap, so
 * each takes a check from `latestPage` and writes its answer only while it is still the newest.
 * Nothing is fetched before `begin`, which also loads the categories, and these fail independently
 * of the items.
 */
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import type {
  MarketplaceCategory,
  MarketplaceInstallResult,
  MarketplaceItem,
  MarketplaceItemType,
} from '#shared/records/marketplace';

import { failureText } from '../../services/failure-text';
import { LatestRequest } from '../../services/latest-request';
import { marketplaceViewState } from '../../services/marketplace-view';
import { DEFAULT_MARKETPLACE_SORT, MarketplaceService, type MarketplaceSort } from './marketplace';

export type Publisher = 'all' | 'official' | 'community';

export interface CatalogueFilters {
  readonly query: string;
  readonly type: MarketplaceItemType | undefined;
  readonly categoryId: string | undefined;
  readonly publisher: Publisher;
}

const NO_FILTERS: CatalogueFilters = {
  query: '',
  type: undefined,
  categoryId: undefined,
  publisher: 'all',
};

/** The marketplace refuses longer ones. */
export const MAX_QUERY_LENGTH = 200;
/** A search waits until the user has paused. */
const TYPING_PAUSE_MS = 300;

/** One page of the marketplace, and what narrows it. Whoever provides it says when it begins. */
@Injectable()
export class Catalogue {
  private readonly marketplace = inject(MarketplaceService);
  private readonly latestPage = new LatestRequest();
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Where nothing else is offered. */
  private only: MarketplaceItemType | undefined;

  readonly filters = signal(NO_FILTERS);
  readonly sort = signal(DEFAULT_MARKETPLACE_SORT);
  /** Counts from 0, as the marketplace does. */
  readonly page = signal(0);
  readonly pageSize = signal(24);

  readonly items = signal<readonly MarketplaceItem[]>([]);
  readonly total = signal(0);
  /**
   * True from the start, so that the time before the first answer isn't taken for an empty result.
   */
  readonly loading = signal(true);
  /** What went wrong, in a sentence. Null as long as nothing has. */
  readonly failure = signal<string | null>(null);

  readonly categories = signal<readonly MarketplaceCategory[]>([]);
  readonly categoriesLoading = signal(false);
  readonly categoriesFailed = signal(false);

  readonly hasFilters = computed(() => {
    const { query, type, categoryId, publisher } = this.filters();
    return !!query.trim() || !!type || !!categoryId || publisher !== 'all';
  });
  readonly pageCount = computed(() => Math.ceil(this.total() / this.pageSize()));
  /**
   * With 60 items, 24 to a page, page 2 runs from 2 * 24 + 1 = 49 to min(72, 60) = 60. Without
   * items both ends are 0.
   */
  readonly rangeStart = computed(() => (this.total() ? this.page() * this.pageSize() + 1 : 0));
  readonly rangeEnd = computed(() => Math.min((this.page() + 1) * this.pageSize(), this.total()));
  /** While a page follows on another one, that one stays. */
  readonly state = computed(() =>
    marketplaceViewState({
      loading: this.loading() && this.items().length === 0,
      loadFailed: this.failure() !== null,
      count: this.items().length,
      hasFilters: this.hasFilters(),
    }),
  );

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      clearTimeout(this.timer);
      // Makes a request that is still running outdated, so its late answer changes nothing here.
      this.latestPage.begin();
    });
  }

  begin(start: { only?: MarketplaceItemType; pageSize: number; query?: string }): void {
    this.only = start.only;
    this.pageSize.set(start.pageSize);
    // Only the query is replaced; other filters that were set before stay.
    this.filters.update((filters) => ({ ...filters, query: start.query ?? '' }));
    void this.loadCategories();
    void this.load();
  }

  /** Shows the first page of what is left. */
  narrow(filters: Partial<CatalogueFilters>): void {
    this.filters.update((before) => ({ ...before, ...filters }));
    this.loadFirst();
  }

  /** Searches once the user has paused, or at `loadFirst`. */
  type(query: string): void {
    // An emptied search applies at once. The load that follows also cancels a search still waiting
    // on the timer.
    if (!query) return this.narrow({ query });
    // The filter changes immediately and only the request waits, so any other load in the meantime
    // already includes the new text.
    this.filters.update((before) => ({ ...before, query: query.slice(0, MAX_QUERY_LENGTH) }));
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.loadFirst(), TYPING_PAUSE_MS);
  }

  setSort(sort: MarketplaceSort): void {
    this.sort.set(sort);
    this.loadFirst();
  }

  clearFilters(): void {
    this.sort.set(DEFAULT_MARKETPLACE_SORT);
    // `NO_FILTERS` names every filter, so the merge in `narrow` leaves none behind. The order was
    // reset before, so one request covers both.
    this.narrow(NO_FILTERS);
  }

  setPageSize(size: number): void {
    this.pageSize.set(size);
    this.loadFirst();
  }

  loadFirst(): void {
    this.page.set(0);
    void this.load();
  }

  async goTo(page: number): Promise<void> {
    this.page.set(page);
    await this.load();
  }

  async load(): Promise<void> {
    // This request reads the current filters, so a search that is still waiting would only repeat
    // it.
    clearTimeout(this.timer);
    // Each load of items is also another try for categories that failed.
    if (this.categoriesFailed()) void this.loadCategories();
    const isLatest = this.latestPage.begin();
    this.loading.set(true);
    this.failure.set(null);
    try {
      const { content, totalElements } = await this.ask();
      if (!isLatest()) return;
      this.items.set(content);
      this.total.set(totalElements);
      // Items that were taken back may have taken the last page with them.
      const lastPage = Math.max(0, this.pageCount() - 1);
      // With 24 to a page and 40 items left, the last page is ceil(40 / 24) - 1 = 1, so page 2
      // moves there. The inner load is then the newest, and the `finally` of this one leaves
      // `loading` to it.
      if (this.page() > lastPage) await this.goTo(lastPage);
    } catch (error) {
      if (!isLatest()) return;
      // An error empties the list, so items from the page before don't stand beside the message.
      this.items.set([]);
      this.total.set(0);
      this.failure.set(failureText(error, 'Could not reach the Marketplace.'));
    } finally {
      if (isLatest()) this.loading.set(false);
    }
  }

  async loadCategories(): Promise<void> {
    // One request at a time: a call during a running one returns without waiting for it.
    if (this.categoriesLoading()) return;
    this.categoriesLoading.set(true);
    this.categoriesFailed.set(false);
    try {
      this.categories.set(await this.marketplace.getCategories());
    } catch {
      this.categoriesFailed.set(true);
    } finally {
      this.categoriesLoading.set(false);
    }
  }

  /** Notes what the marketplace will say of the item the next time it is asked. */
  markInstalled({ id }: MarketplaceItem, result: MarketplaceInstallResult): void {
    // Changes the loaded copy without a new request. The version falls back to that of the current
    // release, then to null; secrets count as configured unless the result says otherwise.
    const installed = (item: MarketplaceItem): MarketplaceItem => ({
      ...item,
      installed: true,
      updateAvailable: false,
      updateRequired: false,
      installedVersion: result.version ?? item.currentRelease?.version ?? null,
      secretsConfigured: result.secretsConfigured ?? true,
    });
    this.items.update((items) => items.map((item) => (item.id === id ? installed(item) : item)));
  }

  private ask() {
    // A type fixed by `begin` takes precedence over the one in the filters.
    const { query, type, categoryId, publisher } = this.filters();
    return this.marketplace.getItems(
      this.only ?? type,
      categoryId,
      query.trim(),
      this.page(),
      this.pageSize(),
      publisher,
      'all',
      this.sort(),
    );
  }
}
