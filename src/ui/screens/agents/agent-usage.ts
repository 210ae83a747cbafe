import { Component, computed, input, output } from '@angular/core';

import type { ProviderStats } from '#shared/records/provider';

import { errorRate, formatTokens } from './agent-texts';

/** How much an agent worked, in one line of figures. */
@Component({
  selector: 'qx-agent-usage',
  host: { role: 'group', '[attr.aria-label]': "'Usage for ' + label()" },
  template: `
    <dl>
      @for (figure of figures(); track figure.label) {
        <div>
          <dt>{{ figure.label }}</dt>
          <dd [class]="figure.tone">
            @if (figure.label === 'Errors' && figure.tone) {
              <button
                type="button"
                [attr.aria-label]="figure.value + ' errors. Click to view error history'"
                (click)="openErrors.emit()"
              >
                {{ figure.value }}
              </button>
            } @else {
              {{ figure.value }}
            }
          </dd>
        </div>
      }
    </dl>
  `,
  styles: `
    dl {
      display: grid;
      grid-template-columns: repeat(7, auto);
      justify-content: space-between;
      gap: var(--qx-space-2);
      margin: 0;
      padding-block: var(--qx-space-2);
      border-block: 1px solid var(--qx-border);
    }

    dt {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-micro);
    }

    dd {
      margin: 0;
      font-size: var(--qx-type-control);
      font-variant-numeric: tabular-nums;
      font-weight: 500;
    }

    .danger {
      color: var(--qx-danger);
    }

    .warning {
      color: var(--qx-warning);
    }

    button {
      padding: 0;
      border: 0;
      background: none;
      color: inherit;
      font: inherit;
      text-decoration: underline;
      text-underline-offset: 0.2em;
      cursor: pointer;
    }
  `,
})
export class AgentUsageComponent {
  /** The agent's name. */
  readonly label = input.required<string>();
  /** None for an agent that has not worked yet. */
  readonly stats = input<ProviderStats>();
  readonly openErrors = output();

  protected readonly figures = computed(() => {
    const stats = this.stats();
    const { runs = 0, errors = 0, rateLimits = 0 } = stats ?? {};
    const warning = rateLimits > 0 ? 'warning' : '';
    return [
      { label: 'Runs', value: runs.toLocaleString() },
      { label: 'Tokens', value: formatTokens(stats?.tokensTotal ?? 0) },
      { label: 'Input', value: formatTokens(stats?.tokensInput ?? 0) },
      { label: 'Output', value: formatTokens(stats?.tokensOutput ?? 0) },
      { label: 'Errors', value: errors.toLocaleString(), tone: errors > 0 ? 'danger' : '' },
      { label: 'Rate Limits', value: rateLimits.toLocaleString(), tone: warning },
      { label: 'Error Rate', value: errorRate({ runs, errors }) },
    ];
  });
}
