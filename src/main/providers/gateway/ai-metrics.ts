/*
 * Turns what happened to an AI call into rows of the metrics table. Answered calls, provider
 * errors and rate limits all pass through `record`, which writes in a transaction and logs a
 * failure instead of throwing it, so callers need no error handling of their own.
 */
import type { WorkerOperation } from '#shared/worker-calls/operations';

import { createLogger } from '../../core/logger';
import { withTransaction } from '../../database/client';
import { metricsRepo } from '../../database/repos/metrics-repo';

const log = createLogger('ai-gateway');

export interface AiUsage {
  readonly providerId: string;
  readonly op: WorkerOperation;
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly taskId?: string;
}

/** Counts a call that was answered, with its tokens. */
export function recordAiUsage(usage: AiUsage): void {
  const { providerId, op, inputTokens, outputTokens, taskId } = usage;
  const totals = [
    ['input', inputTokens],
    ['output', outputTokens],
    ['total', inputTokens + outputTokens],
  ] as const;
  const metrics = [
    (kind: string) => `ai.tokens.${kind}`,
    (kind: string) => `provider.tokens.${kind}.${providerId}`,
    (kind: string) => `provider.tokens.${kind}.${providerId}.${operationName(op)}`,
  ];
  // One usage count and nine token rows, three kinds for each of three names, are written together
  // or not at all. Only the token rows carry the task id.
  record(() => {
    metricsRepo.record(`provider.usage.${providerId}`, 1);
    for (const metric of metrics) {
      for (const [kind, tokens] of totals) metricsRepo.record(metric(kind), tokens, taskId);
    }
  });
}

export function countProviderError(providerId: string): void {
  record(() => metricsRepo.record(`provider.error.${providerId}`, 1));
}

export function countRateLimit(providerId: string): void {
  record(() => metricsRepo.record(`provider.rateLimited.${providerId}`, 1));
}

/** "chat" for "ai:chat". */
export function operationName(op: WorkerOperation): string {
  // Without a colon `indexOf` gives -1, so the slice starts at 0 and the whole name is kept.
  return op.slice(op.indexOf(':') + 1);
}

/** What cannot be counted must not fail the call that it is about. */
function record(write: () => void): void {
  try {
    withTransaction(write);
  } catch (error) {
    log.warn('Could not record the metrics of an AI call', { error });
  }
}
