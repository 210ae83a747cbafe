/** How long a database gets to connect, and to answer. */
export const QUERY_TIMEOUT_MS = 30_000;

export class DatabaseQueryCancelledError extends Error {
  override readonly name = 'DatabaseQueryCancelledError';
  readonly code = 'DATABASE_QUERY_CANCELLED';

  constructor() {
    super(
      'The query was cancelled before it finished, and nothing was changed. Refresh to run it again.',
    );
  }
}

export class DatabaseQueryTimeoutError extends Error {
  override readonly name = 'DatabaseQueryTimeoutError';
  readonly code = 'DATABASE_QUERY_TIMEOUT';

  constructor(engine: string, timeoutMs: number) {
    const seconds = Math.round(timeoutMs / 100) / 10;
    super(
      `The ${engine} query did not finish within ${seconds} seconds, so it was stopped. Narrow it — filter with WHERE, bound any recursive CTE, aggregate in the query, or add an index — and try again.`,
    );
  }
}

/** Whether a query was stopped from here, rather than refused by the database. */
export const isQueryInterruption = (error: unknown): boolean =>
  error instanceof DatabaseQueryCancelledError || error instanceof DatabaseQueryTimeoutError;

interface Limits<Result> {
  readonly signal?: AbortSignal;
  /** The failure when the time is over. */
  readonly tooLate: (timeoutMs: number) => Error;
  readonly timeoutMs?: number;
  /** Gets a result that comes when nobody waits for it any more. */
  readonly onLate?: (result: Result) => void;
}

/** Ends as the work does, or fails as soon as the signal fires or the time is over. */
export async function unlessInterrupted<Result>(
  work: Promise<Result>,
  { signal, tooLate, timeoutMs = QUERY_TIMEOUT_MS, onLate }: Limits<Result>,
): Promise<Result> {
  const { promise: interrupted, reject } = Promise.withResolvers<never>();
  let waiting = true;
  const interrupt = (reason: Error) => {
    waiting = false;
    reject(reason);
  };
  const cancel = () => interrupt(new DatabaseQueryCancelledError());
  const timer = setTimeout(() => interrupt(tooLate(timeoutMs)), timeoutMs);
  if (signal?.aborted) cancel();
  else signal?.addEventListener('abort', cancel, { once: true });
  work.then(
    (result) => waiting || onLate?.(result),
    () => {},
  );
  try {
    return await Promise.race([interrupted, work]);
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
  }
}
