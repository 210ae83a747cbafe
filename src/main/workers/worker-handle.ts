/*
 * Keeps one shared process for a worker name and starts it when a call finds none connected. Calls
 * wait until it is ready and then go to it; a call made alone gets a process of its own. When the
 * shared process ends, its callback clears the field, so the next call starts another. Crashes are
 * counted there too, and too many in a short time make starting fail for a while.
 */
import type { WorkerOperation } from '#shared/worker-calls/operations';
import type { WorkerName } from '#shared/worker-protocol';

import { createLogger } from '../core/logger';
import { WorkerProcess, type WorkerCallOptions } from './worker-process';

const HEARTBEAT_INTERVAL_MS = 30_000;
const MAX_CRASHES_IN_WINDOW = 5;
const CRASH_WINDOW_MS = 60_000;
const CRASH_COOLDOWN_MS = 300_000;

const logger = createLogger('worker-pool');

/** One worker by its name. Its process starts with a call, but not while it keeps crashing. */
export class WorkerHandle {
  readonly name: WorkerName;
  #process: WorkerProcess | undefined;
  /**
   * Held so that `dispose` can reach them. Each leaves the set when its process ends, not when its
   * call does.
   */
  readonly #alone = new Set<WorkerProcess>();
  #healthy = true;
  #heartbeatTimer: NodeJS.Timeout | undefined;
  #crashCount = 0;
  #crashWindowStart = 0;
  #crashCooldownUntil = 0;

  constructor(name: WorkerName) {
    this.name = name;
  }

  /** False from a failure until the next start. */
  get healthy(): boolean {
    return this.#healthy;
  }

  get running(): boolean {
    return this.#process?.connected ?? false;
  }

  /** Sends one request, without a second attempt. */
  async executeCall(
    type: WorkerOperation,
    payload: unknown,
    options: WorkerCallOptions,
  ): Promise<unknown> {
    const worker = await this.ensureReady();
    return worker.call(type, payload, options);
  }

  /** The same in a process that has no other call, and whose crash counts for nobody else. */
  async executeAlone(
    type: WorkerOperation,
    payload: unknown,
    options: WorkerCallOptions,
  ): Promise<unknown> {
    const worker = new WorkerProcess(this.name, () => this.#alone.delete(worker));
    this.#alone.add(worker);
    try {
      // Inside the `try`, so a process that fails to get ready is dismissed as well.
      await worker.ready;
      return await worker.call(type, payload, options);
    } finally {
      worker.dismiss(new Error('The call has ended.'));
    }
  }

  /** The running process; callers that arrive while it starts share the start. */
  async ensureReady(): Promise<WorkerProcess> {
    const worker = this.#process?.connected ? this.#process : this.#start();
    await worker.ready;
    return worker;
  }

  dispose(): void {
    const reason = new Error('Worker pool shutting down');
    this.#process?.dismiss(reason);
    for (const worker of this.#alone) worker.dismiss(reason);
  }

  #start(): WorkerProcess {
    // Rounded up, so the last half second reads as 1s rather than 0s.
    const wait = this.#crashCooldownUntil - Date.now();
    if (wait > 0) {
      const seconds = Math.ceil(wait / 1000);
      throw new Error(`Worker "${this.name}" is in crash-loop cooldown — retry in ${seconds}s`);
    }
    const worker = new WorkerProcess(this.name, (crashed) => {
      // Counted before the check below, so the crash of a process that was already replaced counts
      // too.
      if (crashed) this.#recordCrash();
      // A process that ends late must not clear the one that took its place.
      if (this.#process !== worker) return;
      this.#process = undefined;
      this.#healthy = false;
      clearInterval(this.#heartbeatTimer);
    });
    this.#process = worker;
    this.#healthy = true;
    // The process before may not have reported its end yet, and its timer would go on beside the
    // new one.
    clearInterval(this.#heartbeatTimer);
    this.#heartbeatTimer = setInterval(() => this.#checkLiveness(), HEARTBEAT_INTERVAL_MS).unref();
    return worker;
  }

  #checkLiveness(): void {
    // Warns only on the change from healthy, not at each later check.
    if (this.#healthy && !this.running) {
      logger.warn(`worker "${this.name}" liveness check failed — marking unhealthy`);
    }
    this.#healthy = this.running;
  }

  #recordCrash(): void {
    const now = Date.now();
    // The window starts with its first crash and does not slide. Crashes at 0, 15, 30, 45 and 60
    // seconds make five and start the cooldown; had the last come at 61, it would have opened a
    // new window with a count of 1.
    if (now - this.#crashWindowStart > CRASH_WINDOW_MS) {
      this.#crashWindowStart = now;
      this.#crashCount = 0;
    }
    this.#crashCount++;
    if (this.#crashCount < MAX_CRASHES_IN_WINDOW) return;
    // The cooldown is longer than the window, so the first crash after it counts from 1 again.
    this.#crashCooldownUntil = now + CRASH_COOLDOWN_MS;
    logger.error(
      `worker "${this.name}" crashed ${this.#crashCount} times in 60s — entering 5min cooldown`,
    );
  }
}
