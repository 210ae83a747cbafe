/*
 * Shows the current page of rows and turns keys and menu choices into actions on them. Two states
 * work together: the active row, one key kept here, and the selection, which the view owns. The
 * active key is resolved to a row of the shown page, and the menu and the keyboard commands work
 * on that row. RowActions carries out what is chosen.
 */
import { Component, computed, inject, signal, viewChild } from '@angular/core';

import { ListRowsDirective } from '../../../kit/list/list-rows';
import { VirtualListComponent } from '../../../kit/list/virtual-list';
import { ContextMenuComponent, type MenuPoint } from '../../../kit/menu/context-menu';
import { PaginationComponent } from '../../../kit/pagination/pagination';
import { RecentFolders } from '../folders/recent-folders';
import { RowActions } from './row-actions';
import { TaskLineComponent } from './task-line';
import { TaskListView } from './task-list-view';
import type { TaskRow } from './task-row';

/** Two lines of text with air around them, in rem. */
const ROW_HEIGHT = 2.875;

/** One page of tasks and schedules, and what can be done with them, one by one or together. */
@Component({
  selector: 'qx-task-table',
  imports: [
    ContextMenuComponent,
    ListRowsDirective,
    PaginationComponent,
    TaskLineComponent,
    VirtualListComponent,
  ],
  templateUrl: './task-table.html',
  styleUrl: './task-table.css',
})
export class TaskTableComponent {
  protected readonly view = inject(TaskListView);
  protected readonly actions = inject(RowActions);
  protected readonly folders = inject(RecentFolders);
  private readonly list = viewChild.required<VirtualListComponent<TaskRow>>('list');
  private readonly menu = viewChild.required(ContextMenuComponent);

  /**
   * Turns rem into pixels: 2.875 at a root size of 16px gives 46. It is measured once, when the
   * component is created.
   */
  protected readonly rowHeight =
    ROW_HEIGHT * Number.parseFloat(getComputedStyle(document.documentElement).fontSize || '16');
  protected readonly identify = ({ key }: TaskRow) => key;
  protected readonly active = signal<string | undefined>(undefined);
  /**
   * Undefined once the key is not on the shown page, for instance after paging or filtering. The
   * key itself is kept, so the row becomes active again when it returns.
   */
  private readonly activeRow = computed(() =>
    this.view.pages.shown().find(({ key }) => key === this.active()),
  );
  protected readonly menuItems = computed(() => {
    const row = this.activeRow();
    return row ? this.actions.menuItems(row) : [];
  });

  focus(): void {
    this.list().focus();
  }

  /** Goes to the row, which Enter then opens. */
  show(key: string): void {
    this.active.set(key);
    this.focus();
  }

  protected openMenu(row: TaskRow, at: MenuPoint): void {
    // Set before the menu opens, because menuItems is computed from the active row.
    this.active.set(row.key);
    this.menu().openAt(at);
  }

  protected onMenu(action: string): void {
    // Looked up again at the time of the choice, so nothing happens if the row has left the page
    // meanwhile.
    const row = this.activeRow();
    if (row) void this.actions.onMenu(row, action);
  }

  /** Opens the screen of a row at once, as its code is there already. */
  protected preload(): void {
    void import('../detail/task-detail');
  }

  protected onKey(event: KeyboardEvent): void {
    // Keys pressed in a control inside a row belong to that control.
    if (event.target !== this.list().element) return;
    const row = this.activeRow();
    const isCommand = event.ctrlKey || event.metaKey;
    if (event.key === ' ' && row) this.view.toggleSelectItem(row);
    else if (event.key === 'a' && isCommand) this.view.toggleSelectAll();
    else if (event.key === 'Delete') this.deleteMarked(row);
    else if (event.key === 'Escape' && this.view.selectedIds().size > 0) this.view.clearSelection();
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  private deleteMarked(row: TaskRow | undefined): void {
    // The selection goes before the active row: with 3 rows selected, Delete acts on those 3 even
    // if another row is active.
    if (this.view.selectedIds().size > 0) void this.actions.deleteSelected();
    else if (row) void this.actions.onMenu(row, 'delete');
  }
}
