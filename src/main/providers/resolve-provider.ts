import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { StoredProvider } from '#shared/records/provider';

import { decryptSecret } from '../core/crypto';
import { createLogger } from '../core/logger';
import { providerRepo, toStoredProvider, type ProviderRow } from '../database/repos/provider-repo';
import { organizationAgentProviders } from './organization-agent-providers';
import { withDefaults } from './provider-defaults';
import type { ProviderInput } from './save-provider';

const log = createLogger('provider-service');

/** The provider ready to be called, with its key, or null when there is none of this id. */
export function resolveProvider(id: string): ResolvedProvider | null {
  const ofOrganization = organizationAgentProviders.resolve(id);
  if (ofOrganization || organizationAgentProviders.isManaged()) return ofOrganization;
  const row = providerRepo.get(id);
  if (!row) return null;
  const { hasApiKey: _, active: __, ...provider } = withDefaults(toStoredProvider(row));
  return { ...provider, apiKey: readKey(row) };
}

/** What is neither entered nor stored yet. */
const OPEN: Omit<StoredProvider, 'providerName' | 'baseUrl'> = {
  id: '',
  apiProtocol: null,
  chatPath: null,
  modelsPath: null,
  extraHeaders: [],
  allowInsecureTls: null,
  hasApiKey: false,
  apiKeyHeader: null,
  apiKeyPrefix: null,
  model: null,
  models: [],
  requestsPerMinute: null,
  tokensPerMinute: null,
  rateLimitMaxWaitMinutes: null,
  customRequestTemplate: null,
  customResponseTextPath: null,
  customPromptTokensPath: null,
  customCompletionTokensPath: null,
  active: false,
  purposes: [],
  declaredEmbeddingModel: false,
  modelClassifications: {},
};

/** The same for a provider as the user enters it. Without a new key it has the stored one. */
export function resolveDraft(draft: ProviderInput): ResolvedProvider {
  const { apiKey, agenticPolicy: _policy, ...settings } = draft;
  const complete = withDefaults({ ...OPEN, ...settings });
  const { hasApiKey: _has, active: _active, ...provider } = complete;
  const stored = draft.id && !apiKey ? resolveProvider(draft.id) : null;
  return { ...provider, apiKey: apiKey || stored?.apiKey || null };
}

function readKey({ id, encryptedApiKey }: ProviderRow): string | null {
  if (!encryptedApiKey) return null;
  try {
    return decryptSecret(encryptedApiKey);
  } catch {
    log.warn('Failed to decrypt API key for provider; treating as missing', { id });
    return null;
  }
}
