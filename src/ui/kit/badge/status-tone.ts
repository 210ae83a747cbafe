/** Statuses of runs, steps and services by the colour that says how it went. */
const statuses = {
  success: ['COMPLETED', 'SUCCEEDED', 'UP', 'APPROVED', 'ENABLED', 'ACTIVE', 'INDEXED'],
  danger: ['FAILED', 'DOWN', 'ERROR', 'REJECTED'],
  warning: [
    'BLOCKED',
    'PAUSED',
    'PAUSED_SCHEDULE',
    'WARN',
    'DEGRADED',
    'EXPIRED',
    'REINDEX_REQUIRED',
  ],
  off: ['DISABLED', 'INACTIVE'],
  muted: ['QUEUED', 'CREATED', 'PENDING', 'CANCELLED', 'SKIPPED', 'NOT_INDEXED'],
};

const tones = new Map(
  Object.entries(statuses).flatMap(([tone, names]) => names.map((name) => [name, tone])),
);

/** The name of the status's colour. What is neither good nor bad yet is "info". */
export function statusTone(status: string): string {
  return tones.get(status.toUpperCase()) ?? 'info';
}

/** The colour of a status as a shape: in a chart, a ring or a dot. */
export const statusColor = (status: string): string => `var(--qx-data-${statusTone(status)})`;
