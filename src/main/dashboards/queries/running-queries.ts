/**
 * The queries that a window can cancel, by the id that it gave them. Another query under the same id
 * takes the place of the one before.
 */
export class RunningQueries {
  readonly #queries = new Map<string, AbortController>();

  /** `scope` names the window. The work is told to end by the signal that it gets. */
  async run<Result>(
    scope: number,
    requestId: string,
    outer: AbortSignal | undefined,
    work: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    const key = keyOf(scope, requestId);
    const query = new AbortController();
    this.#queries.get(key)?.abort();
    this.#queries.set(key, query);
    try {
      return await work(outer ? AbortSignal.any([outer, query.signal]) : query.signal);
    } finally {
      if (this.#queries.get(key) === query) this.#queries.delete(key);
    }
  }

  /** Answers whether there was such a query. */
  cancel(scope: number, requestId: string): boolean {
    const key = keyOf(scope, requestId);
    const query = this.#queries.get(key);
    this.#queries.delete(key);
    query?.abort();
    return query !== undefined;
  }
}

const keyOf = (scope: number, requestId: string) => `${scope}:${requestId}`;
