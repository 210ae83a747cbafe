import { counted } from '#shared/text/counted';

const WINDOW_MS = 60_000;

export class RateLimitedError extends Error {
  override readonly name = 'RateLimitedError';
  readonly retryAfterSeconds: number;

  constructor(waitMs: number) {
    const seconds = Math.max(1, Math.ceil(waitMs / 1000));
    const [count, unit] = seconds < 60 ? [seconds, 'second'] : [Math.ceil(seconds / 60), 'minute'];
    super(`Too many attempts in a row. Wait ${counted(count, unit)} and try again.`);
    this.retryAfterSeconds = seconds;
  }
}

interface Call {
  readonly at: number;
}

/** Counts the calls of the last 60 seconds by channel. */
export class IpcRateLimiter {
  readonly #calls = new Map<string, Call[]>();

  /**
   * Records a call, or fails when the channel has had its share. Returns a function that gives the
   * place back.
   */
  check(channel: string, limitPerMinute: number): () => void {
    const now = performance.now();
    const recent = this.#of(channel).filter(({ at }) => at > now - WINDOW_MS);
    const [oldest] = recent;
    if (oldest && recent.length >= limitPerMinute) {
      throw new RateLimitedError(oldest.at + WINDOW_MS - now);
    }
    const call = { at: now };
    this.#calls.set(channel, [...recent, call]);
    return () =>
      void this.#calls.set(
        channel,
        this.#of(channel).filter((other) => other !== call),
      );
  }

  /** Forgets all calls. */
  clear(): void {
    this.#calls.clear();
  }

  #of(channel: string): readonly Call[] {
    return this.#calls.get(channel) ?? [];
  }
}
