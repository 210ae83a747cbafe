import { Component, DestroyRef, afterRenderEffect, inject, viewChild } from '@angular/core';
import { RouterLink } from '@angular/router';

import { AiAvailabilityDirective } from '../../kit/ai/ai-availability';
import { IconComponent } from '../../kit/icon/icon';
import { formatShortcutLabel } from '../../kit/keyboard/platform';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { CollectionStateComponent } from '../../kit/page/collection-state';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { PageStateComponent } from '../../kit/page/page-state';
import { SkeletonComponent } from '../../kit/page/skeleton';
import { PaginationComponent } from '../../kit/pagination/pagination';
import { SyncRefreshService } from '../../services/sync-refresh';
import { NewWorkflows } from './list/new-workflows';
import { WorkflowFilterBarComponent } from './list/workflow-filter-bar';
import { WorkflowGridComponent } from './list/workflow-grid';
import { WorkflowListView } from './list/workflow-list-view';
import { WorkflowRowActions } from './list/workflow-row-actions';
import { WorkflowTableComponent } from './list/workflow-table';

/** The stored workflows, and the ways to get new ones. */
@Component({
  selector: 'qx-workflows',
  imports: [
    AiAvailabilityDirective,
    CollectionStateComponent,
    IconComponent,
    PageHeaderComponent,
    PageStateComponent,
    PaginationComponent,
    RouterLink,
    SkeletonComponent,
    WorkflowFilterBarComponent,
    WorkflowGridComponent,
    WorkflowTableComponent,
  ],
  providers: [NewWorkflows, WorkflowListView, WorkflowRowActions],
  templateUrl: './workflows.html',
  styleUrl: './workflows.css',
})
export default class WorkflowsComponent {
  protected readonly view = inject(WorkflowListView);
  protected readonly actions = inject(WorkflowRowActions);
  protected readonly additions = inject(NewWorkflows);
  private readonly filterBar = viewChild(WorkflowFilterBarComponent);
  private readonly grid = viewChild(WorkflowGridComponent);
  private readonly table = viewChild(WorkflowTableComponent);

  protected readonly newKeys = formatShortcutLabel('mod+N');
  protected readonly pageSizes = [20, 50, 100].map((value) => ({ value, label: String(value) }));

  constructor() {
    useScreenKeys({
      'mod+f': () => this.filterBar()?.focus(),
      'mod+n': () => void this.additions.create(),
    });
    const refresh = () => void this.view.refresh();
    inject(SyncRefreshService).whenApplied(['workflows'], refresh, inject(DestroyRef));
    refresh();
    this.keepFocus();
  }

  /** From the search into the list. The arrow keys of a choice belong to that. */
  protected focusList(event: Event): void {
    if (!(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    this.enterList();
  }

  private enterList(): void {
    (this.grid() ?? this.table())?.focus();
  }

  /** What had the focus goes with a deleted workflow, or with the button for those that are ticked. */
  private keepFocus(): void {
    let former = 0;
    afterRenderEffect(() => {
      const size = this.view.all().length + this.view.selection.ids().size;
      if (size < former && document.activeElement === document.body) this.enterList();
      former = size;
    });
  }

  /** The button that did it goes, and the focus must not go with it. */
  protected clearFilters(): void {
    this.view.clearFilters();
    this.filterBar()?.focus();
  }
}
