/** Requests of one task for approval, in the order in which they came. The first one has its turn. */
const queues = new Map<string, (() => void)[]>();

/** Waits until no earlier request of the task is left. False when the signal fires before that. */
export function takeTurn(taskId: string, signal: AbortSignal): Promise<boolean> {
  const waiting = queues.get(taskId);
  if (!waiting) {
    queues.set(taskId, []);
    return Promise.resolve(true);
  }
  return new Promise((resolve) => {
    const start = () => {
      signal.removeEventListener('abort', leave);
      resolve(true);
    };
    const leave = () => {
      waiting.splice(waiting.indexOf(start), 1);
      resolve(false);
    };
    signal.addEventListener('abort', leave, { once: true });
    waiting.push(start);
  });
}

/** Hands the turn to the request that waited longest. */
export function releaseTurn(taskId: string): void {
  const next = queues.get(taskId)?.shift();
  if (next) next();
  else queues.delete(taskId);
}
