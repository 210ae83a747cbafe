/*
 * Lists the tasks it is given, one row each, and offers to cancel those that still run or wait for
 * input. A row shows the message of the task or, without one, the text of its status, and keeps
 * any error for the tooltip. Cancelling goes through McpRequests, which changes its own list; the
 * row follows once the parent passes the new tasks down. Rows are tracked by id, so a replaced
 * record keeps its row.
 */
import { Component, inject, input } from '@angular/core';

import type { McpDurableTask } from '#shared/records/mcp-server';

import { statusText } from '../../../../kit/badge/status-text';
import { MomentPipe } from '../../../../kit/time/moment';
import { McpRequests } from './mcp-requests';

/** The tool calls that servers work on by themselves, also while Orvane is closed. */
@Component({
  selector: 'qx-server-tasks',
  imports: [MomentPipe],
  template: `
    <h3>Long-running tasks</h3>
    <ul>
      @for (task of tasks(); track task.id) {
        <li>
          <strong>{{ task.toolName }}</strong>
          <span class="message" [title]="task.errorMessage || ''">
            {{ task.statusMessage || statusText(task.status) }}
          </span>
          <span class="time">{{ task.updatedAt | moment }}</span>
          @if (task.status === 'working' || task.status === 'input_required') {
            <button
              type="button"
              class="qx-button qx-button-small"
              [attr.aria-label]="'Cancel ' + task.toolName"
              (click)="requests.cancelTask(task.id)"
            >
              Cancel
            </button>
          }
        </li>
      }
    </ul>
  `,
  styles: `
    li {
      display: grid;
      grid-template-columns: minmax(0, 1fr) minmax(0, 2fr) auto 4.5rem;
      gap: var(--qx-space-3);
      align-items: center;
      min-height: var(--qx-control);
      font-size: var(--qx-type-control);
    }

    li + li {
      border-top: 1px solid var(--qx-border);
    }

    strong,
    .message {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    .message,
    .time {
      color: var(--qx-text-muted);
    }
  `,
})
export class ServerTasksComponent {
  protected readonly requests = inject(McpRequests);
  /**
   * Shown in the order given; sorting and limiting are left to whoever passes them.
   */
  readonly tasks = input.required<readonly McpDurableTask[]>();
  /**
   * A template reaches only members of its class, so the imported function has to be made one.
   */
  protected readonly statusText = statusText;
}
