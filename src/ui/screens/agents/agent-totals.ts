/*
 * Shows what the agents did in sum as a row of short texts, coloured for rate limits and errors.
 * The numbers come from the totals signal of AgentView, so the row follows whenever new stats
 * arrive there. While the error total is above zero a button joins the row and hands the clearing
 * to AgentActions.
 */
import { Component, computed, inject } from '@angular/core';

import { counted } from '#shared/text/counted';

import { AgentActions } from './agent-actions';
import { formatTokens } from './agent-texts';
import { AgentView } from './agent-view';

/** What all agents did together, as far as they did anything. */
@Component({
  selector: 'qx-agent-totals',
  host: { role: 'group', 'aria-label': 'Activity of all agents' },
  template: `
    @for (figure of figures(); track figure.text) {
      <span [class]="figure.tone">{{ figure.text }}</span>
    }
    @if (view.totals().errors > 0) {
      <button
        type="button"
        class="qx-button qx-button-ghost qx-button-small"
        aria-label="Clear the error history of all agents"
        [attr.aria-disabled]="actions.clearingErrors()"
        (click)="actions.clearErrorHistory()"
      >
        Clear errors
      </button>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      justify-content: end;
      gap: 0 var(--qx-space-4);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-variant-numeric: tabular-nums;
    }

    .danger {
      color: var(--qx-danger);
    }

    .warning {
      color: var(--qx-warning);
    }

    button {
      margin-inline-start: calc(-1 * var(--qx-space-2));
    }
  `,
})
export class AgentTotalsComponent {
  protected readonly view = inject(AgentView);
  protected readonly actions = inject(AgentActions);

  /**
   * Zero figures drop out, so before any stats have loaded the row is empty. Runs 2, tokens 9,
   * rate limits 0 and errors 8 leave three entries. The template tracks by text, which stays
   * distinct because each text carries its own noun.
   */
  protected readonly figures = computed(() => {
    const { runs, tokensTotal, errors, rateLimits } = this.view.totals();
    return [
      { count: runs, text: counted(runs, 'run'), tone: '' },
      { count: tokensTotal, text: `${formatTokens(tokensTotal)} tokens`, tone: '' },
      { count: rateLimits, text: counted(rateLimits, 'rate limit'), tone: 'warning' },
      { count: errors, text: counted(errors, 'error'), tone: 'danger' },
    ].filter(({ count }) => count > 0);
  });
}
