import { readUsageProgress } from '#shared/ai/chat';
import { saysModelIsGone } from '#shared/ai/failure-class';
import { serviceName } from '#shared/ai/provider-label';
import { isFree } from '#shared/ai/provider-presets';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { messageOf } from '#shared/errors';
import type { OperationOf, PayloadOf, ResultOf } from '#shared/worker-protocol';

import { createLogger } from '../../core/logger';
import { costQualityService } from '../../governance/cost-quality-service';
import { workerPool } from '../../workers/worker-pool';
import type { WorkerCallOptions } from '../../workers/worker-process';
import { providerService } from '../provider-service';
import { operationName, recordAiUsage } from './ai-metrics';
import { acquireSlot } from './provider-throttle';
import { estimateTokens } from './token-budget';

const log = createLogger('ai-gateway');

/** Whatever a model answers. Embeddings and tests of a connection go their own ways. */
export type AiOperation = Exclude<OperationOf<'ai'>, 'ai:embed' | 'ai:testConnection'>;

type FieldsOf<Op extends AiOperation> = Op extends AiOperation
  ? Omit<PayloadOf<Op>, 'provider'>
  : never;

export type AnswerOf<Op extends AiOperation = AiOperation> = Op extends AiOperation
  ? Omit<ResultOf<Op>, '__usage'>
  : never;

export interface AiRequest<Op extends AiOperation = AiOperation> {
  readonly op: Op;
  /** What to send, cut to what the provider's model can take. */
  readonly buildPayload: (provider: ResolvedProvider) => FieldsOf<Op>;
  /** How long the provider may be silent. */
  readonly timeoutMs: (provider: ResolvedProvider) => number;
  readonly onProgress?: WorkerCallOptions['onProgress'];
}

/** Makes one call to one model, within its limits and the user's budgets, and books it. */
export async function callProvider(
  provider: ResolvedProvider,
  { op, buildPayload, timeoutMs, onProgress }: AiRequest,
  { taskId, signal }: { readonly taskId?: string; readonly signal?: AbortSignal },
): Promise<AnswerOf> {
  const { id: providerId, providerName, model } = provider;
  const fields = buildPayload(provider);
  // Images come with millions of characters, none of which the model reads as text.
  const estimate = estimateTokens({ ...fields, attachments: undefined });
  const authorization = costQualityService.authorizeAiCall({
    taskId,
    providerId,
    providerName,
    agentName: serviceName(provider),
    model: model ?? '',
    operation: operationName(op),
    inputTokens: estimate,
    isFree: isFree(provider),
  });
  const book = (outputTokens: number, inputTokens = estimate) => {
    try {
      costQualityService.recordAiCall(authorization, outputTokens, inputTokens);
    } catch (error) {
      log.error('Could not persist AI cost attribution', { providerName, model, error });
    }
  };
  /** What the provider has written and read so far. It costs, whatever comes of it. */
  let spentTokens: number | undefined;
  let readTokens: number | undefined;
  const callOptions: WorkerCallOptions = {
    timeoutMs: timeoutMs(provider),
    signal,
    onProgress(message, percent) {
      const usage = readUsageProgress(message);
      if (usage) {
        spentTokens = (spentTokens ?? 0) + (usage.outputTokens ?? 0);
        readTokens = (readTokens ?? 0) + (usage.inputTokens ?? estimate);
      } else onProgress?.(message, percent);
    },
  };
  const { __usage: usage, ...answer } = await acquireSlot(provider, estimate, signal)
    .then(() => workerPool.call('ai', op, { provider, ...fields }, callOptions))
    .catch((error: unknown) => {
      if (spentTokens === undefined) costQualityService.releaseAuthorization(authorization);
      else book(spentTokens, readTokens);
      dropDeadModel(provider, error);
      throw error;
    });

  const written = 'text' in answer && typeof answer.text === 'string' ? answer.text : answer;
  const outputTokens = usage.outputTokens ?? estimateTokens(written);
  const inputTokens = usage.inputTokens ?? estimate;
  book(outputTokens, inputTokens);
  recordAiUsage({ providerId, op, inputTokens, outputTokens, taskId });
  return answer;
}

/** Takes a model away from its provider that said itself that the model is gone. */
function dropDeadModel({ id, model }: ResolvedProvider, error: unknown): void {
  const reason = messageOf(error);
  if (!model || !saysModelIsGone(reason, model)) return;
  try {
    providerService.markModelUnavailable(id, model, reason);
  } catch (failure) {
    log.warn('Failed to mark model unavailable', { id, model, error: failure });
  }
}
