import type { EventEmitter } from 'node:events';

import { installProxyDispatcher } from '#node/network/http-dispatcher';
import { configuredProxy, describeProxy } from '#node/network/proxy';
import {
  stopAllProcessTrees,
  trackedProcessTrees,
  watchProcessTrees,
} from '#node/processes/process-trees';
import { messageOf, toError } from '#shared/errors';
import type { WorkerOperation } from '#shared/worker-calls/operations';
import {
  WORKER_CALL_CANCELLED,
  WORKER_CANCEL,
  WORKER_READY,
  type OperationOf,
  type PayloadOf,
  type ResultOf,
  type WorkerCancel,
  type WorkerName,
  type WorkerProcesses,
  type WorkerReply,
  type WorkerRequest,
} from '#shared/worker-protocol';

export interface CallContext {
  /** Tells the caller how far the call is, and starts its time-out afresh. */
  progress(message: string, percent?: number): void;
  /**
   * Fires when nobody waits for the call any more: give it to every request and child process. A
   * call that still goes on after 30 seconds costs the whole worker.
   */
  readonly signal: AbortSignal;
}

export type WorkerHandler<Operation extends WorkerOperation> = (
  payload: PayloadOf<Operation>,
  context: CallContext,
) => ResultOf<Operation> | Promise<ResultOf<Operation>>;

export type WorkerHandlers<Worker extends WorkerName> = {
  readonly [Operation in OperationOf<Worker>]: WorkerHandler<Operation>;
};

/** What the handlers get to end their child processes when the main process is gone. */
const LAST_GRACE_MS = 1000;

const name = process.env['ORVANE_WORKER'];
const label = `[worker:${name ?? 'unknown'}]`;

/**
 * Serves the requests of the main process, side by side, until that process ends this one. A
 * failure outside a request is reported and ends nothing.
 */
export function runWorker<Worker extends WorkerName>(handlers: WorkerHandlers<Worker>): void;
export function runWorker(handlers: { readonly [operation: string]: unknown }): void {
  const underWay = new Map<string, AbortController>();
  const send = (message: WorkerReply | WorkerProcesses): void => {
    if (process.connected) process.send?.(message);
  };

  const serve = async ({ id, type, payload }: WorkerRequest): Promise<void> => {
    const handler = handlers[type];
    if (typeof handler !== 'function') {
      send({ id, ok: false, error: { message: `Unknown worker operation: ${type}` } });
      return;
    }
    const controller = new AbortController();
    underWay.set(id, controller);
    const progress = (message: string, percent?: number) =>
      send({ id, ok: true, progress: true, result: { message, percent } });
    try {
      const result = await handler(payload, { progress, signal: controller.signal });
      send({ id, ok: true, result });
    } catch (error) {
      const { message, stack } = toError(error);
      send({ id, ok: false, error: { message, stack } });
    }
    underWay.delete(id);
  };

  const cancel = (call: AbortController | undefined) =>
    call?.abort(new Error(WORKER_CALL_CANCELLED));

  watchProcessTrees(() => send({ processes: trackedProcessTrees() }));
  // Nobody may be reading what this process writes.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  process.on('unhandledRejection', (error) => report('Unhandled promise rejection:', error));
  process.on('uncaughtException', (error) => report('Uncaught exception:', error?.stack ?? error));
  process.once('disconnect', () => {
    underWay.forEach(cancel);
    const ended = stopAllProcessTrees({ graceMs: LAST_GRACE_MS });
    setTimeout(() => void ended.finally(() => process.exit()), LAST_GRACE_MS);
  });

  void useProxy().then(() => {
    const parent: EventEmitter = process;
    parent.on('message', (message: WorkerRequest | WorkerCancel) => {
      if (message.type === WORKER_CANCEL) cancel(underWay.get(message.id));
      else void serve(message);
    });
    send({ id: WORKER_READY, ok: true, result: { worker: name } });
  });
}

async function useProxy(): Promise<void> {
  const proxy = configuredProxy();
  if (!proxy) return;
  try {
    await installProxyDispatcher();
    process.stdout.write(`${label} Routing HTTP through proxy ${describeProxy(proxy)}\n`);
  } catch (error) {
    report('Proxy dispatcher unavailable:', error);
  }
}

function report(what: string, error: unknown): void {
  const text = messageOf(error);
  process.stderr.write(`${label} ${what} ${text}\n`);
}
