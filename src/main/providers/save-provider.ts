/*
 * Merges an incoming provider with its stored record and writes the result as one row. For most
 * columns the input wins, then the stored value, then a default. The stored row is read before the
 * write, since the merge and the audit action depend on it. A refusal while the columns are built
 * throws before anything is written. After the write come the steps that work by the id, and the
 * event goes last, so that its listeners find the new row.
 */
import { normalizeProviderModel, normalizeProviderModels } from '#shared/ai/model-names';
import {
  DEFAULT_AUTH_HEADERS,
  DEFAULT_BASE_URLS,
  defaultChatPath,
  defaultModelsPath,
  defaultProtocol,
} from '#shared/ai/provider-defaults';
import { IPC_EVENTS } from '#shared/channels';
import type { ProviderName } from '#shared/providers';
import type { ModelClassifications, StoredProvider } from '#shared/records/provider';

import { recordAudit } from '../audit/audit';
import { encryptSecret } from '../core/crypto';
import { eventBus } from '../core/event-bus';
import { Id } from '../core/ids';
import { createLogger } from '../core/logger';
import { providerRepo, toStoredProvider } from '../database/repos/provider-repo';
import { setAgenticPolicyForProvider } from '../policy/stored-policies';
import type { ProviderInput } from './provider-input';
import { getDefaultBaseUrl } from './runtime/runtime-target';
import { queueRemoteClassification } from './classification/classification-queue';
import { clearRateLimitState } from './gateway/provider-throttle';
import { keyRefusal, needsKey } from './key-origin';
import { normalizeHeaders, normalizePath, pickProviderModel } from './provider-defaults';
import { withKeptHeaders } from './typed-headers';
import { resolveProvider } from './resolve-provider';

const log = createLogger('provider-service');

/** Stores a provider and returns its id. */
export function saveProvider(input: ProviderInput): string {
  // An empty id counts as none and gets a new one, too.
  const id = input.id || Id.provider();
  const row = providerRepo.get(id);
  const stored = row && toStoredProvider(row);
  providerRepo.upsert({ id, ...toColumns(input, stored) });

  if (input.agenticPolicy) setAgenticPolicyForProvider(id, input.agenticPolicy);
  measureAgain(id);
  clearRateLimitState(id);
  const { providerName, baseUrl } = input;
  recordAudit({
    action: stored ? 'Provider Updated' : 'Provider Added',
    newValue: { id, providerName, baseUrl },
  });
  eventBus.publish(IPC_EVENTS.providersUpdated, { id });
  return id;
}

/** What is undefined here stays as it is stored. */
function toColumns(input: ProviderInput, stored: StoredProvider | null) {
  const { providerName } = input;
  const auth = DEFAULT_AUTH_HEADERS[providerName];
  const apiProtocol = input.apiProtocol ?? stored?.apiProtocol ?? defaultProtocol(providerName);
  const named = input.models ?? stored?.models ?? [];
  // The chosen model goes in front, so that it is in the list even when the list came without it:
  // model b with the list [a] gives [b, a] before the names are normalized.
  const models = normalizeProviderModels(
    providerName,
    input.model ? [input.model, ...named] : named,
  );
  // Settled before the columns, because the kept headers and the kept key are checked against this
  // address and not against the text that was typed.
  const baseUrl = input.baseUrl.trim() || usualAddress(providerName);
  return {
    providerName,
    apiProtocol,
    baseUrl,
    chatPath: normalizePath(input.chatPath ?? stored?.chatPath, defaultChatPath(apiProtocol)),
    modelsPath: normalizePath(
      input.modelsPath ?? stored?.modelsPath,
      defaultModelsPath(apiProtocol),
    ),
    extraHeaders: normalizeHeaders(
      input.extraHeaders
        ? withKeptHeaders(input.extraHeaders, baseUrl, stored)
        : (stored?.extraHeaders ?? []),
    ),
    allowInsecureTls: input.allowInsecureTls ?? stored?.allowInsecureTls ?? false,
    encryptedApiKey: input.apiKey ? encryptSecret(input.apiKey) : keptKey(input, baseUrl, stored),
    apiKeyHeader: (input.apiKeyHeader ?? stored?.apiKeyHeader ?? auth.header)?.trim() || null,
    apiKeyPrefix: (input.apiKeyPrefix ?? stored?.apiKeyPrefix ?? auth.prefix)?.trim() || null,
    model: pickProviderModel(providerName, input.model || stored?.model, models),
    models,
    requestsPerMinute: toLimit(input.requestsPerMinute, 1),
    tokensPerMinute: toLimit(input.tokensPerMinute, 1),
    // Here 0 has a meaning: runs do not wait for this provider.
    rateLimitMaxWaitMinutes: toLimit(input.rateLimitMaxWaitMinutes, 0),
    customRequestTemplate: input.customRequestTemplate ?? undefined,
    customResponseTextPath: input.customResponseTextPath ?? undefined,
    customPromptTokensPath: input.customPromptTokensPath ?? undefined,
    customCompletionTokensPath: input.customCompletionTokensPath ?? undefined,
    active: input.active,
    purposes: [...new Set(input.purposes ?? stored?.purposes)],
    declaredEmbeddingModel: input.declaredEmbeddingModel ?? stored?.declaredEmbeddingModel,
    modelClassifications: underStoredNames(
      providerName,
      input.modelClassifications ?? stored?.modelClassifications ?? {},
    ),
  };
}

/** Undefined keeps the stored key, and null drops it. */
function keptKey(
  { providerName }: ProviderInput,
  baseUrl: string,
  stored: StoredProvider | null,
): null | undefined {
  // Reached only when no new key was typed. Without a stored key there is nothing to refuse.
  const refusal = stored?.hasApiKey ? keyRefusal(stored.baseUrl, baseUrl) : undefined;
  // A provider that needs its key stops the save here. Any other is saved at the new address with
  // its key dropped.
  if (refusal && needsKey(providerName)) throw new Error(refusal);
  return refusal ? null : undefined;
}

const usualAddress = (providerName: ProviderName): string =>
  providerName === 'OLLAMA' ? getDefaultBaseUrl() : DEFAULT_BASE_URLS[providerName];

/** The user classifies a model by the name that was typed in. */
function underStoredNames(
  providerName: ProviderName,
  classifications: ModelClassifications,
): ModelClassifications {
  // Classifications get the same form of name as the stored models, or the two would not match.
  // When two typed names become one, the later entry wins.
  const entries = Object.entries(classifications);
  return Object.fromEntries(
    entries.map(([model, approved]) => [normalizeProviderModel(providerName, model), approved]),
  );
}

/** A whole number, null for no limit, and undefined where nothing was said. */
function toLimit(limit: number | null | undefined, least: number): number | null | undefined {
  if (limit == null) return limit;
  // Rounded before it is compared: with a least of 1, 0.6 becomes 1 and is kept, while 0.4 becomes
  // 0 and then null. With a least of 0, a 0 stays.
  const whole = Math.round(limit);
  return whole >= least ? whole : null;
}

/**
 * Looks the provider up by its id, so the row must be written first. A failure is only logged, and
 * the save still gets its audit record and event.
 */
function measureAgain(id: string): void {
  try {
    const provider = resolveProvider(id);
    if (provider) queueRemoteClassification(provider, { retry: true });
  } catch (error) {
    log.warn('Could not queue classification for this agent', { id, error });
  }
}
