import { ENGINE_DEFAULTS } from '#shared/engine-defaults';

/** Keeps steps that failed together from trying again together. */
const RETRY_JITTER_RATIO = 0.2;

/** The milliseconds to wait before an attempt; the first one has the index 0. */
export function backoffForAttempt(attempt: number, random = Math.random()): number {
  const waits: readonly number[] = ENGINE_DEFAULTS.retryBackoffMs;
  const base = waits[attempt] ?? waits.at(-1) ?? 30_000;
  return Math.round(base * (1 + Math.min(Math.max(random, 0), 1) * RETRY_JITTER_RATIO));
}
