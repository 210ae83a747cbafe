import { join } from 'node:path';
import { Worker } from 'node:worker_threads';

import type { ThreadCalls, ThreadReply, ThreadRequest } from '#shared/thread-calls';

import { desktopIfAny } from '../../desktop/desktop';

const DEFAULT_TIMEOUT_MS = 30_000;

interface PendingCall {
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
}

/**
 * A program of `src/workers` in a thread of this process, for short work that would hold up the main
 * loop. The thread starts with the first call. One that is stuck in a call is ended, and the next
 * call starts another.
 */
export class WorkThread<Calls extends ThreadCalls<Calls>> {
  readonly #program: string;
  readonly #pending = new Map<number, PendingCall>();
  #worker: Worker | undefined;
  #lastId = 0;

  constructor(program: string) {
    this.#program = program;
  }

  call<Name extends Extract<keyof Calls, string>>(
    name: Name,
    input: Calls[Name]['input'],
    options?: { readonly timeoutMs?: number },
  ): Promise<Calls[Name]['result']>;
  async call(
    name: string,
    input: unknown,
    { timeoutMs = DEFAULT_TIMEOUT_MS } = {},
  ): Promise<unknown> {
    const worker = (this.#worker ??= this.#start());
    const id = ++this.#lastId;
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    this.#pending.set(id, { resolve, reject });
    const limit = timeoutMs === 1000 ? 'a second' : `${timeoutMs / 1000} seconds`;
    const tooLate = new Error(`This took longer than ${limit} and was stopped.`);
    const timer = setTimeout(() => this.end(tooLate), timeoutMs);
    try {
      worker.postMessage({ id, name, input } satisfies ThreadRequest);
      return await promise;
    } finally {
      clearTimeout(timer);
      this.#pending.delete(id);
    }
  }

  /** Ends the thread; calls under way fail with the reason. */
  end(reason = new Error('Orvane is closing.')): void {
    void this.#worker?.terminate();
    this.#forget(this.#worker, reason);
  }

  #start(): Worker {
    const folder = desktopIfAny()?.app.folder ?? process.cwd();
    const worker = new Worker(join(folder, 'dist/app/workers', `${this.#program}.js`));
    // Nothing waits for an idle thread when the process ends.
    worker.unref();
    worker.on('message', (reply: ThreadReply) => {
      const call = this.#pending.get(reply.id);
      if (!reply.failure) call?.resolve(reply.result);
      else call?.reject(Object.assign(new Error(reply.failure.message), reply.failure));
    });
    worker.on('error', (error) => this.#forget(worker, error));
    worker.on('exit', () => this.#forget(worker, new Error('The work broke off. Try again.')));
    return worker;
  }

  #forget(worker: Worker | undefined, reason: Error): void {
    if (this.#worker !== worker) return;
    this.#worker = undefined;
    for (const { reject } of this.#pending.values()) reject(reason);
    this.#pending.clear();
  }
}
