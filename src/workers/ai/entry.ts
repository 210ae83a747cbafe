/*
 * Starts the worker that serves the AI operations when loaded.
 */
import { runWorker } from '../runtime/run-worker';
import { aiOperations } from './operations';

runWorker(aiOperations);
