/*
 * Turns three short samples into full provider records. The samples hold what differs by name,
 * address and model, while the place in the list decides the id, whether there is a key and
 * whether the provider is active.
 */
import { DEFAULT_AGENT_POLICY } from '#shared/agent/policy';
import type { ProviderConfig } from '#shared/records/provider';

/**
 * The order matters: the first has no key, the third is inactive, and the second becomes
 * 'provider-2', the id that the simulated costs refer to. The first model of an entry is the
 * selected one.
 */
const SAMPLES = [
  { providerName: 'OLLAMA', baseUrl: 'http://localhost:11434', models: ['small', 'large'] },
  { providerName: 'OPENAI', baseUrl: 'https://api.openai.example/v1', models: ['gpt-office'] },
  { providerName: 'MISTRAL', baseUrl: 'https://api.mistral.example/v1', models: ['writer'] },
] as const;

/** One on this machine, and two services of which one is switched off. */
export const simulatedProviders = (): readonly ProviderConfig[] =>
  SAMPLES.map(({ providerName, baseUrl, models }, index) => ({
    id: `provider-${index + 1}`,
    providerName,
    apiProtocol: null,
    baseUrl,
    chatPath: null,
    modelsPath: null,
    extraHeaders: [],
    allowInsecureTls: null,
    hasApiKey: index > 0,
    apiKeyHeader: null,
    apiKeyPrefix: null,
    model: models[0],
    models,
    requestsPerMinute: null,
    tokensPerMinute: null,
    rateLimitMaxWaitMinutes: null,
    customRequestTemplate: null,
    customResponseTextPath: null,
    customPromptTokensPath: null,
    customCompletionTokensPath: null,
    active: index < 2,
    purposes: ['assistant', 'project_build', 'automation', 'knowledge_retrieval'],
    declaredEmbeddingModel: false,
    // Without them, no model may be given any work.
    modelClassifications: Object.fromEntries(
      models.map((model) => [model, ['general', 'coding', 'reasoning']]),
    ),
    rateLimitedUntil: null,
    agenticPolicy: DEFAULT_AGENT_POLICY,
  }));
