/*
 * Maps the name of each build call to the handler that `runWorker` is given for it.
 */
import type { WorkerHandlers } from '../runtime/run-worker';
import { detectAdapter } from './detect-adapter';
import { verifyBuild } from './verify-build';

export const buildOperations: WorkerHandlers<'build'> = {
  'build:verify': verifyBuild,
  'build:detectAdapter': detectAdapter,
};
