import { parentPort } from 'node:worker_threads';

import type { ThreadCalls, ThreadReply, ThreadRequest } from '#shared/thread-calls';

export type ThreadHandlers<Calls extends ThreadCalls<Calls>> = {
  readonly [Name in keyof Calls]: (
    input: Calls[Name]['input'],
  ) => Calls[Name]['result'] | Promise<Calls[Name]['result']>;
};

/** Serves the calls of the process that this thread belongs to, until that ends the thread. */
export function runThread<Calls extends ThreadCalls<Calls>>(handlers: ThreadHandlers<Calls>): void;
export function runThread(handlers: Readonly<Record<string, (input: unknown) => unknown>>): void {
  const reply = (message: ThreadReply) => parentPort?.postMessage(message);
  parentPort?.on('message', async ({ id, name, input }: ThreadRequest) => {
    try {
      reply({ id, result: await handlers[name]?.(input) });
    } catch (error) {
      // Only the message of an error would arrive by itself.
      const { message = String(error), name: kind, code, errno, syscall } = Object(error);
      reply({ id, failure: { message, name: kind, code, errno, syscall } });
    }
  });
}
