import type { RunClock } from '../../human-work/run-clock';

/** How long work that outlived its time may go on before the run stops waiting for it. */
export const ABANDONED_SETTLE_GRACE_MS = 10_000;

/**
 * Settles as the promise does, or fails with the message when so much time was worked first. The
 * work itself goes on: `onTimeout` is the place to ask it to stop.
 */
export function withTimeout<Result>(
  promise: Promise<Result>,
  clock: RunClock,
  ms: number,
  message: string,
  onTimeout?: () => void,
): Promise<Result> {
  const { promise: late, reject } = Promise.withResolvers<never>();
  const clear = clock.after(ms, () => {
    onTimeout?.();
    reject(new Error(message));
  });
  return Promise.race([promise, late]).finally(clear);
}

/** Whether the promise settles within the time, however it ends. */
export async function settleWithin(promise: Promise<unknown>, ms: number): Promise<boolean> {
  const settled = promise.then(
    () => true,
    () => true,
  );
  const { promise: late, resolve } = Promise.withResolvers<boolean>();
  const timer = setTimeout(resolve, ms, false).unref();
  return Promise.race([settled, late]).finally(() => clearTimeout(timer));
}
