/** How long work that outlived its time may go on before the run stops waiting for it. */
export const ABANDONED_SETTLE_GRACE_MS = 10_000;

/**
 * Settles as the promise does, or fails with the message when the time is over first. The work
 * itself goes on: `onTimeout` is the place to ask it to stop.
 */
export function withTimeout<Result>(
  promise: Promise<Result>,
  ms: number,
  message: string,
  onTimeout?: () => void,
): Promise<Result> {
  const { promise: late, reject } = Promise.withResolvers<never>();
  const timer = longTimeout(() => {
    onTimeout?.();
    reject(new Error(message));
  }, ms);
  return Promise.race([promise, late]).finally(timer.clear);
}

/** Whether the promise settles within the time, however it ends. */
export async function settleWithin(promise: Promise<unknown>, ms: number): Promise<boolean> {
  const settled = promise.then(
    () => true,
    () => true,
  );
  const { promise: late, resolve } = Promise.withResolvers<boolean>();
  const timer = longTimeout(() => resolve(false), ms);
  return Promise.race([settled, late]).finally(timer.clear);
}

/** Timers take 31 bits of milliseconds. More than that, and they would fire at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

function longTimeout(callback: () => void, ms: number): { clear: () => void } {
  const timer = setTimeout(callback, Math.min(ms, LONGEST_TIMER_MS)).unref();
  return { clear: () => clearTimeout(timer) };
}
