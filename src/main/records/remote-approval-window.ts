import { settingsRepo } from '../database/repos/settings-repo';

const DEFAULT_WINDOW_HOURS = 24;
const MAX_WINDOW_HOURS = 168;
const HOUR_MS = 3_600_000;

/** How long to wait for an answer that may come from far away while remote approvals are on. */
export function effectiveDefaultTimeoutMs(defaultMs: number): number {
  if (settingsRepo.get('remoteApprovals.enabled') !== 'true') return defaultMs;
  const stored = Number(settingsRepo.get('remoteApprovals.windowHours'));
  const hours =
    stored >= 1 && stored <= MAX_WINDOW_HOURS ? Math.round(stored) : DEFAULT_WINDOW_HOURS;
  return Math.max(defaultMs, hours * HOUR_MS);
}
