import { WORKER_CALL_CANCELLED } from '#shared/worker-protocol';

/** Waits, and fails as soon as the signal fires. It does not keep the application from quitting. */
export function pause(ms: number, signal?: AbortSignal): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const cancel = () => reject(new Error(WORKER_CALL_CANCELLED));
  if (signal?.aborted) cancel();
  const timer = setTimeout(resolve, ms).unref();
  signal?.addEventListener('abort', cancel, { once: true });
  return promise.finally(() => {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
  });
}
