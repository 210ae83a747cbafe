import { Component, booleanAttribute, input } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { formatShortcutLabel } from '../../../kit/keyboard/platform';
import type { TasksListComponent } from './tasks-list';

/** The buttons at the head of the list. Until the list is there they do nothing. */
@Component({
  selector: 'qx-task-list-actions',
  imports: [IconComponent],
  template: `
    @let isLoading = panel()?.initialLoading() || panel()?.refreshing();
    @let isOpening = panel()?.openingIde();
    <button
      type="button"
      class="qx-button"
      [attr.aria-disabled]="isLoading"
      (click)="isLoading || panel()?.refresh()"
    >
      <qx-icon name="refresh" [size]="15" [class.qx-spin]="panel()?.refreshing()" />
      <span class="refresh">{{ panel()?.refreshing() ? 'Refreshing' : 'Refresh' }}</span>
    </button>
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

    /* The icon says it where the buttons would not fit beside the title. */
    @container page (width < 46rem) {
      .refresh {
        position: absolute;
        clip-path: inset(50%);
      }
    }
  `,
})
export class TaskListActionsComponent {
  readonly panel = input.required<TasksListComponent | undefined>();
  readonly short = input(false, { transform: booleanAttribute });

  protected readonly newKeys = formatShortcutLabel('mod+N');

  protected toggleCreate(): void {
    this.panel()?.showCreate.update((shown) => !shown);
  }
}
