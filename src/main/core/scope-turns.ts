/** Lets one at a time through for each scope, in the order of arrival. */
export class ScopeTurns {
  /** Those who wait behind the one whose turn it is. A free scope has no entry. */
  readonly #queues = new Map<string, (() => void)[]>();

  /** Answers true when it is the caller's turn, and false when the signal fired before that. */
  async wait(scope: string, signal?: AbortSignal): Promise<boolean> {
    if (signal?.aborted) return false;
    const queue = this.#queues.get(scope);
    if (!queue) {
      this.#queues.set(scope, []);
      return true;
    }
    const { promise, resolve } = Promise.withResolvers<boolean>();
    const enter = () => resolve(true);
    const leave = () => {
      const place = queue.indexOf(enter);
      if (place >= 0) queue.splice(place, 1);
      resolve(false);
    };
    queue.push(enter);
    signal?.addEventListener('abort', leave, { once: true });
    const isTurn = await promise;
    signal?.removeEventListener('abort', leave);
    if (!isTurn || !signal?.aborted) return isTurn;
    // The run ended between the turn and this line.
    this.release(scope);
    return false;
  }

  /** Ends a turn, which lets the next one through. */
  release(scope: string): void {
    const next = this.#queues.get(scope)?.shift();
    if (next) next();
    else this.#queues.delete(scope);
  }
}
