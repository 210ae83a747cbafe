/*
 * Starts the build worker as soon as it is loaded, with the table of build operations.
 */
import { runWorker } from '../runtime/run-worker';
import { buildOperations } from './operations';

runWorker(buildOperations);
