import { setTimeout as delay } from 'node:timers/promises';

import { startProcess } from '#node/processes/start-process';
import { WORKER_OPS } from '#shared/worker-calls/operations';

// This file is a worker's program.
// oxlint-disable-next-line no-restricted-imports
import { runWorker, type WorkerHandlers } from '../../workers/runtime/run-worker';

// The program of the workers in the tests of the pool.

const cancelled: string[] = [];

/** No test asks for the others. */
const others = {} as WorkerHandlers<'pdf'>;

runWorker<'pdf'>({
  ...others,
  /** Tells who it is, and answers after a moment. */
  [WORKER_OPS.pdf.extract]: async ({ filePath }, { progress }) => {
    progress('started', process.pid);
    await delay(100);
    return { text: filePath, pages: process.pid, info: null };
  },
  /** Shows signs of life for a while, then falls silent until somebody stops it. */
  [WORKER_OPS.pdf.render]: async ({ maxPages = 0 }, { progress, signal }) => {
    signal.onabort = () => cancelled.push(signal.reason.message);
    for (let sign = 1; sign <= maxPages; sign++) {
      await delay(100);
      progress(`page ${sign}`);
    }
    await delay(60_000, undefined, { signal });
    return { pageCount: maxPages, images: [] };
  },
  [WORKER_OPS.document.extractDocxFromBase64]: () => ({ text: cancelled.join(', ') }),
  /** Runs a process that ignores requests to end, until somebody stops it. */
  async [WORKER_OPS.document.extractXlsxFromBase64](_payload, { progress, signal }) {
    const command = "trap '' TERM; while :; do sleep 1; done > /dev/null 2>&1";
    const { pid, outcome } = startProcess(command, { cwd: '/', label: 'test', signal });
    progress('started', pid);
    await outcome;
    return { text: '' };
  },
  [WORKER_OPS.document.extractDocx]: () => {
    throw new Error('This is no document.');
  },
  [WORKER_OPS.document.extractXlsx]: () => process.exit(7),
  [WORKER_OPS.document.extractPptx]: () => {
    for (;;);
  },
});
