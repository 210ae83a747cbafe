import { DEFAULT_BASE_URLS } from '#shared/ai/provider-defaults';

import { createLogger } from '../core/logger';
import { providerRepo } from '../database/repos/provider-repo';

const logger = createLogger('seed');

/** The name that Groq's agents were once stored under, and the host of the company that it meant. */
const LEGACY_NAME: string = 'GROK';
const OTHER_COMPANY = /(^|\.)x\.ai$/;
const MODEL = 'llama-3.3-70b-versatile';

/** Stores agents of the old name as Groq's. A key that was another company's never goes to Groq. */
export function migrateLegacyProviders(): void {
  for (const provider of providerRepo.list()) {
    // The list shows names that are unknown as others.
    const stored = providerRepo.get(provider.id);
    if (stored?.providerName !== LEGACY_NAME) continue;
    const { id, apiKeyHeader, apiKeyPrefix, models, purposes, modelClassifications } = provider;
    const isForeign = OTHER_COMPANY.test(URL.parse(provider.baseUrl)?.hostname ?? '');
    providerRepo.upsert({
      id,
      providerName: 'GROQ',
      baseUrl: DEFAULT_BASE_URLS.GROQ,
      encryptedApiKey: isForeign ? null : stored.encryptedApiKey,
      apiKeyHeader: apiKeyHeader ?? 'Authorization',
      apiKeyPrefix: apiKeyPrefix ?? 'Bearer',
      model: MODEL,
      models: models.length > 0 ? models : [MODEL],
      requestsPerMinute: provider.requestsPerMinute,
      tokensPerMinute: provider.tokensPerMinute,
      rateLimitMaxWaitMinutes: provider.rateLimitMaxWaitMinutes,
      purposes,
      modelClassifications,
      active: provider.active,
    });
    logger.info('Migrated legacy Grok provider to Groq', { id });
  }
}

/** Somebody with agents always has a default one. */
export function ensureActiveProvider(): void {
  const providers = providerRepo.list();
  const [first] = providers;
  if (!first || providers.some(({ active }) => active)) return;
  providerRepo.setActive(first.id);
  logger.info('Activated default provider', { id: first.id });
}
