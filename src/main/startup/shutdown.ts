/*
 * Runs the stop steps, ends child processes, closes the database and, in graceful mode, flushes
 * the log. The stop functions are all called in list order before anything is awaited, and a step
 * that throws is logged without holding up the others.
 */
import { setTimeout as delay } from 'node:timers/promises';

import {
  killAllProcessTreesNow,
  stopAllProcessTrees,
  trackedProcessTrees,
} from '#node/processes/process-trees';

import { desktop } from '../../desktop/desktop';
import { createLogger, flushLogger } from '../core/logger';
import { closeDatabase } from '../database/client';
import { STOP_STEPS } from './services';

const logger = createLogger('main');

/** After this long the process ends whatever remains. */
export const SHUTDOWN_DEADLINE_MS = 4000;
const CONNECTIONS_LIMIT_MS = 1500;
const PROCESS_GRACE_MS = 1000;
const LOG_LIMIT_MS = 400;

let begun = false;

/**
 * Stops every service, once. The immediate mode waits for nothing, because the system ends the
 * process itself; should it not, the deadline does.
 */
export async function shutdown(mode: 'graceful' | 'immediate' = 'graceful'): Promise<void> {
  if (begun) return;
  begun = true;
  logger.info('Stopping services', { mode, childProcessTrees: trackedProcessTrees().length });
  if (mode === 'immediate') setTimeout(endNow, SHUTDOWN_DEADLINE_MS).unref();

  // A synchronous throw ends in attempt and a rejected promise in allSettled, so this never
  // rejects.
  const closing = Promise.allSettled(STOP_STEPS.map(([label, stop]) => attempt(label, stop)));
  if (mode === 'graceful') {
    // Both waits run side by side: if the process trees keep to their 1000 ms, this takes at most
    // about 1500 ms, and 1900 ms with the log, well under the deadline of 4000 ms.
    await Promise.allSettled([
      Promise.race([closing, delay(CONNECTIONS_LIMIT_MS, undefined, { ref: false })]),
      stopAllProcessTrees({ graceMs: PROCESS_GRACE_MS }),
    ]);
  }
  attempt('child process trees', killAllProcessTreesNow);
  attempt('database', closeDatabase);
  if (mode === 'graceful') await flushLogger(LOG_LIMIT_MS);
}

function attempt<Result>(step: string, stop: () => Result): Result | undefined {
  try {
    return stop();
  } catch (error) {
    logger.warn('A service failed to stop cleanly during shutdown', { step, error });
    return undefined;
  }
}

function endNow(): void {
  killAllProcessTreesNow();
  desktop().app.exit(0);
}
