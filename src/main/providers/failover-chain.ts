import { classificationInUse, modelsForPurpose } from '#shared/ai/model-capabilities';
import { isOnThisComputer } from '#shared/ai/provider-defaults';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { AgentPurpose, ProviderConfig } from '#shared/records/provider';

import { providerRepo } from '../database/repos/provider-repo';
import { listProviders } from './list-providers';
import { resolveProvider } from './resolve-provider';

/** The user's default provider, or else the first, if it has a model. */
export function resolveActive(): ResolvedProvider | null {
  const row = providerRepo.getActive() ?? providerRepo.list()[0];
  const provider = row ? resolveProvider(row.id) : null;
  return provider?.model ? provider : null;
}

/**
 * Every provider with a model: the preferred one first, then the user's default, then the others.
 * Whoever prefers an agent on this computer wants nothing to leave it, so only its like come after it.
 */
export function resolveFailoverChain(preferredId?: string | null): ResolvedProvider[] {
  return chainOf(listProviders(), preferredId);
}

/**
 * The same chain with one entry for each model that the user classified for the purpose. Before the
 * first model was classified, purposes rule nothing out; nor do they rule out a preferred agent on
 * this computer that has no classified model. A preferred provider can be given a model.
 */
export function resolveForPurpose(
  purpose: AgentPurpose,
  preferredId?: string | null,
  model?: string | null,
): ResolvedProvider[] {
  const chain = classifiedChain(purpose, preferredId);
  if (!preferredId || !model) return chain;
  return chain.map((provider) => (provider.id === preferredId ? { ...provider, model } : provider));
}

function classifiedChain(
  purpose: AgentPurpose,
  preferredId: string | null | undefined,
): ResolvedProvider[] {
  const providers = listProviders();
  const chain = chainOf(providers, preferredId);
  if (!classificationInUse(providers)) return chain;
  return chain.flatMap((provider) =>
    provider.id === preferredId && isOnThisComputer(provider) && !classificationInUse([provider])
      ? provider
      : modelsForPurpose(provider, purpose).map((model) => ({
          ...provider,
          model,
          models: [model],
        })),
  );
}

function chainOf(
  providers: readonly ProviderConfig[],
  preferredId: string | null | undefined,
): ResolvedProvider[] {
  const order = [preferredId, providers.find(({ active }) => active)?.id];
  const rank = ({ id }: ProviderConfig) => (order.includes(id) ? order.indexOf(id) : order.length);
  const chain = providers
    // What an organization has switched off stays off.
    .filter(({ managedByOrganization, active }) => !managedByOrganization || active)
    .toSorted((one, other) => rank(one) - rank(other))
    .flatMap(({ id }) => resolveProvider(id) ?? []);
  const staysHere = chain.some(
    (provider) => provider.id === preferredId && isOnThisComputer(provider),
  );
  return chain.filter(
    (provider) => provider.model?.trim() && (!staysHere || isOnThisComputer(provider)),
  );
}
