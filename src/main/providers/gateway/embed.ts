import { serviceName } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { messageOf } from '#shared/errors';
import { WORKER_OPS } from '#shared/worker-calls/operations';
import { WORKER_CALL_CANCELLED, type ResultOf } from '#shared/worker-protocol';

import { createLogger } from '../../core/logger';
import { workerPool } from '../../workers/worker-pool';
import { cancellationOf, type AiGatewayOptions } from './failover';
import { refusalOf } from './refusal';

const OP = WORKER_OPS.ai.embed;
/** A local model may have to be loaded first. */
const TIMEOUT_MS = 300_000;

const log = createLogger('ai-gateway');

/**
 * Has the texts embedded by the first provider that can. All are asked for the same model, because
 * vectors of different models cannot be compared.
 */
export async function embed(
  chain: readonly ResolvedProvider[],
  { taskId, signal }: AiGatewayOptions,
  input: readonly string[],
  model: string,
): Promise<ResultOf<typeof OP>> {
  if (signal?.aborted) throw new Error(WORKER_CALL_CANCELLED);
  let failure = new Error('No AI providers configured');
  for (const provider of chain) {
    const agent = serviceName(provider);
    try {
      const refusal = refusalOf({ ...provider, model }, taskId);
      if (refusal) throw new Error(refusal);
      return await workerPool.call(
        'ai',
        OP,
        { provider, model, input },
        { timeoutMs: TIMEOUT_MS, signal },
      );
    } catch (cause) {
      if (signal?.aborted) throw cancellationOf(signal);
      const reason = messageOf(cause);
      log.warn('Embedding call failed', { agent, model, error: reason });
      failure = new Error(`Embedding request failed for ${agent} model "${model}": ${reason}`, {
        cause,
      });
    }
  }
  throw failure;
}
