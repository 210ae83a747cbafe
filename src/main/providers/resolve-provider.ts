import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { decryptSecret } from '../core/crypto';
import { createLogger } from '../core/logger';
import { providerRepo, toStoredProvider, type ProviderRow } from '../database/repos/provider-repo';
import { organizationAgentProviders } from './organization-agent-providers';
import { withDefaults } from './provider-defaults';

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

function readKey({ id, encryptedApiKey }: ProviderRow): string | null {
  if (!encryptedApiKey) return null;
  try {
    return decryptSecret(encryptedApiKey);
  } catch {
    log.warn('Failed to decrypt API key for provider; treating as missing', { id });
    return null;
  }
}
