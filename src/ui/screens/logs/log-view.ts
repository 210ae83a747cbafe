/*
 * Holds the filters of the log page and turns changes to them into requests to the log store,
 * while signals tell whether loading, refreshing or filtering is under way or has failed. Typing
 * waits for a pause before it searches; the other filters apply at once. Refreshes and filter
 * requests are counted apart, so an older request of one kind cannot overwrite the flags of a
 * newer one. The entries themselves stay in the store, which outlives the page.
 */
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { redactSensitiveData } from '#shared/redaction/sensitive-text';

import { resolveViewState } from '../../kit/page/view-state';
import { failureText } from '../../services/failure-text';
import { LatestRequest } from '../../services/latest-request';
import { LogExports } from './log-exports';
import { LogStore } from './log-store';

const SEARCH_DELAY_MS = 300;

/** What the page shows of the log: its filters, and how far loading is. It lives as long as the page. */
@Injectable()
export class LogView {
  private readonly store = inject(LogStore);
  private readonly exports = inject(LogExports);
  private readonly refreshRequest = new LatestRequest();
  private readonly filterRequest = new LatestRequest();
  private debounce: ReturnType<typeof setTimeout> | undefined;

  readonly search = signal('');
  readonly level = signal('');
  readonly component = signal('');
  readonly redactSecrets = signal(true);

  readonly initialLoading = signal(true);
  readonly refreshing = signal(false);
  readonly loadError = signal('');
  readonly partialError = signal('');
  readonly filtering = signal(false);
  readonly filterError = signal('');

  readonly hasFilters = computed(
    () => this.search().trim() !== '' || this.level() !== '' || this.component() !== '',
  );
  readonly collectionState = computed(() => {
    const total = this.store.logs().length;
    const loading = this.initialLoading();
    const loadFailed = this.loadError() !== '';
    // The store holds only what already matches, so the total also serves as the filtered count.
    // An empty list therefore needs the filters to tell 'nothing logged' from 'nothing matches'.
    const state = resolveViewState({ loading, loadFailed, total, filtered: total });
    return state === 'empty' && this.hasFilters() ? 'filtered-empty' : state;
  });

  readonly isBusy = computed(() => this.initialLoading() || this.refreshing() || this.filtering());

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      clearTimeout(this.debounce);
      // Beginning a request without sending one makes the earlier ones outdated, so a late answer
      // changes neither this view nor the store.
      this.refreshRequest.begin();
      this.filterRequest.begin();
      this.store.invalidatePendingSearch();
    });
  }

  async refresh(): Promise<void> {
    const isLatest = this.refreshRequest.begin();
    // A list with entries stays in view during a refresh; an empty one gives way to the loading
    // state.
    const keepsList = this.store.logs().length > 0;
    this.refreshing.set(keepsList);
    this.initialLoading.set(!keepsList);
    this.loadError.set('');
    this.partialError.set('');
    try {
      await (this.hasFilters() ? this.store.search(this.filters()) : this.store.load());
    } catch (error) {
      if (isLatest())
        this.tellFailedRefresh(failureText(error, 'Could not load application logs.'));
    } finally {
      if (isLatest()) {
        this.initialLoading.set(false);
        this.refreshing.set(false);
      }
    }
  }

  /** Searches once the user has stopped typing for a moment. */
  onSearchChange(text: string): void {
    this.search.set(text);
    this.exports.dismissExport();
    this.filterError.set('');
    this.store.invalidatePendingSearch();
    // Outdates a running filter request too, or its end would switch off the filtering flag set on
    // the next line.
    this.filterRequest.begin();
    this.filtering.set(true);
    clearTimeout(this.debounce);
    this.debounce = setTimeout(() => void this.apply(), SEARCH_DELAY_MS);
  }

  async apply(): Promise<void> {
    // Drops a search that still waits for its delay. Typing 're' and choosing a level within 300
    // ms sends one request with both filters.
    clearTimeout(this.debounce);
    const isLatest = this.filterRequest.begin();
    this.filtering.set(true);
    this.filterError.set('');
    this.exports.dismissExport();
    try {
      await this.store.search(this.filters());
    } catch (error) {
      const reason = failureText(error, 'Could not apply these log filters.');
      if (isLatest()) this.filterError.set(reason);
    } finally {
      if (isLatest()) this.filtering.set(false);
    }
  }

  filterByLevel(level: string): void {
    this.level.set(level);
    void this.apply();
  }

  filterByComponent(component: string): void {
    this.component.set(component);
    void this.apply();
  }

  clearFilters(): void {
    this.search.set('');
    this.level.set('');
    this.component.set('');
    this.store.invalidatePendingSearch();
    void this.apply();
  }

  formatMessage(message: string): string {
    return this.redactSecrets() ? redactSensitiveData(message) : message;
  }

  private tellFailedRefresh(reason: string): void {
    const kept = 'Showing saved logs because the latest entries could not be refreshed.';
    // Counts the entries now and not at the start, since live ones may have arrived during the
    // request.
    if (this.store.logs().length > 0) this.partialError.set(`${kept} ${reason}`);
    else this.loadError.set(reason);
  }

  private filters() {
    // Blank filters become undefined, which the store reads as no filter; ' re ' becomes 're'.
    return {
      search: this.search().trim() || undefined,
      level: this.level() || undefined,
      component: this.component() || undefined,
    };
  }
}
