import { isWorkerTimeoutError, parseRetryAfterMs } from '#shared/ai/failure-class';
import { describeMissingModel } from '#shared/ai/provider-failure';
import { providerLabel, serviceName } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { IPC_EVENTS } from '#shared/channels';
import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import { messageOf } from '#shared/errors';
import { WORKER_CALL_CANCELLED } from '#shared/worker-protocol';

import { cancellableSleep } from '../../core/cancellable-sleep';
import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { countRateLimit } from './ai-metrics';
import { chainFailure, classifyFailure, type ProviderAttemptFailure } from './attempt-failure';
import { callProvider, type AiOperation, type AiRequest, type AnswerOf } from './provider-call';
import { recordProviderError } from './provider-error-log';
import {
  formatWait,
  markRateLimited,
  RATE_LIMIT_SHORT_WAIT_MS,
  rateLimitedUntil,
} from './rate-limit';
import { refusalOf } from './refusal';

const log = createLogger('ai-gateway');

export interface AiGatewayOptions {
  /** The task that the calls are made for. */
  readonly taskId?: string;
  readonly signal?: AbortSignal;
  /**
   * What to do when every provider is rate limited: "pause" asks the caller to come back, with a
   * `RateLimitError`. Calls for a task do so by default.
   */
  readonly rateLimitMode?: 'pause' | 'fail';
  /** How often a model is asked that fails for a moment. */
  readonly attempts?: number;
  /** Hears why nothing comes for a while, and an empty text when the model is asked again. */
  readonly onDelay?: (message: string) => void;
  /** Hears of it when another agent answered than the first of the chain. */
  readonly onStandIn?: (agent: ResolvedProvider, chosen: ResolvedProvider) => void;
  /** Hears of it when a model can't take all of what it was to read. */
  readonly onCut?: (read: number, all: number) => void;
}

/** An answer, or why there is none and whom to ask next. */
type Outcome =
  | { readonly answer: AnswerOf }
  | { readonly failure: ProviderAttemptFailure; readonly skipsProvider: boolean };

/**
 * Asks the providers of a chain in turn and returns the first answer. Fails with a sentence for the
 * user, or with a `RateLimitError` when a pause will help.
 */
export function withFailover<Op extends AiOperation>(
  chain: readonly ResolvedProvider[],
  options: AiGatewayOptions,
  request: AiRequest<Op>,
): Promise<AnswerOf<Op>>;
export async function withFailover(
  chain: readonly ResolvedProvider[],
  options: AiGatewayOptions,
  request: AiRequest,
): Promise<AnswerOf> {
  if (options.signal?.aborted) throw new Error(WORKER_CALL_CANCELLED);
  if (chain.length === 0) throw new Error('No AI providers configured');
  const failures: ProviderAttemptFailure[] = [];

  for (const [index, provider] of chain.entries()) {
    const isLast = index === chain.length - 1;
    const limit = isLast ? undefined : knownRateLimit(provider);
    if (limit) {
      failures.push(limit);
      continue;
    }
    const candidates = withEachModel(provider);
    for (const [position, candidate] of candidates.entries()) {
      const outcome = await askModel(candidate, request, options);
      if ('answer' in outcome) {
        const [chosen] = chain;
        if (chosen && chosen.id !== provider.id) options.onStandIn?.(candidate, chosen);
        return outcome.answer;
      }
      failures.push(outcome.failure);
      if (outcome.skipsProvider) break;
      if (position < candidates.length - 1) {
        const { model } = candidate;
        log.warn(`Falling over to sibling local model on ${serviceName(candidate)}`, { model });
      }
    }
    if (!isLast) log.warn(`Falling over from provider ${serviceName(provider)}`);
  }
  const { rateLimitMode, taskId } = options;
  const mayPause = rateLimitMode ? rateLimitMode === 'pause' : Boolean(taskId);
  throw chainFailure(chain, failures, request.op, mayPause);
}

function knownRateLimit(provider: ResolvedProvider): ProviderAttemptFailure | undefined {
  const until = rateLimitedUntil(provider.id);
  if (until === null) return undefined;
  const name = serviceName(provider);
  const retryAfterMs = until - Date.now();
  const wait = formatWait(retryAfterMs);
  log.warn(`Skipping rate-limited provider ${name} (~${wait} left)`);
  const message = `${name} is rate-limited for about ${wait}.`;
  return { provider, kind: 'rate-limit', message, retryAfterMs };
}

/** A local runtime may answer with another of its models. Elsewhere the chosen one alone counts. */
function withEachModel(provider: ResolvedProvider): ResolvedProvider[] {
  if (provider.providerName !== 'OLLAMA' || provider.models.length === 1) return [provider];
  const others = provider.models.filter((model) => model && model !== provider.model);
  return [provider, ...others.map((model) => ({ ...provider, model }))];
}

async function askModel(
  provider: ResolvedProvider,
  request: AiRequest,
  options: AiGatewayOptions,
): Promise<Outcome> {
  const { op } = request;
  const { model } = provider;
  const agent = serviceName(provider);
  const refusal =
    refusalOf(provider, options.taskId) ??
    (model?.trim() ? undefined : describeMissingModel(agent));
  if (refusal) {
    const failure = noteFailure(provider, op, 'permanent', refusal);
    return { failure, skipsProvider: false };
  }
  const { attempts = ENGINE_DEFAULTS.maxRetries } = options;
  for (let attempt = 1; ; attempt++) {
    let reason = '';
    try {
      return { answer: await callProvider(provider, request, options) };
    } catch (error) {
      const { signal } = options;
      if (signal?.aborted) throw cancellationOf(signal);
      const message = messageOf(error);
      const { kind, next } = classifyFailure(message);
      const permanent = kind === 'permanent';
      log.warn(`AI op "${op}" failed`, { agent, model, attempt, permanent, error: message });
      if (next !== 'same model' || attempt === attempts) {
        const failure = noteFailure(provider, op, kind, message);
        return { failure, skipsProvider: next === 'next provider' };
      }
      reason = `${providerLabel(provider)} (${model}) did not answer.`;
    }
    const waitMs = ENGINE_DEFAULTS.retryBackoffMs[attempt] ?? 30_000;
    options.onDelay?.(`${reason} Orvane asks again in ${formatWait(waitMs)}.`);
    await cancellableSleep(waitMs, options.signal);
    options.onDelay?.('');
    if (options.signal?.aborted) throw new Error(WORKER_CALL_CANCELLED);
  }
}

function noteFailure(
  provider: ResolvedProvider,
  op: AiOperation,
  kind: ProviderAttemptFailure['kind'],
  message: string,
): ProviderAttemptFailure {
  if (kind !== 'rate-limit') {
    if (isWorkerTimeoutError(message)) {
      const { model } = provider;
      log.warn('Model exceeded its response budget; trying a sibling model', { model });
    }
    recordProviderError(provider, op, message);
    return { provider, kind, message };
  }
  const { id: providerId } = provider;
  const retryAfterMs = parseRetryAfterMs(message) ?? RATE_LIMIT_SHORT_WAIT_MS;
  markRateLimited(providerId, retryAfterMs);
  eventBus.publish(IPC_EVENTS.providerRateLimited, {
    providerId,
    until: Date.now() + retryAfterMs,
  });
  countRateLimit(providerId);
  const wait = formatWait(retryAfterMs);
  log.warn(`Rate limited on ${serviceName(provider)} (~${wait}); trying next provider`);
  return { provider, kind, message, retryAfterMs };
}

export function cancellationOf({ reason }: AbortSignal): Error {
  return reason instanceof Error ? reason : new Error(WORKER_CALL_CANCELLED);
}
