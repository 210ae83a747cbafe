import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';

import { ListPages } from '../../../kit/list/list-pages';
import { Selection } from '../../../kit/list/selection';
import { resolveViewState } from '../../../kit/page/view-state';
import { failureText } from '../../../services/failure-text';
import { LatestRequest } from '../../../services/latest-request';
import { readStored, writeStored } from '../../../services/stored-value';
import { WorkflowStore } from '../../../services/workflow-store';
import { categoryOptions } from '../workflow-choices';
import {
  ALL,
  NO_FILTERS,
  type WorkflowFilters,
  categoryOf,
  filterWorkflows,
  isFiltering,
  newestFirst,
} from './workflow-filters';

export type ViewMode = 'grid' | 'list';

const VIEW_MODE_KEY = 'workflows-view-mode';

/** What the page shows of the workflows, and what is ticked in it. It lives as long as the page. */
@Injectable()
export class WorkflowListView {
  private readonly store = inject(WorkflowStore);
  private readonly loadRequest = new LatestRequest();

  readonly initialLoading = signal(true);
  readonly refreshing = signal(false);
  readonly loadError = signal('');
  readonly isBusy = computed(() => this.initialLoading() || this.refreshing());

  readonly viewMode = signal<ViewMode>(readStored(VIEW_MODE_KEY) === 'list' ? 'list' : 'grid');
  readonly filters = signal(NO_FILTERS);
  readonly hasActiveFilters = computed(() => isFiltering(this.filters()));
  readonly categorySelectOptions = computed(() => [
    { value: ALL, label: 'All categories' },
    ...categoryOptions(this.all().map(categoryOf)),
  ]);

  readonly all = this.store.workflows;
  private readonly sorted = computed(() => newestFirst(this.all()));
  readonly filtered = computed(() => filterWorkflows(this.sorted(), this.filters()));
  readonly pages = new ListPages(this.filtered, 20);

  readonly selection = new Selection();
  readonly selectablePaged = computed(() =>
    this.pages
      .shown()
      .map(({ id }) => id)
      .filter((id) => id !== DEFAULT_WORKFLOW_ID),
  );
  private readonly selectedPaged = computed(() =>
    this.selectablePaged().filter((id) => this.selection.ids().has(id)),
  );
  readonly allSelected = computed(
    () =>
      this.selectablePaged().length > 0 &&
      this.selectedPaged().length === this.selectablePaged().length,
  );
  readonly someSelected = computed(() => this.selectedPaged().length > 0 && !this.allSelected());

  readonly collectionState = computed(() =>
    resolveViewState({
      loading: this.initialLoading(),
      loadFailed: this.loadError() !== '',
      total: this.all().length,
      filtered: this.filtered().length,
    }),
  );
  readonly hasStaleData = computed(() => this.loadError() !== '' && this.all().length > 0);

  constructor() {
    // A page that was left wants no answers any more.
    inject(DestroyRef).onDestroy(() => this.loadRequest.begin());
  }

  async refresh(): Promise<void> {
    const isLatest = this.loadRequest.begin();
    const hasWorkflows = this.all().length > 0;
    this.loadError.set('');
    this.initialLoading.set(!hasWorkflows);
    this.refreshing.set(hasWorkflows);
    try {
      await this.store.load();
      await this.store.loadRunStats();
      if (isLatest()) this.reconcileSelection();
    } catch (error) {
      if (isLatest()) this.loadError.set(failureText(error, 'Could not load workflows.'));
    } finally {
      if (isLatest()) {
        this.initialLoading.set(false);
        this.refreshing.set(false);
      }
    }
  }

  reconcileSelection(): void {
    this.selection.keepOnly(this.all().map(({ id }) => id));
  }

  setFilters(changes: Partial<WorkflowFilters>): void {
    this.filters.update((filters) => ({ ...filters, ...changes }));
    this.pages.goTo(1);
  }

  clearFilters(): void {
    this.setFilters(NO_FILTERS);
  }

  setViewMode(mode: ViewMode): void {
    this.viewMode.set(mode);
    writeStored(VIEW_MODE_KEY, mode);
  }

  toggleSelection(id: string): void {
    if (id !== DEFAULT_WORKFLOW_ID) this.selection.toggle(id);
  }

  /** Ticks the whole page, or nothing of it. What is ticked on other pages stays. */
  toggleAll(): void {
    const page = this.selectablePaged();
    const others = [...this.selection.ids()].filter((id) => !page.includes(id));
    this.selection.set(this.allSelected() ? others : [...others, ...page]);
  }
}
