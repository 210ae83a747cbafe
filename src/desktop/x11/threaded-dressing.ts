import { Worker } from 'node:worker_threads';

import type { WindowDressing } from './window-dressing';

export interface DressingRequest {
  readonly id: number;
  /** Without one, the cover of that window goes. */
  readonly background?: string;
}

/**
 * Dresses windows from a thread of its own. The first one opens while this process loads the rest of
 * the program, and would stay white until that is done.
 */
export function dressFromThread(program: string): WindowDressing {
  let thread: Worker | undefined;
  let lastReady: Promise<unknown> | undefined;
  let lastId = 0;
  const start = () => {
    const worker = new Worker(program);
    // Without it a window opens as the browser has it.
    worker.on('error', () => {});
    worker.unref();
    return worker;
  };
  return {
    dressNext(background) {
      const worker = (thread ??= start());
      const id = ++lastId;
      const ask = (request: DressingRequest) => worker.postMessage(request);
      lastReady = new Promise<void>((resolve) => {
        const listen = (watched: number) => {
          if (watched !== id) return;
          worker.off('message', listen);
          resolve();
        };
        worker.on('message', listen);
        worker.once('exit', () => resolve());
      });
      ask({ id, background });
      return () => ask({ id });
    },
    ready: async () => lastReady,
  };
}
