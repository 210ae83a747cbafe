import { withinTime } from '#node/within-time';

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

  constructor(engine: string) {
    const seconds = QUERY_TIMEOUT_MS / 1000;
    super(
      `The ${engine} query did not finish within ${seconds} seconds, so it was stopped. Narrow it — filter with WHERE, bound any recursive CTE, aggregate in the query, or add an index — and try again.`,
    );
  }
}

/** Whether a query was stopped from here, rather than refused by the database. */
export const isQueryInterruption = (error: unknown): boolean =>
  error instanceof DatabaseQueryCancelledError || error instanceof DatabaseQueryTimeoutError;

/** Gives what the work does, unless nobody waits for it any more or the database takes too long. */
export async function unlessInterrupted<Result>(
  work: Promise<Result>,
  timeoutMessage: string | Error,
  signal: AbortSignal | undefined,
): Promise<Result> {
  try {
    return await withinTime({ ms: QUERY_TIMEOUT_MS, timeoutMessage, signal }, () => work);
  } catch (error) {
    throw signal?.aborted && error === signal.reason ? new DatabaseQueryCancelledError() : error;
  }
}
