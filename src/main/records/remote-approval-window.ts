import { settingsRepo } from '../database/repos/settings-repo';

const DEFAULT_WINDOW_HOURS = 24;
const MAX_WINDOW_HOURS = 168;
const HOUR_MS = 3_600_000;

/** Whether the user can answer what runs ask from elsewhere, too. */
export const remoteApprovalsEnabled = (): boolean =>
  settingsRepo.get('remoteApprovals.enabled') === 'true';

/** How many hours a request waits for an answer from elsewhere. */
export function remoteWindowHours(): number {
  const stored = Number(settingsRepo.get('remoteApprovals.windowHours'));
  return stored >= 1 && stored <= MAX_WINDOW_HOURS ? Math.round(stored) : DEFAULT_WINDOW_HOURS;
}

/** How long to wait for an answer that may come from far away while remote approvals are on. */
export const effectiveDefaultTimeoutMs = (defaultMs: number): number =>
  remoteApprovalsEnabled() ? Math.max(defaultMs, remoteWindowHours() * HOUR_MS) : defaultMs;
