/*
 * Holds a step back while a provider refuses calls. It sleeps in short pieces until a fixed end
 * time, checks for cancellation in between, and repeats the remaining time in the log and the task
 * message.
 */
import type { WorkflowStep } from '#shared/workflow/definition';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { formatWait, type RateLimitError } from '../../providers/gateway/rate-limit';
import { cancellableSleep } from '../../core/cancellable-sleep';

const NOTICE_INTERVAL_MS = 30_000;
/** With less than this to go, another notice says nothing new. */
const LAST_NOTICE_MS = 5000;

/** Waits until the providers take calls again, and keeps the user informed meanwhile. */
export async function waitForRateLimit(
  { message, retryAfterMs }: RateLimitError,
  { name }: WorkflowStep,
  context: StepContext,
): Promise<void> {
  const { log, signal } = context;
  const say = (wait: string) => context.setTaskMessage?.(`Rate limited - resuming in ~${wait}`);
  const failIfCancelled = () => {
    if (context.isCancelled()) throw new WorkflowCancelledError();
  };

  // Fixed once, so that sleeping a little too long each time does not add up.
  const end = Date.now() + retryAfterMs;
  const wait = formatWait(retryAfterMs);
  log.warn(
    `${message} Pausing ~${wait} before resuming "${name}". This will continue automatically.`,
  );
  say(wait);
  let lastNotice = Date.now();
  for (let left = retryAfterMs; left > 0 && !signal.aborted; left = end - Date.now()) {
    failIfCancelled();
    // A wait of 64 seconds is told again after about 30; after 60 only 4 are left, and nothing is
    // said.
    if (Date.now() - lastNotice >= NOTICE_INTERVAL_MS && left > LAST_NOTICE_MS) {
      lastNotice = Date.now();
      log.info(`Still rate-limited - resuming "${name}" in about ${formatWait(left)}...`);
      say(formatWait(left));
    }
    // At most a second, so isCancelled is asked again soon.
    await cancellableSleep(Math.min(1000, left), signal);
  }
  failIfCancelled();
  context.setTaskMessage?.(null);
  log.info(`Rate-limit window elapsed - resuming "${name}".`);
}
