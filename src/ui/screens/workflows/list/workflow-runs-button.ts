/*
 * Shows the number of runs of a workflow as a button that opens its run history. The number, the
 * warning icon, the muted look and the texts all derive from the statistics the store has for that
 * workflow. The button is left out of the tab order.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { WorkflowSummary } from '#shared/records/workflow';

import { IconComponent } from '../../../kit/icon/icon';
import { WorkflowStore } from '../../../services/workflow-store';
import { runSummary } from './run-summary';
import { WorkflowRowActions } from './workflow-row-actions';

/** How often a workflow ran. Leads to its runs. */
@Component({
  selector: 'qx-workflow-runs-button',
  imports: [IconComponent],
  template: `<button
    type="button"
    tabindex="-1"
    [class.never]="runs().runCount === 0"
    [attr.aria-label]="'Execution history for ' + workflow().name + ': ' + summary()"
    [title]="summary() + ' — open execution history'"
    (click)="actions.openRunHistory(workflow())"
  >
    @if (runs().lastStatus === 'FAILED') {
      <qx-icon name="alert" [size]="13" />
    }
    {{ runs().runCount || 'None' }}
  </button>`,
  styles: `
    :host {
      display: inline-flex;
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
export class WorkflowRunsButtonComponent {
  protected readonly actions = inject(WorkflowRowActions);
  private readonly store = inject(WorkflowStore);

  readonly workflow = input.required<WorkflowSummary>();

  /**
   * The template reads the count and the last status without a check, so the store has to answer
   * with statistics even for a workflow that never ran. A count of 0 is shown as "None".
   */
  protected readonly runs = computed(() => this.store.statsFor(this.workflow().id));
  /**
   * One wording for both the tooltip and the accessible name.
   */
  protected readonly summary = computed(() => runSummary(this.runs()));
}
