/*
 * Applies the toolchain path, then starts the worker that serves the git operations.
 */
import { applyToolchainPath } from '#node/toolchains/toolchain-path';

import { runWorker } from '../runtime/run-worker';
import { gitOperations } from './operations';

applyToolchainPath();
runWorker(gitOperations);
