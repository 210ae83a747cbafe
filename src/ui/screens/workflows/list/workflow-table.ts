/*
 * Shows one page of workflows as rows in a virtual list, with ticks, keys and a context menu. The
 * id of the active row is the central state: the workflow, the menu items and the target of the
 * keys are derived from it. Records and ticks live in the shared list view, and the row actions do
 * the work.
 */
import { Component, computed, inject, signal, viewChild } from '@angular/core';
import { RouterLink } from '@angular/router';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import type { WorkflowSummary } from '#shared/records/workflow';

import { ListRowsDirective } from '../../../kit/list/list-rows';
import { VirtualListComponent } from '../../../kit/list/virtual-list';
import { ContextMenuComponent } from '../../../kit/menu/context-menu';
import { formatDay } from '../format-date';
import { prefetchWorkflowEditor } from './prefetch-editor';
import { WorkflowButtonsComponent } from './workflow-buttons';
import { categoryOf } from './workflow-filters';
import { WorkflowListView } from './workflow-list-view';
import { WorkflowRowActions } from './workflow-row-actions';
import { WorkflowRunsButtonComponent } from './workflow-runs-button';

/** In rem. */
const ROW_HEIGHT = 2.75;

/** One page of workflows as rows, which can be ticked. */
@Component({
  selector: 'qx-workflow-table',
  imports: [
    ContextMenuComponent,
    ListRowsDirective,
    RouterLink,
    VirtualListComponent,
    WorkflowButtonsComponent,
    WorkflowRunsButtonComponent,
  ],
  templateUrl: './workflow-table.html',
  styleUrl: './workflow-table.css',
})
export class WorkflowTableComponent {
  protected readonly view = inject(WorkflowListView);
  protected readonly actions = inject(WorkflowRowActions);
  private readonly list = viewChild.required<VirtualListComponent<WorkflowSummary>>('list');

  /**
   * Converts rem to pixels: with a root font size of 16px, a row is 2.75 × 16 = 44 high. It is
   * read once when the table is created, so a later change of the root font size isn't followed.
   */
  protected readonly rowHeight =
    ROW_HEIGHT * Number.parseFloat(getComputedStyle(document.documentElement).fontSize || '16');
  protected readonly identify = ({ id }: WorkflowSummary) => id;
  /**
   * A template reaches only members of its class, so imported values and functions are handed on
   * as fields.
   */
  protected readonly defaultId = DEFAULT_WORKFLOW_ID;
  protected readonly categoryOf = categoryOf;
  protected readonly formatDay = formatDay;
  protected readonly prefetch = prefetchWorkflowEditor;

  /**
   * Holds an id and not a record, so the row stays active when a reload replaces its record.
   */
  protected readonly active = signal<string | undefined>(undefined);
  /**
   * Looks at the shown page only. Once the active row is filtered out or on another page, there is
   * no active workflow, and neither the menu nor a key can act on a row out of sight.
   */
  private readonly activeWorkflow = computed(() =>
    this.view.pages.shown().find(({ id }) => id === this.active()),
  );
  protected readonly menuItems = computed(() => {
    const workflow = this.activeWorkflow();
    return workflow ? this.actions.menuItems(workflow) : [];
  });

  focus(): void {
    this.list().focus();
  }

  protected onMenu(action: string): void {
    const workflow = this.activeWorkflow();
    if (workflow) void this.actions.run(workflow, action);
  }

  protected onKey(event: KeyboardEvent): void {
    // Only keys pressed on the list itself count. Space on a control within a row, for instance,
    // is left to that control.
    if (event.target !== this.list().element) return;
    const workflow = this.activeWorkflow();
    const hasSelection = this.view.selection.ids().size > 0;
    if (event.key === ' ' && workflow) this.view.toggleSelection(workflow.id);
    else if (event.key === 'a' && (event.ctrlKey || event.metaKey)) this.view.toggleAll();
    else if (event.key === 'Delete' && hasSelection) void this.actions.confirmRemoveSelected();
    else if (event.key === 'Delete' && workflow) void this.actions.confirmDelete(workflow);
    else if (event.key === 'Escape' && hasSelection) this.view.selection.clear();
    else return;
    // Only handled keys get here. Space would otherwise scroll and Ctrl+A would select the text of
    // the page. Escape without ticks has already returned, so surrounding elements still receive
    // it.
    event.preventDefault();
    event.stopPropagation();
  }
}
