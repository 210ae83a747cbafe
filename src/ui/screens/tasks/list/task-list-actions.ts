/*
 * Renders the refresh, workspace and new-task buttons, which act on a list passed in as panel. The
 * list's signals drive the labels and states, so the buttons keep just the shortcut label
 * themselves. Clicks call back into the list or flip its showCreate.
 */
import {
  Component,
  type Signal,
  type WritableSignal,
  booleanAttribute,
  input,
} from '@angular/core';

import { RefreshButtonComponent } from '../../../kit/collection/refresh-button';
import { IconComponent } from '../../../kit/icon/icon';
import { formatShortcutLabel } from '../../../kit/keyboard/platform';
import type { TaskListView } from './task-list-view';

/** What the buttons need of the list. */
interface TaskList {
  /**
   * The tasks screen fits this by its shape alone, so these members must stay public there.
   */
  readonly view: TaskListView;
  /**
   * While true, the click handler does nothing. The check is needed there because aria-disabled
   * does not stop clicks.
   */
  readonly openingIde: Signal<boolean>;
  readonly showCreate: WritableSignal<boolean>;
  openStandaloneIde(): void;
}

/** The buttons at the head of the list. Until the list is there they do nothing. */
@Component({
  selector: 'qx-task-list-actions',
  imports: [IconComponent, RefreshButtonComponent],
  template: `
    @let isOpening = panel()?.openingIde();
    <qx-refresh-button [list]="panel()?.view" />
    <button
      type="button"
      class="qx-button"
      title="Choose a folder and open it as a task workspace"
      [attr.aria-disabled]="isOpening"
      (click)="isOpening || panel()?.openStandaloneIde()"
    >
      <qx-icon name="code" [size]="15" />
      {{ isOpening ? 'Opening...' : short() ? 'Workspace' : 'Open Workspace' }}
    </button>
    <button
      type="button"
      class="qx-button qx-button-primary"
      data-tour-id="tasks-create"
      aria-label="New task"
      [title]="'New task (' + newKeys + ')'"
      [attr.aria-expanded]="panel()?.showCreate() ?? false"
      (click)="toggleCreate()"
    >
      <qx-icon name="plus" [size]="15" />New
    </button>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class TaskListActionsComponent {
  /**
   * Required, yet it may be undefined: the parent must bind it even before it has a list.
   */
  readonly panel = input.required<TaskList | undefined>();
  readonly short = input(false, { transform: booleanAttribute });

  protected readonly newKeys = formatShortcutLabel('mod+N');

  protected toggleCreate(): void {
    this.panel()?.showCreate.update((shown) => !shown);
  }
}
