/**
 * Waits so many milliseconds, or until the signal fires. Answers whether the signal ended it, and
 * never fails. It does not keep the application from quitting.
 */
export function cancellableSleep(ms: number, signal?: AbortSignal): Promise<boolean> {
  return new Promise((resolve) => {
    if (signal?.aborted) return resolve(true);
    const end = (aborted: boolean) => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', abort);
      resolve(aborted);
    };
    const abort = () => end(true);
    const timer = setTimeout(end, ms, false).unref();
    signal?.addEventListener('abort', abort, { once: true });
  });
}
