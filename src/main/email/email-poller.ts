import { createLogger } from '../core/logger';
import { emailTriggerRepo } from '../database/repos/email-trigger-repo';
import { emailTriggerService } from './email-trigger-service';

const TICK_MS = 30_000;
/** The most that failures stretch the time between two polls. */
const MAX_BACKOFF = 120;

interface Watch {
  polledAt: number;
  /** Polls in a row that ended with an error. */
  failures: number;
  /** What the trigger was like then. */
  updatedAt: string;
}

const log = createLogger('email-poller');
const watches = new Map<string, Watch>();
let timer: NodeJS.Timeout | undefined;

/** Looks into each mailbox from time to time, and less often while that fails. */
export const emailPoller = {
  start(): void {
    if (timer) return;
    timer = setInterval(tick, TICK_MS);
    log.info('Email poller started');
    tick();
  },

  /**
   * Looks at once into the mailboxes of new and changed triggers: what arrives from now on is new, and
   * the user sees what does not work.
   */
  followChanges(): void {
    if (timer) tick();
  },

  /** Polls that are under way go on to their end. */
  stop(): void {
    clearInterval(timer);
    timer = undefined;
  },
};

export function tick(): void {
  for (const { id, pollSeconds, updatedAt, lastError } of emailTriggerRepo.listEnabled()) {
    let watch = watches.get(id);
    // Whoever has just mended the password should not wait for hours.
    if (watch?.updatedAt !== updatedAt) watch = { polledAt: 0, failures: 0, updatedAt };
    watches.set(id, watch);
    const factor = lastError ? Math.min(2 ** watch.failures, MAX_BACKOFF) : 1;
    const passed = Date.now() - watch.polledAt;
    // The clock may have been set back.
    if (passed >= 0 && passed < pollSeconds * 1000 * factor) continue;
    watch.polledAt = Date.now();
    void poll(id, watch);
  }
}

async function poll(id: string, watch: Watch): Promise<void> {
  try {
    await emailTriggerService.pollOnce(id);
    if (emailTriggerRepo.getRow(id)?.lastError) {
      const failures = ++watch.failures;
      const backoffFactor = Math.min(2 ** failures, MAX_BACKOFF);
      log.warn('Email trigger poll recorded lastError. Backoff increased', {
        id,
        failures,
        backoffFactor,
      });
    } else if (watch.failures > 0) {
      log.info('Email trigger poll succeeded, resetting backoff failures to 0', { id });
      watch.failures = 0;
    }
  } catch (error) {
    log.warn('poll error', { id, error });
  }
}
