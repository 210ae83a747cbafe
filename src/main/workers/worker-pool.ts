import { setTimeout as delay } from 'node:timers/promises';

import type { WorkerOperation } from '#shared/worker-calls/operations';
import type { OperationOf, PayloadOf, ResultOf, WorkerName } from '#shared/worker-protocol';

import { createLogger } from '../core/logger';
import { isWorkerCrash } from './worker-crash';
import { WorkerHandle } from './worker-handle';
import type { WorkerCallOptions } from './worker-process';

const CRASH_RETRY_DELAY_MS = 200;

const logger = createLogger('worker-pool');

/** The main process's way to its workers. A worker starts with the first call that needs it. */
export class WorkerPool {
  readonly #handles = new Map<WorkerName, WorkerHandle>();

  /**
   * Runs an operation in a worker and answers its result. When the worker dies under the call, a
   * new one gets it once more; `isWorkerCrash` tells whether that died too. Calls that died together
   * get a worker each, so that the one that is to blame takes no other with it again.
   */
  call<Worker extends WorkerName, Operation extends OperationOf<Worker>>(
    worker: Worker,
    type: Operation,
    payload: PayloadOf<Operation>,
    options?: WorkerCallOptions,
  ): Promise<ResultOf<Operation>>;
  async call(
    worker: WorkerName,
    type: WorkerOperation,
    payload: unknown,
    options: WorkerCallOptions = {},
  ): Promise<unknown> {
    let wasShared: boolean;
    try {
      return await this.handle(worker).executeCall(type, payload, options);
    } catch (error) {
      if (!isWorkerCrash(error)) throw error;
      ({ wasShared } = error);
      logger.warn(
        `Worker "${worker}" crashed during call — retrying once on a fresh worker process`,
        { error },
      );
    }
    await delay(CRASH_RETRY_DELAY_MS);
    const handle = this.handle(worker);
    return wasShared
      ? handle.executeAlone(type, payload, options)
      : handle.executeCall(type, payload, options);
  }

  handle(name: WorkerName): WorkerHandle {
    const handle = this.#handles.get(name) ?? new WorkerHandle(name);
    this.#handles.set(name, handle);
    return handle;
  }

  /** The state of every worker that was used since the pool was last emptied. */
  health(): Partial<Record<WorkerName, { healthy: boolean; running: boolean }>> {
    const entries = [...this.#handles].map(([name, { healthy, running }]) => [
      name,
      { healthy, running },
    ]);
    return Object.fromEntries(entries);
  }

  /** Ends one worker and forgets its crashes. The next call starts it again. */
  restart(name: WorkerName): void {
    this.#handles.get(name)?.dispose();
    this.#handles.delete(name);
    logger.info(`Worker "${name}" restarted — will re-spawn on next call`);
  }

  restartAll(): void {
    this.disposeAll();
  }

  /** Ends every worker. Their calls fail. */
  disposeAll(): void {
    for (const handle of this.#handles.values()) handle.dispose();
    this.#handles.clear();
  }
}

export const workerPool = new WorkerPool();
