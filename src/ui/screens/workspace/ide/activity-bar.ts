/*
 * Draws the vertical toolbar of a workspace, with buttons for the side panel's tabs, for running
 * the task, for the terminal and a link back to the task. Which tab is active and whether the
 * terminal is open come in as inputs; clicks on these buttons only emit, and the owner has to
 * change the inputs for the pressed state to follow. Running is the exception, as it goes straight
 * to TaskSteering.
 */
import { Component, inject, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';

import { TaskSteering } from '../../../kit/activity/task-steering';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import type { IconName } from '../../../kit/icon/icons';

export type WorkspaceTab = 'files' | 'search' | 'git';

interface TabButton {
  readonly id: WorkspaceTab;
  readonly label: string;
  readonly icon: IconName;
}

/**
 * The buttons appear in this order. The id "git" is also what the template looks for to place the
 * count of changes.
 */
const TABS: readonly TabButton[] = [
  { id: 'files', label: 'Explorer (Files)', icon: 'copy' },
  { id: 'search', label: 'Search & Replace', icon: 'search' },
  { id: 'git', label: 'Source Control (Git)', icon: 'git' },
];

/** The strip along the edge of a workspace: what the side panel shows, the terminal, the way back. */
@Component({
  selector: 'qx-ide-activity-bar',
  imports: [IconButtonComponent, IconComponent, RouterLink],
  host: { role: 'toolbar', 'aria-orientation': 'vertical', 'aria-label': 'Workspace panels' },
  template: `
    @for (tab of tabs; track tab.id) {
      <span class="tab">
        <button
          [qxIconButton]="tab.icon"
          [label]="tab.label"
          [attr.aria-pressed]="activeTab() === tab.id"
          (click)="tabSelect.emit(tab.id)"
        ></button>
        @if (tab.id === 'git' && gitChangesCount() > 0) {
          <span class="count" [attr.aria-label]="gitChangesCount() + ' changed files'">{{
            gitChangesCount()
          }}</span>
        }
      </span>
    }
    <span class="gap"></span>
    @if (taskId(); as id) {
      <button
        qxIconButton="play"
        label="Run what this workspace holds"
        (click)="steering.tryOut(id)"
      ></button>
    }
    <button
      qxIconButton="terminal"
      label="Toggle Terminal (Ctrl+\`)"
      [attr.aria-pressed]="terminalOpen()"
      (click)="terminalToggle.emit()"
    ></button>
    @if (taskId(); as id) {
      <a
        class="qx-icon-button"
        title="Back to Task Details"
        aria-label="Back to Task Details"
        [routerLink]="['/tasks', id]"
      >
        <qx-icon name="list" [size]="18" />
      </a>
    }
  `,
  styleUrl: './activity-bar.css',
})
export class IdeActivityBarComponent {
  readonly activeTab = input<WorkspaceTab>('files');
  /**
   * At 0 the badge is left out altogether.
   */
  readonly gitChangesCount = input(0);
  /**
   * Null or an empty id hides both the run button and the link back, as neither has a target
   * without a task.
   */
  readonly taskId = input<string | null>(null);
  readonly terminalOpen = input(false);

  readonly tabSelect = output<WorkspaceTab>();
  readonly terminalToggle = output();

  protected readonly steering = inject(TaskSteering);
  protected readonly tabs = TABS;
}
