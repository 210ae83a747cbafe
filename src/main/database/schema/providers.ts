import type { ProviderApiProtocol, ProviderName } from '#shared/providers';

import { flag, integer, storedTable, text } from '../table';

/** The AI providers that the user set up. */
export const providers = storedTable('providers', 'agents', {
  id: text('PRIMARY KEY'),
  providerName: text('NOT NULL').of<ProviderName>(),
  apiProtocol: text().of<ProviderApiProtocol>(),
  baseUrl: text('NOT NULL'),
  chatPath: text(),
  modelsPath: text(),
  extraHeaders: text(),
  allowInsecureTls: flag(),
  encryptedApiKey: text(),
  apiKeyHeader: text(),
  apiKeyPrefix: text(),
  model: text(),
  models: text(),
  requestsPerMinute: integer(),
  tokensPerMinute: integer(),
  rateLimitMaxWaitMinutes: integer(),
  customRequestTemplate: text(),
  customResponseTextPath: text(),
  customPromptTokensPath: text(),
  customCompletionTokensPath: text(),
  active: flag('NOT NULL DEFAULT 0'),
  purposes: text(),
  declaredEmbeddingModel: flag('NOT NULL DEFAULT 0'),
  modelClassifications: text(),
});
