/*
 * Puts the summary cards, the usage table, the rules editor and the latest decisions on one page.
 * It provides Governance itself, so the components below it share one instance, and unsaved edits
 * end with the page. Loading starts on construction; cards and decisions are computed from the
 * status and stay empty until it arrives.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { PageStateComponent } from '../../../kit/page/page-state';
import { formatDuration, percent, usd } from './amounts';
import { AttributedUsageComponent } from './attributed-usage';
import { ConfigurationEditorComponent } from './configuration-editor';
import { Governance } from './governance';

const MOST_DECISIONS = 6;

/** What AI calls cost this month and how well the work went, with the rules for both. */
@Component({
  selector: 'qx-cost-quality-governance',
  imports: [
    AttributedUsageComponent,
    ConfigurationEditorComponent,
    IconComponent,
    PageStateComponent,
  ],
  providers: [Governance],
  templateUrl: './cost-quality-governance.html',
  styleUrl: './cost-quality-governance.css',
})
export class CostQualityGovernanceComponent {
  protected readonly governance = inject(Governance);
  protected readonly usd = usd;

  protected readonly cards = computed(() => {
    const status = this.governance.status();
    if (!status) return [];
    const { totals, quality, month } = status;
    // Null means that nothing was measured, which differs from a rate of 0. A rate of 0.956 reads
    // "95.6%".
    const rate = (value: number | null) => (value === null ? 'No data' : percent(value, 1));
    return [
      { label: 'Estimated spend', value: usd(totals.estimatedCostUsd), detail: `${month} UTC` },
      {
        label: 'AI usage',
        value: (totals.inputTokens + totals.outputTokens).toLocaleString(),
        detail: `${totals.calls.toLocaleString()} calls · ${totals.unpricedCalls.toLocaleString()} unpriced`,
      },
      {
        label: 'Task success',
        value: rate(quality.successRate),
        detail: `${quality.completedTasks.toLocaleString()} completed · ${quality.failedTasks.toLocaleString()} failed`,
        state: quality.targetState,
      },
      {
        label: 'Build quality',
        value: rate(quality.buildSuccessRate),
        detail: `${formatDuration(quality.averageDurationMs)} average run`,
        state: quality.buildSuccessRate === null ? 'insufficient-data' : quality.targetState,
      },
    ];
  });
  protected readonly decisions = computed(
    () => this.governance.status()?.recentDecisions.slice(0, MOST_DECISIONS) ?? [],
  );

  constructor() {
    // Not awaited, since load catches a failed request itself and puts the message into the error
    // signal.
    void this.governance.load();
  }

  /**
   * Turns a share into a percentage capped at 100: 0.42 gives 42, and 1.3 gives 100.
   */
  protected filled(utilization: number): number {
    return Math.min(100, utilization * 100);
  }
}
