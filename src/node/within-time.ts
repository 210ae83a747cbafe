interface TimeLimit {
  readonly ms: number;
  /** What the failure says when the time is over, or that failure itself. */
  readonly timeoutMessage: string | Error;
  readonly signal?: AbortSignal | undefined;
}

/**
 * Gives what the work does, unless its time is over first, or the caller wants no more of it. The
 * work gets a signal that tells it so, and is left to itself when it goes on all the same.
 */
export async function withinTime<Result>(
  { ms, timeoutMessage, signal }: TimeLimit,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const limit = new AbortController();
  const endWork = () =>
    limit.abort(timeoutMessage instanceof Error ? timeoutMessage : new Error(timeoutMessage));
  const timer = setTimeout(endWork, ms).unref();
  const ending = signal ? AbortSignal.any([signal, limit.signal]) : limit.signal;
  try {
    return await unlessAborted(work(ending), ending);
  } finally {
    clearTimeout(timer);
  }
}

/** Gives what the work does, or fails with the signal's reason as soon as that fires. */
export async function unlessAborted<Result>(
  work: Promise<Result>,
  signal: AbortSignal | undefined,
): Promise<Result> {
  const { promise: aborted, reject } = Promise.withResolvers<never>();
  const abort = () => reject(signal?.reason);
  if (signal?.aborted) abort();
  signal?.addEventListener('abort', abort, { once: true });
  try {
    return await Promise.race([aborted, work]);
  } catch (error) {
    // Work that minds the signal may fail first, in words of its own.
    throw signal?.aborted ? signal.reason : error;
  } finally {
    signal?.removeEventListener('abort', abort);
  }
}
