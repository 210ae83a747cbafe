import { Component, booleanAttribute, computed, input, output } from '@angular/core';

import type { LogEntry } from '#shared/log-entry';

import { MarkedTextComponent } from '../../kit/small/marked-text';
import { momentText } from '../../kit/time/moment-text';

/** One entry of a log in its columns: when, how severe, from where, what. */
@Component({
  selector: 'qx-log-line',
  imports: [MarkedTextComponent],
  host: {
    '[class]': "'level-' + entry().level",
    '[class.from-workflow]': 'isFromWorkflow()',
  },
  template: `
    <time [attr.datetime]="entry().timestamp">{{ time() }}</time>
    <span class="level">{{ entry().level.toUpperCase() }}</span>
    <span class="source">
      @if (entry().component; as component) {
        @if (canFilter()) {
          <button
            type="button"
            tabindex="-1"
            title="Filter by this component"
            [attr.aria-label]="'Filter logs by ' + component"
            (click)="filter.emit(component)"
          >
            [{{ component }}]
          </button>
        } @else {
          [{{ component }}]
        }
      }
    </span>
    <qx-marked-text class="message" [text]="message() ?? entry().message" [term]="term()" />
  `,
  styleUrl: './log-line.css',
})
export class LogLineComponent {
  readonly entry = input.required<LogEntry>();
  /** Shown in place of the entry's own message. */
  readonly message = input<string>();
  /** What the user searches for. */
  readonly term = input('');
  /** Makes a button of the component's name. */
  readonly canFilter = input(false, { transform: booleanAttribute });
  readonly filter = output<string>();

  protected readonly time = computed(() => formatLogTime(this.entry()));
  protected readonly isFromWorkflow = computed(() => isWorkflowLog(this.entry()));
}

export function formatLogTime({ timestamp }: LogEntry): string {
  return momentText(timestamp, 'exact') || timestamp;
}

/** Whether a step of a workflow wrote it. */
export function isWorkflowLog({ message }: LogEntry): boolean {
  return message.startsWith('[workflow-log]');
}
