/*
 * Shows the state of each part of the application next to a few running totals. Both lists are
 * computed from the metrics store and are empty until it has the data for them. Task and cost
 * events lead to a refresh of the system figures, whose new values then flow back through the
 * signals.
 */
import { Component, computed, inject } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';
import type { SystemHealth } from '#shared/channels/metrics';

import { StatusBadgeComponent } from '../../kit/badge/status-badge';
import { IconComponent } from '../../kit/icon/icon';
import { refreshAfter } from '../../services/refresh-after';
import { MetricsStore } from '../../shell/status/metrics-store';
import { ConnectivityCheck } from './connectivity-check';

/**
 * The record type demands a name for every key of `SystemHealth`, so a new part fails to compile
 * until it is named here. The order of the keys is the order of the entries.
 */
const PARTS: Readonly<Record<keyof SystemHealth, string>> = {
  database: 'Database',
  scheduler: 'Scheduler',
  providers: 'Providers',
  workers: 'Workers',
  mcpServers: 'MCP servers',
};

const REFRESH_EVERY_MS = 2000;

/** How the parts of the application are, what it did so far, and whether the outside answers. */
@Component({
  selector: 'qx-home-health',
  imports: [IconComponent, StatusBadgeComponent],
  providers: [ConnectivityCheck],
  host: { class: 'qx-card' },
  templateUrl: './system-health.html',
  styleUrls: ['./section.css', './system-health.css'],
})
export class HomeHealthComponent {
  private readonly metrics = inject(MetricsStore);
  protected readonly check = inject(ConnectivityCheck);

  constructor() {
    // Nobody reports the figures by themselves: calls and tasks change them.
    const { costQualityUpdated, taskUpdated } = IPC_EVENTS;
    // An arrow function, so that `this` is still the component when the refresh runs later.
    refreshAfter([costQualityUpdated, taskUpdated], REFRESH_EVERY_MS, () =>
      this.metrics.refreshSystem(),
    );
  }

  protected readonly healthEntries = computed(() => {
    const health = this.metrics.health();
    if (!health) return [];
    // `Object.keys` is typed as `string[]`, hence the cast. Going through `PARTS` rather than the
    // health record keeps the order fixed and leaves out keys that have no name.
    return (Object.keys(PARTS) as (keyof SystemHealth)[]).map((part) => ({
      name: PARTS[part],
      state: health[part],
    }));
  });
  /**
   * Token total and average duration are rounded before they are formatted: 1234.6 becomes "1,235
   * ms" in an English locale.
   */
  protected readonly figures = computed(() => {
    const system = this.metrics.system();
    if (!system) return [];
    const { tasksExecuted, tasksFailed, queueSize, tokenUsage, averageExecutionTimeMs } = system;
    return [
      { label: 'Tasks executed', value: tasksExecuted.toLocaleString() },
      { label: 'Tasks failed', value: tasksFailed.toLocaleString() },
      { label: 'Queue size', value: queueSize.toLocaleString() },
      { label: 'AI tokens', value: Math.round(tokenUsage.total).toLocaleString() },
      {
        label: 'Avg duration',
        value: `${Math.round(averageExecutionTimeMs).toLocaleString()} ms`,
      },
    ];
  });
}
