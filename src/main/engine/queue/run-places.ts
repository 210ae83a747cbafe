import { CONCURRENCY } from '#shared/engine-defaults';

import { createLogger } from '../../core/logger';
import { workerFleetService } from '../../worker-fleet/worker-fleet-service';

const HEARTBEAT_INTERVAL_MS = 10_000;

const log = createLogger('task-queue');

interface Place {
  readonly leaseId: string;
  readonly heartbeat: NodeJS.Timeout;
}

interface Returning {
  readonly taskId: string;
  readonly capabilities: readonly string[];
  start(): void;
}

/** The places in which runs work, each with its lease of a worker. */
export class RunPlaces {
  readonly #taken = new Map<string, Place>();
  /** The runs that have waited for people and want to go on, in the order in which they came. */
  readonly #returning = new Set<Returning>();

  get isFull(): boolean {
    return this.#taken.size >= CONCURRENCY.maxConcurrentTasks;
  }

  /** False when there is no place now, or no worker. */
  take(taskId: string, capabilities: readonly string[]): boolean {
    if (this.isFull) return false;
    const lease = workerFleetService.acquire(taskId, capabilities);
    if (!lease) return false;
    const heartbeat = setInterval(keepLease, HEARTBEAT_INTERVAL_MS, lease.id).unref();
    this.#taken.set(taskId, { leaseId: lease.id, heartbeat });
    return true;
  }

  /** `error` says why the task failed, if it did. */
  leave(taskId: string, error: string | null = null): void {
    const place = this.#taken.get(taskId);
    if (!place) return;
    this.#taken.delete(taskId);
    const { leaseId, heartbeat } = place;
    clearInterval(heartbeat);
    try {
      workerFleetService.complete(leaseId, error === null ? 'completed' : 'failed', error);
    } catch (failure) {
      log.error('Could not finalize worker lease', { taskId, leaseId, error: failure });
    }
  }

  /** Resolves when `letReturn` has found a place for the run, or when the run ends. */
  takeAgain(taskId: string, capabilities: readonly string[], signal: AbortSignal): Promise<void> {
    return new Promise((resolve) => {
      const returning = { taskId, capabilities, start: () => end() };
      const end = () => {
        this.#returning.delete(returning);
        signal.removeEventListener('abort', end);
        resolve();
      };
      if (signal.aborted) return resolve();
      signal.addEventListener('abort', end);
      this.#returning.add(returning);
    });
  }

  /** Lets those go on who have begun already, before others begin. */
  letReturn(): void {
    for (const { taskId, capabilities, start } of this.#returning) {
      if (workerFleetService.canRun(capabilities) && this.take(taskId, capabilities)) start();
    }
  }
}

function keepLease(leaseId: string): void {
  try {
    workerFleetService.heartbeat(leaseId);
  } catch (error) {
    log.warn('Could not renew a worker lease', { leaseId, error });
  }
}
