import { Injectable, computed, inject, signal } from '@angular/core';

import { ListPages } from '../../../kit/list/list-pages';
import { Selection } from '../../../kit/list/selection';
import { resolveViewState } from '../../../kit/page/view-state';
import { failureText } from '../../../services/failure-text';
import { LatestRequest } from '../../../services/latest-request';
import { TaskStore } from '../../../services/task-store';
import { WorkflowStore } from '../../../services/workflow-store';
import { RecentFolders } from '../folders/recent-folders';
import { ScheduleStore } from '../schedules/schedule-store';
import { ALL, NO_FILTERS, type TaskFilters, countFilters, filterRows } from './task-filters';
import { type TaskRow, rowsOf } from './task-row';

/** What the list of tasks and schedules shows at the moment, and what is marked in it. */
@Injectable()
export class TaskListView {
  private readonly tasks = inject(TaskStore);
  private readonly schedules = inject(ScheduleStore);
  private readonly workflows = inject(WorkflowStore);
  private readonly folders = inject(RecentFolders);
  private readonly refreshRequest = new LatestRequest();

  /** A load runs, and there is nothing to show meanwhile. */
  readonly initialLoading = signal(false);
  readonly refreshing = signal(false);
  readonly loadError = signal('');
  readonly partialError = signal('');

  readonly filters = signal(NO_FILTERS);
  /** The keys of the marked rows, on all pages. */
  private readonly selection = new Selection();
  readonly selectedIds = this.selection.ids;

  readonly combinedItems = computed(() => rowsOf(this.tasks.tasks(), this.schedules.schedules()));
  readonly filtered = computed(() => filterRows(this.combinedItems(), this.filters()));
  readonly pages = new ListPages(this.filtered, 15);
  readonly collectionState = computed(() =>
    resolveViewState({
      loading: this.initialLoading(),
      loadFailed: this.loadError() !== '',
      total: this.combinedItems().length,
      filtered: this.filtered().length,
    }),
  );
  readonly hasActiveFilters = computed(() => countFilters(this.filters()) > 0);
  readonly projectSelectOptions = computed(() => [
    { value: ALL, label: 'All projects' },
    ...[...new Set(this.combinedItems().map(({ project }) => project))]
      .filter(Boolean)
      .sort((one, other) => one.localeCompare(other))
      .map((project) => ({ value: project, label: project })),
  ]);
  readonly selectedRows = computed(() =>
    this.combinedItems().filter(({ key }) => this.selectedIds().has(key)),
  );
  readonly isAllSelected = computed(
    () =>
      this.filtered().length > 0 && this.filtered().every(({ key }) => this.selectedIds().has(key)),
  );
  readonly hasPartialSelection = computed(
    () => this.selectedIds().size > 0 && !this.isAllSelected(),
  );

  /** Other rows are another list: nothing stays marked that the user no longer sees. */
  setFilters(changes: Partial<TaskFilters>): void {
    this.filters.update((filters) => ({ ...filters, ...changes }));
    this.pages.goTo(1);
    this.clearSelection();
  }

  clearFilters(): void {
    this.setFilters(NO_FILTERS);
  }

  toggleSelectAll(): void {
    const keys = this.isAllSelected() ? [] : this.filtered().map(({ key }) => key);
    this.selection.set(keys);
  }

  toggleSelectItem({ key }: TaskRow): void {
    this.selection.toggle(key);
  }

  clearSelection(): void {
    this.selection.clear();
  }

  /** Loads all that the page shows. What fails is told, and what was there stays. */
  async refresh(): Promise<void> {
    const isLatest = this.refreshRequest.begin();
    const hasRows = this.combinedItems().length > 0;
    this.refreshing.set(hasRows);
    this.initialLoading.set(!hasRows);
    this.loadError.set('');
    this.partialError.set('');
    const [tasks, schedules, workflows, runs, folders] = await Promise.allSettled([
      this.tasks.load(),
      this.schedules.load(),
      this.workflows.load(),
      this.tasks.loadRuns(),
      this.folders.load(),
    ]);
    if (!isLatest()) return;

    const messages: string[] = [];
    if (tasks.status === 'rejected') {
      const reason = failureText(tasks.reason, 'The task service is unavailable.');
      messages.push(`Tasks could not be refreshed. ${reason}`);
    } else {
      if (!tasks.value.pendingApprovalsLoaded) messages.push(UNKNOWN_APPROVALS);
      if (!tasks.value.activeStepsLoaded) messages.push(UNKNOWN_STEPS);
    }
    if (schedules.status === 'rejected') {
      const reason = failureText(schedules.reason, 'The scheduler is unavailable.');
      messages.push(`Scheduled tasks could not be refreshed. ${reason}`);
    }
    if (workflows.status === 'rejected') messages.push(UNKNOWN_WORKFLOWS);
    if (runs.status === 'rejected') messages.push(UNKNOWN_RUNS);
    if (folders.status === 'rejected') messages.push(UNKNOWN_FOLDERS);

    const isEmpty = this.combinedItems().length === 0;
    const isFailed = tasks.status === 'rejected' || schedules.status === 'rejected';
    (isEmpty && isFailed ? this.loadError : this.partialError).set(messages.join(' '));
    this.selection.keepOnly(this.combinedItems().map(({ key }) => key));
    this.initialLoading.set(false);
    this.refreshing.set(false);
  }

  /** What is on its way is no longer wanted. */
  abandonRefresh(): void {
    this.refreshRequest.begin();
  }
}

const UNKNOWN_APPROVALS =
  'Approval badges could not be refreshed. Review the Inbox before assuming no decision is required.';
const UNKNOWN_STEPS =
  'Some active-task step details could not be refreshed. Existing task status remains available.';
const UNKNOWN_WORKFLOWS =
  'Workflow choices are unavailable, so creating or editing tasks may be limited.';
const UNKNOWN_RUNS = 'Live preview indicators could not be refreshed.';
const UNKNOWN_FOLDERS = 'Recent project folders could not be refreshed.';
