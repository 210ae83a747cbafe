/** The wait after a rate limit that names none. */
export const RATE_LIMIT_SHORT_WAIT_MS = 20_000;

/** How long a run waits for a provider that sets no limit of its own. */
export const DEFAULT_RATE_LIMIT_MAX_WAIT_MIN = 10;

/** Asks the caller to pause and to come back, instead of failing its task. */
export class RateLimitError extends Error {
  override readonly name = 'RateLimitError';

  constructor(
    message: string,
    readonly retryAfterMs: number,
  ) {
    super(message);
  }
}

const limitedUntil = new Map<string, number>();

/** Replaces an earlier mark. */
export function markRateLimited(providerId: string, retryAfterMs: number): void {
  if (retryAfterMs > 0) limitedUntil.set(providerId, Date.now() + retryAfterMs);
}

/** When the provider takes calls again, in milliseconds since the epoch, or null when it does now. */
export function rateLimitedUntil(providerId: string): number | null {
  const until = limitedUntil.get(providerId);
  if (until !== undefined && until > Date.now()) return until;
  limitedUntil.delete(providerId);
  return null;
}

/** Forgets the mark of one provider, or of all. */
export function clearRateLimitMarks(providerId?: string): void {
  if (providerId === undefined) limitedUntil.clear();
  else limitedUntil.delete(providerId);
}

/** "45s", "2m" or "2m 5s" */
export function formatWait(ms: number): string {
  const total = Math.ceil(ms / 1000);
  if (total < 60) return `${total}s`;
  const seconds = total % 60;
  const minutes = `${Math.floor(total / 60)}m`;
  return seconds ? `${minutes} ${seconds}s` : minutes;
}
