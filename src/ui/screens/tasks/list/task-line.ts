/*
 * Shows one row of the table and reports what the user wants done with it. The parent passes the
 * row and whether it is selected; the texts are computed from the row, and the outputs leave
 * selecting, opening and the menu to the parent.
 */
import { formatDate } from '@angular/common';
import { Component, computed, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';

import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import type { MenuPoint } from '../../../kit/menu/context-menu';
import { liveDetail } from './live-detail';
import { ROW_TYPES, type TaskRow } from './task-row';

/** One task or schedule in its columns. */
@Component({
  selector: 'qx-task-line',
  imports: [IconButtonComponent, IconComponent, RouterLink, StatusBadgeComponent],
  templateUrl: './task-line.html',
  styleUrl: './task-line.css',
})
export class TaskLineComponent {
  readonly row = input.required<TaskRow>();
  readonly selected = input.required<boolean>();
  readonly toggleSelected = output();
  readonly openFolder = output();
  readonly menu = output<MenuPoint>();

  /**
   * Passes the signal and not its value, as a required input throws when it is read during
   * construction.
   */
  protected readonly detail = liveDetail(this.row);
  protected readonly type = computed(
    () => ROW_TYPES.find(({ value }) => value === this.row().type)?.label,
  );
  protected readonly created = computed(() =>
    formatDate(this.row().createdAt, 'M/d/yy, h:mm a', 'en-US'),
  );
  /**
   * The row's isSchedule tells the type of raw, and a schedule has no error of its own.
   */
  protected readonly errorMessage = computed(() => {
    const { isSchedule, raw } = this.row();
    return isSchedule ? null : raw.errorMessage;
  });
  /**
   * The first run is no retry, so a retryCount of 2 means 3 executions.
   */
  protected readonly executionCount = computed(() => {
    const { isSchedule, raw } = this.row();
    return isSchedule ? 0 : raw.retryCount + 1;
  });
  protected readonly runsTitle = computed(() =>
    this.executionCount() > 1
      ? `${this.executionCount()} executions — click to view history`
      : 'View execution history',
  );

  /** Below the button, as wide menus open towards the middle of the list. */
  protected openMenu(button: HTMLElement): void {
    // These are viewport coordinates: a button ending at 300, 120 opens the menu at 300, 124.
    const { right, bottom } = button.getBoundingClientRect();
    this.menu.emit({ x: right, y: bottom + 4 });
  }
}
