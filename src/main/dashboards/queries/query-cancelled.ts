/** Nobody waits for the data of a widget any more. */
export class QueryCancelledError extends Error {
  override readonly name = 'QueryCancelledError';
  readonly code = 'DASHBOARD_QUERY_CANCELLED';

  constructor() {
    super('Query aborted by caller.');
  }
}

export function assertWanted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new QueryCancelledError();
}
