/*
 * Builds the provider list from one of two sources: the agents of an organization while it manages
 * them, else the stored providers with defaults, rate limit and policy added. Both pass through
 * `withProfiles`, which attaches what was measured of their models. Listing stored providers also
 * has a side effect: it queues measurements for models that have none.
 */
import type { ProviderConfig } from '#shared/records/provider';

import { createLogger } from '../core/logger';
import { providerRepo } from '../database/repos/provider-repo';
import { getAgenticPolicyForProvider } from '../policy/stored-policies';
import { queueClassificationForUnmeasuredAgents } from './classification/classification-queue';
import { profilesAt } from './classification/profiles';
import { rateLimitedUntil } from './gateway/rate-limit';
import { organizationAgentProviders } from './organization-agent-providers';
import { usableModels, withDefaults } from './provider-defaults';
import { resolveProvider } from './resolve-provider';

const log = createLogger('provider-service');

/** Every provider with what is known of it, in the order in which they were added. */
export function listProviders(): ProviderConfig[] {
  // Returns before the stored providers are read, and queues no measurements for an organization's
  // agents.
  if (organizationAgentProviders.isManaged()) {
    return organizationAgentProviders
      .list()
      .map((agent) => withProfiles({ ...agent, ...usableModels(agent) }));
  }
  const providers = providerRepo.list().map((stored) =>
    withProfiles({
      ...withDefaults(stored),
      rateLimitedUntil: rateLimitedUntil(stored.id),
      agenticPolicy: getAgenticPolicyForProvider(stored.id),
    }),
  );
  measureNewModels(providers);
  return providers;
}

function withProfiles(provider: ProviderConfig): ProviderConfig {
  const profileOf = profilesAt(provider.baseUrl);
  const profiles = provider.models.flatMap((model) => {
    const profile = profileOf(model);
    // A model without a profile adds no entry, so a missing key means that it was not measured.
    return profile ? [[model, profile] as const] : [];
  });
  const modelCapabilityProfiles = Object.fromEntries(profiles);
  // Stays undefined for a provider without a default model, as for one whose default has no
  // profile.
  const capabilityProfile = modelCapabilityProfiles[provider.model ?? ''];
  return { ...provider, capabilityProfile, modelCapabilityProfiles };
}

/**
 * A failure here is only logged, since the list is complete without it. Providers that resolve to
 * null are passed over.
 */
function measureNewModels(providers: readonly ProviderConfig[]): void {
  try {
    queueClassificationForUnmeasuredAgents(
      providers.flatMap(({ id }) => resolveProvider(id) ?? []),
    );
  } catch (error) {
    log.warn('Could not queue agent classification', { error });
  }
}
