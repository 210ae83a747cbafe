import { join } from 'node:path';
import { Worker } from 'node:worker_threads';

import type { TextWork } from '#shared/text-work';

import { desktop } from '../../../desktop/desktop';

/** Does a piece of work in a thread of its own, which leaves the windows their answers meanwhile. */
export function workOnTexts<Job extends keyof TextWork>(
  job: Job,
  ...input: Parameters<TextWork[Job]>
): Promise<ReturnType<TextWork[Job]>> {
  const { promise, resolve, reject } = Promise.withResolvers<ReturnType<TextWork[Job]>>();
  const program = join(desktop().app.folder, 'dist/app/workers/text.js');
  new Worker(program, { workerData: { job, input } })
    .once('message', resolve)
    .once('error', reject)
    .once('exit', () => reject(new Error('Orvane stopped working on these files. Try again.')))
    .unref();
  return promise;
}
