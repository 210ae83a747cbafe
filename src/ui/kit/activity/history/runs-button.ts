/*
 * A small button that shows a run count and emits when it is pressed; the parent decides what
 * opens. The click is stopped here, so a clickable row around the button does not react as well.
 * The negative tabindex keeps it out of the tab order.
 */
import { Component, computed, input, output } from '@angular/core';

import { IconComponent } from '../../icon/icon';
import { type RunStats, runSummary } from './run-summary';

/** How often a workflow or an app ran. Leads to its runs. */
@Component({
  selector: 'qx-runs-button',
  imports: [IconComponent],
  template: `<button
    type="button"
    tabindex="-1"
    [class.never]="runs().runCount === 0"
    [attr.data-status]="runs().lastStatus"
    [attr.aria-label]="history() + ' for ' + name() + ': ' + summary()"
    [title]="summary() + ' — open ' + history().toLowerCase()"
    (click)="$event.stopPropagation(); open.emit()"
  >
    @if (runs().lastStatus === 'FAILED') {
      <qx-icon name="alert" [size]="13" />
    }
    {{ runs().runCount || 'None' }}
  </button>`,
  styles: `
    /* Its sign makes no line higher. */
    :host {
      display: inline-flex;
      vertical-align: top;
    }

    button {
      display: inline-flex;
      align-items: center;
      gap: 0.25rem;
      padding: 0;
      border: 0;
      background: none;
      color: var(--qx-text);
      font-variant-numeric: tabular-nums;
      cursor: pointer;
    }

    button:hover {
      color: var(--qx-accent);
      text-decoration: underline;
    }

    .never {
      color: var(--qx-text-muted);
    }

    /* The last run failed, not all of them. */
    qx-icon {
      color: var(--qx-danger);
    }
  `,
})
export class RunsButtonComponent {
  /** The workflow or app, and what its runs are called. */
  readonly name = input.required<string>();
  /**
   * Starts the accessible name and, in lower case, ends the tooltip: "Run history for Backup: 3
   * runs" and "3 runs — open run history".
   */
  readonly history = input('Run history');
  readonly runs = input.required<RunStats>();
  readonly open = output();

  /**
   * Shared by the tooltip and the accessible name, which replaces the bare number for screen
   * readers.
   */
  protected readonly summary = computed(() => runSummary(this.runs()));
}
