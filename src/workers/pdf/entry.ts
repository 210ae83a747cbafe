import { runWorker } from '../runtime/run-worker';
import { pdfOperations } from './operations';

runWorker(pdfOperations);
