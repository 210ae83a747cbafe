/*
 * Lays out the figures of one agent as a definition list, label above value. The parent passes the
 * name, which is read out as the label of the group, and the stats, from which the list is
 * computed again when they change.
 */
import { Component, computed, input } from '@angular/core';

import type { ProviderStats } from '#shared/records/provider';

import { errorRate, formatTokens } from './agent-texts';

/** How much an agent worked, in one line of figures. Those that are zero stay away. */
@Component({
  selector: 'qx-agent-usage',
  host: { role: 'group', '[attr.aria-label]': "'Usage for ' + label()" },
  template: `
    <dl>
      @for (figure of figures(); track figure.label) {
        <div>
          <dt>{{ figure.label }}</dt>
          <dd>{{ figure.value }}</dd>
        </div>
      }
    </dl>
  `,
  styles: `
    dl {
      display: grid;
      grid-template-columns: repeat(6, minmax(max-content, 1fr));
      gap: var(--qx-space-2);
      margin: 0;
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
  `,
})
export class AgentUsageComponent {
  /** The agent's name. */
  readonly label = input.required<string>();
  readonly stats = input.required<ProviderStats>();

  protected readonly figures = computed(() => {
    const { runs, errors, rateLimits, tokensTotal, tokensInput, tokensOutput } = this.stats();
    // Six entries match the six grid columns, and a dropped one lets the later ones move up. The
    // error rate needs both runs and errors: 0 runs with 1 error gives 0 and hides it, while 2
    // runs with 8 errors count as 8 and show 80 percent.
    return [
      { label: 'Runs', count: runs, value: runs.toLocaleString() },
      { label: 'Tokens', count: tokensTotal, value: formatTokens(tokensTotal) },
      { label: 'Input', count: tokensInput, value: formatTokens(tokensInput) },
      { label: 'Output', count: tokensOutput, value: formatTokens(tokensOutput) },
      { label: 'Rate limits', count: rateLimits, value: rateLimits.toLocaleString() },
      { label: 'Error rate', count: runs && errors, value: errorRate({ runs, errors }) },
    ].filter(({ count }) => count > 0);
  });
}
