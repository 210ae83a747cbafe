/*
 * Runs the window dressing in a worker: a background asks for a cover, its absence removes the one
 * with that id.
 */
import { parentPort } from 'node:worker_threads';

import type { DressingRequest } from './threaded-dressing';
import { createWindowDressing } from './window-dressing';

const dressing = createWindowDressing();
const covers = new Map<number, () => void>();

parentPort?.on('message', ({ id, background }: DressingRequest) => {
  if (background) {
    covers.set(id, dressing.dressNext(background));
    // The id goes back only now, because `ready` in the other thread waits for it.
    void dressing.ready().then(() => parentPort?.postMessage(id));
  } else {
    covers.get(id)?.();
    covers.delete(id);
  }
});
