/*
 * Builds the provider settings with which tests call the model server over a chosen protocol.
 * Everything optional starts out empty or off, and `changes` are spread last, so they win over
 * every default, even over values derived here.
 */
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ProviderName } from '#shared/providers';

import type { ServedProtocol } from './wire-formats';

const PROVIDER_NAMES: Readonly<Record<ServedProtocol, ProviderName>> = {
  OLLAMA_NATIVE: 'OLLAMA',
  OPENAI_COMPATIBLE: 'OPENAI',
  ANTHROPIC: 'ANTHROPIC',
  GEMINI: 'GEMINI',
};

/** An agent that speaks one protocol to the server, ready to be called. */
export function providerAt(
  { baseUrls }: { readonly baseUrls: Partial<Record<ServedProtocol, string>> },
  protocol: ServedProtocol,
  changes: Partial<ResolvedProvider> = {},
): ResolvedProvider {
  // Null is a choice of its own and means no model, which leaves `models` empty; only undefined
  // takes the default. A protocol without an address gets an empty `baseUrl`.
  const model = changes.model === undefined ? 'llama3.1:8b' : changes.model;
  return {
    id: `PV-${protocol}`,
    providerName: PROVIDER_NAMES[protocol],
    apiProtocol: protocol,
    baseUrl: baseUrls[protocol] ?? '',
    chatPath: null,
    modelsPath: null,
    extraHeaders: [],
    allowInsecureTls: false,
    apiKey: null,
    apiKeyHeader: null,
    apiKeyPrefix: null,
    model,
    models: model ? [model] : [],
    requestsPerMinute: null,
    tokensPerMinute: null,
    rateLimitMaxWaitMinutes: null,
    customRequestTemplate: null,
    customResponseTextPath: null,
    customPromptTokensPath: null,
    customCompletionTokensPath: null,
    purposes: [],
    declaredEmbeddingModel: false,
    modelClassifications: {},
    ...changes,
  };
}
