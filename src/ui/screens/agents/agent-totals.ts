import { Component, computed, inject } from '@angular/core';

import { AgentActions } from './agent-actions';
import { formatTokens } from './agent-texts';
import { AgentView } from './agent-view';

/** What all agents did together. */
@Component({
  selector: 'qx-agent-totals',
  host: { class: 'qx-card' },
  template: `
    <dl>
      @let totals = view.totals();
      <div>
        <dt>Total Runs</dt>
        <dd>{{ totals.runs.toLocaleString() }}</dd>
      </div>
      <div>
        <dt>Tokens Used</dt>
        <dd>{{ tokens() }}</dd>
      </div>
      <div>
        <dt>Total Errors</dt>
        <dd [class.danger]="totals.errors > 0">
          {{ totals.errors.toLocaleString() }}
          @if (totals.errors > 0) {
            <button
              type="button"
              class="qx-button qx-button-ghost qx-button-small"
              aria-label="Clear the error history of all agents"
              [attr.aria-disabled]="actions.clearingErrors()"
              (click)="actions.clearErrorHistory()"
            >
              Clear
            </button>
          }
        </dd>
      </div>
      <div>
        <dt>Rate Limits</dt>
        <dd [class.warning]="totals.rateLimits > 0">{{ totals.rateLimits.toLocaleString() }}</dd>
      </div>
    </dl>
  `,
  styles: `
    :host {
      display: block;
      flex: none;
      margin-bottom: var(--qx-space-4);
      padding: var(--qx-space-3) 0;
    }

    dl {
      display: grid;
      grid-template-columns: repeat(4, 1fr);
      margin: 0;
    }

    div {
      position: relative;
      padding-inline: var(--qx-space-4);
    }

    div + div {
      border-inline-start: 1px solid var(--qx-border);
    }

    dt {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    dd {
      margin: 0;
      font-size: var(--qx-type-heading);
      font-weight: 600;
      font-variant-numeric: tabular-nums;
      line-height: 1.3;
      letter-spacing: -0.02em;
    }

    .danger {
      color: var(--qx-danger);
    }

    .warning {
      color: var(--qx-warning);
    }

    button {
      position: absolute;
      inset: 0 var(--qx-space-2) auto auto;
    }
  `,
})
export class AgentTotalsComponent {
  protected readonly view = inject(AgentView);
  protected readonly actions = inject(AgentActions);

  protected readonly tokens = computed(() => formatTokens(this.view.totals().tokensTotal));
}
