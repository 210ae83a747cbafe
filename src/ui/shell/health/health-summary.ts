import type { HealthState, SystemHealth } from '#shared/channels/metrics';

import type { IconName } from '../../kit/icon/icons';

interface HealthRow {
  readonly key: keyof SystemHealth;
  readonly label: string;
  readonly icon: IconName;
}

export const HEALTH_ROWS: readonly HealthRow[] = [
  { key: 'database', label: 'Database', icon: 'logs' },
  { key: 'scheduler', label: 'Scheduler', icon: 'scheduler' },
  { key: 'providers', label: 'Providers', icon: 'providers' },
  { key: 'workers', label: 'Workers', icon: 'bolt' },
  { key: 'mcpServers', label: 'MCP Servers', icon: 'puzzle' },
];

export type Severity = HealthState | 'pending';

const verdicts: Readonly<Record<Severity, { readonly headline: string; readonly color: string }>> =
  {
    down: { headline: 'System issues detected', color: 'var(--qx-danger)' },
    degraded: { headline: 'Some systems degraded', color: 'var(--qx-warning)' },
    up: { headline: 'All systems operational', color: 'var(--qx-success)' },
    pending: { headline: 'Checking system health…', color: 'var(--qx-text-muted)' },
  };

/** The worst state of all parts, those without a row of their own included. */
export function severityOf(health: SystemHealth | null): Severity {
  if (!health) return 'pending';
  const states = Object.values(health);
  return (['down', 'degraded'] as const).find((state) => states.includes(state)) ?? 'up';
}

export function healthVerdict(isOnline: boolean, health: SystemHealth | null) {
  if (!isOnline) return { headline: 'Connection unavailable', color: 'var(--qx-warning)' };
  return verdicts[severityOf(health)];
}
