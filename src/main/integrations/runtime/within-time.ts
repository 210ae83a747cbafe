/** Gives work a signal that ends it when its time is over, or when the caller wants no more of it. */
export async function withinTime<Result>(
  { ms, timeoutMessage, signal }: TimeLimit,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const limit = AbortSignal.timeout(ms);
  try {
    return await work(signal ? AbortSignal.any([signal, limit]) : limit);
  } catch (error) {
    throw limit.aborted && !signal?.aborted ? new Error(timeoutMessage) : error;
  }
}

interface TimeLimit {
  readonly ms: number;
  readonly timeoutMessage: string;
  readonly signal?: AbortSignal | undefined;
}
