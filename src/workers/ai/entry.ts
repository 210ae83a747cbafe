import type { AiCalls } from '#shared/ai/worker-calls';

import { runWorker, type CallContext } from '../runtime/run-worker';
import { aiOperations } from './operations';

/** As methods, the operations may take the payloads as they come from the main process. */
interface Serving<Result> {
  serve(payload: unknown, context: CallContext): Promise<Result>;
}
const handlers: {
  readonly [Operation in keyof AiCalls]: Serving<AiCalls[Operation]['result']>['serve'];
} = aiOperations;

runWorker(handlers);
