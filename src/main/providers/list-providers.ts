import type { ProviderConfig, StoredProvider } from '#shared/records/provider';

import { getAgenticPolicyForProvider } from '../core/agent-policies';
import { createLogger } from '../core/logger';
import { providerRepo } from '../database/repos/provider-repo';
import { rateLimitedUntil } from './gateway/rate-limit';
import {
  capabilityProfileFor,
  queueClassificationForUnmeasuredAgents,
} from './model-classification';
import { organizationAgentProviders } from './organization-agent-providers';
import { withDefaults } from './provider-defaults';
import { resolveProvider } from './resolve-provider';

const log = createLogger('provider-service');

/** Every provider with what is known of it, in the order in which they were added. */
export function listProviders(): ProviderConfig[] {
  if (organizationAgentProviders.isManaged()) {
    return organizationAgentProviders.list().map(withProfiles);
  }
  const providers = providerRepo.list().map(toListed);
  measureNewModels(providers);
  return providers;
}

function toListed(stored: StoredProvider): ProviderConfig {
  return withProfiles({
    ...stored,
    rateLimitedUntil: rateLimitedUntil(stored.id),
    agenticPolicy: getAgenticPolicyForProvider(stored.id),
  });
}

function withProfiles(provider: ProviderConfig): ProviderConfig {
  const complete = { ...provider, ...withDefaults(provider) };
  const profiles = complete.models.flatMap((model) => {
    const profile = capabilityProfileFor(complete.baseUrl, model);
    return profile ? [[model, profile] as const] : [];
  });
  const modelCapabilityProfiles = Object.fromEntries(profiles);
  return {
    ...complete,
    capabilityProfile: modelCapabilityProfiles[complete.model ?? ''],
    modelCapabilityProfiles,
  };
}

function measureNewModels(providers: readonly ProviderConfig[]): void {
  try {
    const unmeasured = providers.filter(
      ({ model, capabilityProfile }) => model && !capabilityProfile,
    );
    queueClassificationForUnmeasuredAgents(
      unmeasured.flatMap(({ id }) => resolveProvider(id) ?? []),
    );
  } catch (error) {
    log.warn('Could not queue agent classification', { error });
  }
}
