import type { EventEmitter } from 'node:events';

import { installProxyDispatcher } from '#node/network/http-dispatcher';
import { configuredProxy, describeProxy } from '#node/network/proxy';
import {
  WORKER_CALL_CANCELLED,
  WORKER_CANCEL,
  WORKER_READY,
  type PayloadOf,
  type ResultOf,
  type WorkerCancel,
  type WorkerOperation,
  type WorkerReply,
  type WorkerRequest,
} from '#shared/worker-protocol';

export interface CallContext {
  /** Tells the caller how far the call is, and starts its time-out afresh. */
  progress(message: string, percent?: number): void;
  /** Fires when nobody waits for the call any more: give it to every request and child process. */
  readonly signal: AbortSignal;
}

export type WorkerHandlers = {
  readonly [Operation in WorkerOperation]?: (
    payload: PayloadOf<Operation>,
    context: CallContext,
  ) => ResultOf<Operation> | Promise<ResultOf<Operation>>;
};

/** How long an ending worker waits for its handlers to stop what they started. */
const STOP_LIMIT_MS = 1000;

const name = process.env['ORVANE_WORKER'];
const label = `[worker:${name ?? 'unknown'}]`;

/**
 * Serves the requests of the main process, side by side, until that process ends this one. A
 * failure outside a request is reported and ends nothing.
 */
export function runWorker(handlers: WorkerHandlers): void;
export function runWorker(
  handlers: Partial<Record<string, (payload: unknown, context: CallContext) => unknown>>,
): void {
  const underWay = new Map<string, AbortController>();
  let end: (() => void) | undefined;

  const send = (message: WorkerReply): void => {
    if (process.connected && !end) process.send?.(message);
  };

  const serve = async ({ id, type, payload }: WorkerRequest): Promise<void> => {
    const handler = handlers[type];
    if (!handler) {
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
      const { message, stack } = error instanceof Error ? error : new Error(String(error));
      send({ id, ok: false, error: { message, stack } });
    }
    underWay.delete(id);
    if (underWay.size === 0) end?.();
  };

  const cancel = (call: AbortController | undefined) =>
    call?.abort(new Error(WORKER_CALL_CANCELLED));

  /** Child processes of the handlers would outlive this one, so the handlers end them first. */
  const stop = (endProcess: () => void): void => {
    end = endProcess;
    underWay.forEach(cancel);
    if (underWay.size === 0) end();
    else setTimeout(end, STOP_LIMIT_MS);
  };

  // Nobody may be reading what this process writes.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  process.on('unhandledRejection', (error) => report('Unhandled promise rejection:', error));
  process.on('uncaughtException', (error) => report('Uncaught exception:', error?.stack ?? error));
  process.once('SIGTERM', () => stop(() => process.kill(process.pid, 'SIGTERM')));
  process.once('disconnect', () => stop(() => process.exit()));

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
  const text = error instanceof Error ? error.message : String(error);
  process.stderr.write(`${label} ${what} ${text}\n`);
}
