import { parentPort, workerData } from 'node:worker_threads';

import { computeDiff } from '#shared/text/line-diff';
import type { TextWork } from '#shared/text-work';

import { replaceAll } from './replace-all';
import { search } from './search';

const work: TextWork = {
  search,
  replaceAll,
  compareLines: (original, modified) => computeDiff(original, modified).unified,
};

const { job, input }: { job: keyof TextWork; input: unknown[] } = workerData;
parentPort?.postMessage(Reflect.apply(work[job], undefined, input));
