/*
 * Shows the tasks it is handed as a card: a header with their count, then either a line saying
 * that none matched or a table of name, status, creation time and duration. The parent owns the
 * tasks, and the component keeps no state beyond what it computes from them. The name link is
 * stretched over its table row by an absolutely placed ::after, which needs the row to be
 * position: relative. The status badge is lifted above that layer with z-index, so that the
 * pointer still reaches it.
 */
import { Component, computed, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { TaskOutcome } from '#shared/records/task';
import { counted } from '#shared/text/counted';

import { StatusBadgeComponent } from '../../kit/badge/status-badge';
import { MomentPipe } from '../../kit/time/moment';
import { duration } from './figures';

/**
 * Caps the rendered rows, not the count: the header and the line below the table still go by the
 * full list.
 */
const MOST_ROWS = 50;

/** The tasks of the period, each with the way to it. */
@Component({
  selector: 'qx-task-log',
  imports: [MomentPipe, RouterLink, StatusBadgeComponent],
  host: { class: 'qx-card' },
  template: `
    <header>
      <h2>Task Log</h2>
      <p>{{ counted(tasks().length, 'task') }}</p>
    </header>
    @if (tasks().length === 0) {
      <p class="none">No tasks matched the selected date range.</p>
    } @else {
      <table class="qx-table">
        <thead>
          <tr>
            <th>Name</th>
            <th>Status</th>
            <th>Created</th>
            <th>Duration</th>
          </tr>
        </thead>
        <tbody>
          @for (task of rows(); track task.id) {
            <tr>
              <td class="name">
                <a [routerLink]="['/tasks', task.id]" [title]="task.name">{{ task.name }}</a>
              </td>
              <td>
                <qx-status-badge plain [status]="task.status" [reason]="task.errorMessage ?? ''" />
              </td>
              <td>{{ task.createdAt | moment }}</td>
              <td>{{ duration(task) }}</td>
            </tr>
          }
        </tbody>
      </table>
      @if (tasks().length > rows().length) {
        <p class="none">
          Showing first {{ rows().length }} of {{ tasks().length.toLocaleString() }} — export for
          full data.
        </p>
      }
    }
  `,
  styles: `
    :host {
      display: block;
      padding: 0;
      overflow: hidden;
    }

    header {
      display: flex;
      gap: var(--qx-space-2);
      align-items: baseline;
      padding: var(--qx-space-3) var(--qx-space-4);
    }

    p {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    .none {
      padding: var(--qx-space-4);
      text-align: center;
    }

    table {
      table-layout: fixed;
    }

    :is(th, td):first-child {
      padding-inline-start: var(--qx-space-4);
    }

    /* Names have the rest. */
    :is(th, td):not(:first-child) {
      width: 8rem;
      white-space: nowrap;
    }

    :is(th, td):nth-child(2) {
      width: 7rem;
    }

    :is(th, td):last-child {
      width: 5.5rem;
    }

    td:not(.name) {
      color: var(--qx-text-muted);
      font-variant-numeric: tabular-nums;
    }

    tr {
      position: relative;
    }

    .name a {
      display: block;
      overflow: hidden;
      color: inherit;
      font-weight: 500;
      text-decoration: none;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    /* The whole row leads to the task. */
    .name a::after {
      content: '';
      position: absolute;
      inset: 0;
    }

    qx-status-badge {
      position: relative;
      z-index: 1;
    }
  `,
})
export class TaskLogComponent {
  /**
   * Required, so Angular throws when it is read before the parent has bound it. An empty array is
   * fine and leads to the line for no tasks.
   */
  readonly tasks = input.required<readonly TaskOutcome[]>();
  /**
   * A template reaches only members of its class, so imported functions have to be put on the
   * instance.
   */
  protected readonly counted = counted;
  /**
   * Takes the first rows in the order given, without sorting. With 120 tasks this gives 50 rows
   * and the line "Showing first 50 of 120"; with exactly 50 the lengths are equal and that line
   * stays away.
   */
  protected readonly rows = computed(() => this.tasks().slice(0, MOST_ROWS));
  /**
   * Gets the whole task from the template, not a number of milliseconds.
   */
  protected readonly duration = duration;
}
