import { runWorker } from '../runtime/run-worker';

runWorker<'pdf'>({});
