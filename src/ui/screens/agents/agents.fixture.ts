import { DEFAULT_AGENT_POLICY } from '#shared/agent/policy';
import type { ProviderConfig } from '#shared/records/provider';

/** An agent as the main process lists it. */
export const agentRecord = (facts: Partial<ProviderConfig> = {}): ProviderConfig => ({
  id: 'a',
  providerName: 'OPENAI',
  apiProtocol: 'OPENAI_COMPATIBLE',
  baseUrl: 'https://api.openai.com/v1',
  chatPath: '/chat/completions',
  modelsPath: '/models',
  extraHeaders: [],
  allowInsecureTls: false,
  hasApiKey: true,
  apiKeyHeader: 'Authorization',
  apiKeyPrefix: 'Bearer',
  model: 'gpt-4o-mini',
  models: ['gpt-4o-mini'],
  requestsPerMinute: null,
  tokensPerMinute: null,
  rateLimitMaxWaitMinutes: null,
  customRequestTemplate: null,
  customResponseTextPath: null,
  customPromptTokensPath: null,
  customCompletionTokensPath: null,
  active: false,
  purposes: ['assistant'],
  declaredEmbeddingModel: false,
  modelClassifications: { 'gpt-4o-mini': ['general'] },
  rateLimitedUntil: null,
  agenticPolicy: DEFAULT_AGENT_POLICY,
  ...facts,
});
