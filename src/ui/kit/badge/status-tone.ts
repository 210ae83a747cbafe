/** Statuses of runs, steps and services by the colour that says how it went. */
const statuses = {
  success: ['COMPLETED', 'SUCCEEDED', 'UP', 'APPROVED'],
  danger: ['FAILED', 'DOWN', 'ERROR', 'REJECTED'],
  warning: [
    'BLOCKED',
    'CANCELLED',
    'PAUSED',
    'PAUSED_SCHEDULE',
    'SKIPPED',
    'WARN',
    'DEGRADED',
    'EXPIRED',
  ],
  'text-muted': ['QUEUED', 'CREATED', 'PENDING'],
};

const tones = new Map(
  Object.entries(statuses).flatMap(([tone, names]) => names.map((name) => [name, tone])),
);

/** The name of the status's colour. What is neither good nor bad yet is "info". */
export function statusTone(status: string): string {
  return tones.get(status.toUpperCase()) ?? 'info';
}
