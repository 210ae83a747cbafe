import { createLogger } from '../../core/logger';

const INTERVAL_MS = 5000;
const LONGEST_DELAY_MS = 300_000;
const JITTER = 0.2;

const log = createLogger('webhook-relay');

/** What one poll does, and what becomes of its failure. */
export interface PollWork {
  /** Calls `answered` once the relay has answered; "later" and "never" when it was not even asked. */
  run(answered: () => void): Promise<'later' | 'never' | void>;
  /** Tries to mend the cause. True when the next poll can go on at once. */
  mend(error: unknown): Promise<boolean>;
  /** Takes the failure down for the screens. */
  failed(sentence: string): void;
  describe(error: unknown): string;
}

/** Asks the relay again and again, less often while it does not answer. One poll runs at a time. */
export class RelayPolling {
  readonly #work: PollWork;
  #started = false;
  #timer: NodeJS.Timeout | undefined;
  #inFlight: Promise<void> | undefined;
  #failures = 0;
  #lastLogged = '';
  #justMended = false;

  constructor(work: PollWork) {
    this.#work = work;
  }

  get started(): boolean {
    return this.#started;
  }

  get inFlight(): boolean {
    return this.#inFlight !== undefined;
  }

  start(): void {
    if (this.#started) return;
    this.#started = true;
    this.#forgetFailures();
    this.#schedule(0);
  }

  /** A poll that runs still ends, and none follows it. */
  stop(): void {
    this.#started = false;
    clearTimeout(this.#timer);
    this.#forgetFailures();
  }

  /** Polls, or waits for the poll that runs. It never fails. */
  poll(): Promise<void> {
    return (this.#inFlight ??= this.#poll().then((delay) => {
      this.#inFlight = undefined;
      this.#schedule(delay);
    }));
  }

  async #poll(): Promise<number> {
    try {
      const outcome = await this.#work.run(() => this.#recovered());
      if (outcome === 'never') this.stop();
      return INTERVAL_MS;
    } catch (error) {
      // A cause that comes back at once is left to the pause before the next poll.
      if (!this.#justMended && (await this.#work.mend(error))) {
        this.#forgetFailures();
        this.#justMended = true;
        return 0;
      }
      return this.#afterFailure(this.#work.describe(error));
    }
  }

  #afterFailure(sentence: string): number {
    this.#justMended = false;
    this.#failures++;
    const delay = relayPollDelayMs(this.#failures, Math.random());
    if (sentence !== this.#lastLogged) {
      log.warn('Relay poll temporarily unavailable', { error: sentence, delay });
    } else {
      log.debug('Relay poll retry deferred', { failures: this.#failures, delay });
    }
    this.#lastLogged = sentence;
    try {
      this.#work.failed(sentence);
    } catch (error) {
      // A full disk refuses this as well, and must not end the polling.
      log.debug('The failure of a relay poll could not be noted', { error });
    }
    return delay;
  }

  #recovered(): void {
    if (this.#failures > 0) log.info('Relay polling recovered', { failures: this.#failures });
    this.#forgetFailures();
  }

  #forgetFailures(): void {
    this.#failures = 0;
    this.#lastLogged = '';
    this.#justMended = false;
  }

  #schedule(delay: number): void {
    clearTimeout(this.#timer);
    if (this.#started) this.#timer = setTimeout(() => void this.poll(), delay).unref();
  }
}

/** The pause after so many failures in a row, spread so that not all computers ask at once. */
export function relayPollDelayMs(failures: number, random: number): number {
  const exponent = Math.min(Math.max(failures - 1, 0), 16);
  const base = Math.min(LONGEST_DELAY_MS, INTERVAL_MS * 2 ** exponent);
  const spread = 1 - JITTER + 2 * JITTER * Math.min(Math.max(random, 0), 1);
  return Math.min(LONGEST_DELAY_MS, Math.round(base * spread));
}
