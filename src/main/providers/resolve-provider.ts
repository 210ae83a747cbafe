/*
 * Turns a provider, stored or just being entered, into the form a call needs: defaults filled in
 * and the key readable. Both ways end in `apiKey` and `keyFault`, where a fault explains in a
 * sentence why the key is null. A draft is laid over blank settings and then borrows key and
 * headers from its stored counterpart.
 */
import { providerLabel } from '#shared/ai/provider-label';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { messageOf } from '#shared/errors';
import type { StoredProvider } from '#shared/records/provider';

import { decryptSecret } from '../core/crypto';
import { createLogger } from '../core/logger';
import { providerRepo, toStoredProvider, type ProviderRow } from '../database/repos/provider-repo';
import { keyRefusal, needsKey } from './key-origin';
import { organizationAgentProviders } from './organization-agent-providers';
import { withDefaults } from './provider-defaults';
import type { ProviderInput } from './provider-input';
import { withKeptHeaders } from './typed-headers';

const log = createLogger('provider-service');

/** The provider ready to be called, with its key, or null when there is none of this id. */
export function resolveProvider(id: string): ResolvedProvider | null {
  const ofOrganization = organizationAgentProviders.resolve(id);
  // Under management by an organization the stored rows are not consulted, even when the id is
  // unknown there.
  if (ofOrganization || organizationAgentProviders.isManaged()) return ofOrganization;
  const row = providerRepo.get(id);
  if (!row) return null;
  const { hasApiKey: _, active: __, ...provider } = withDefaults(toStoredProvider(row));
  return { ...provider, ...readKey(row) };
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

/**
 * The same for a provider as the user enters it. Without a new key it has the stored one, as long as
 * it leads to the same server.
 */
export function resolveDraft(draft: ProviderInput): ResolvedProvider {
  const { apiKey, agenticPolicy: _policy, ...settings } = draft;
  const complete = withDefaults({ ...OPEN, ...settings });
  const known = draft.id ? resolveProvider(draft.id) : null;
  // Headers may come back from a window as dots, so their values are looked up in the stored
  // provider.
  const extraHeaders = withKeptHeaders(complete.extraHeaders, complete.baseUrl, known);
  const { hasApiKey: _has, active: _active, ...provider } = { ...complete, extraHeaders };
  // A newly entered key sets the stored one aside, together with any fault in reading it.
  const stored = apiKey ? null : known;
  const refusal = stored?.apiKey ? keyRefusal(stored.baseUrl, provider.baseUrl) : undefined;
  if (refusal) {
    // A provider that can do without a key goes on with none. Otherwise the refusal travels along
    // as the fault.
    const keyFault = needsKey(provider.providerName) ? refusal : undefined;
    return { ...provider, apiKey: null, keyFault };
  }
  return { ...provider, apiKey: apiKey || stored?.apiKey || null, keyFault: stored?.keyFault };
}

function readKey({
  id,
  providerName,
  baseUrl,
  encryptedApiKey,
}: ProviderRow): Pick<ResolvedProvider, 'apiKey' | 'keyFault'> {
  // Having no key stored is not a fault, unlike having one that cannot be decrypted.
  if (!encryptedApiKey) return { apiKey: null };
  try {
    return { apiKey: decryptSecret(encryptedApiKey) };
  } catch (error) {
    log.warn('The API key of a provider cannot be read', { id, error });
    // Ends the reason with one full stop: "Bad data" and "Bad data." both become "Bad data."
    const reason = messageOf(error).replace(/\.?$/, '.');
    return {
      apiKey: null,
      keyFault: `The stored API key of ${providerLabel({ providerName, baseUrl })} cannot be read. ${reason} Open this Agent and enter its key again.`,
    };
  }
}
