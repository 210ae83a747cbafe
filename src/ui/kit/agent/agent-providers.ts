import {
  isCodingVerified,
  modelHasClassification,
  modelMatchesPurpose,
} from '#shared/ai/model-capabilities';
import type { AgentPurpose, ProviderConfig } from '#shared/records/provider';

import { type BuildHistoryEntry, orderAgentsForBuild } from './build-suitability';

/** What the pickers read of an AI provider. */
export type AgentProvider = Pick<
  ProviderConfig,
  | 'id'
  | 'providerName'
  | 'active'
  | 'hasApiKey'
  | 'model'
  | 'models'
  | 'modelClassifications'
  | 'capabilityProfile'
  | 'modelCapabilityProfiles'
> & { readonly managedByOrganization?: boolean };

type Profile = NonNullable<AgentProvider['capabilityProfile']>;

export function providerHasCredential(provider: AgentProvider): boolean {
  return provider.hasApiKey || ['OLLAMA', 'CUSTOM'].includes(provider.providerName);
}

export function providerIsReady(provider: AgentProvider): boolean {
  return providerHasCredential(provider) && providerModelsDefaultFirst(provider).length > 0;
}

export function providerReadyForCoding(provider: AgentProvider): boolean {
  return (
    providerIsReady(provider) &&
    providerModelsDefaultFirst(provider).some((model) =>
      modelHasClassification(provider.modelClassifications, model, 'coding'),
    )
  );
}

/** The saved model if it is listed, or if nothing is; then the other listed models. */
export function providerModelsDefaultFirst(
  provider: Pick<AgentProvider, 'model' | 'models'> | null | undefined,
): string[] {
  if (!provider) return [];
  const saved = provider.model?.trim();
  const isListed = provider.models.length === 0 || provider.models.includes(saved ?? '');
  const first = isListed ? saved : provider.models[0];
  return first ? [first, ...provider.models.filter((model) => model !== first)] : [];
}

/** What was measured of a model. */
export function modelCapabilityProfileOf(
  provider: AgentProvider | null | undefined,
  model: string | null | undefined,
): Profile | undefined {
  const name = model?.trim();
  if (!provider || !name) return undefined;
  const isDefault = name === (provider.model || providerModelsDefaultFirst(provider)[0]);
  return (
    provider.modelCapabilityProfiles?.[name] ??
    (isDefault ? (provider.capabilityProfile ?? undefined) : undefined)
  );
}

/** Whether the model, or else the provider's default model, passed the coding checks. */
export function providerModelCodingVerified(
  provider: AgentProvider,
  model?: string | null,
): boolean {
  const name = model || provider.model || providerModelsDefaultFirst(provider)[0];
  return providerIsReady(provider) && passedCoding(modelCapabilityProfileOf(provider, name));
}

export function providerNeedsMeasuring(provider: AgentProvider): boolean {
  const [first] = providerModelsDefaultFirst(provider);
  return (
    providerIsReady(provider) &&
    !provider.managedByOrganization &&
    !modelCapabilityProfileOf(provider, first)
  );
}

export function activeOrFirstProvider<Provider extends AgentProvider>(
  providers: readonly Provider[],
): Provider | undefined {
  return providers.find((provider) => provider.active) ?? providers[0];
}

export function firstModelOfActiveProvider(providers: readonly AgentProvider[]): string | null {
  return providerModelsDefaultFirst(activeOrFirstProvider(providers))[0] ?? null;
}

/** The fittest for a project build first. */
export function inBuildOrder<Provider extends AgentProvider>(
  providers: readonly Provider[],
  history: readonly BuildHistoryEntry[],
): Provider[] {
  const activeFirst = providers.toSorted((one, other) => Number(other.active) - Number(one.active));
  const modelOf = (provider: Provider) => providerModelsDefaultFirst(provider)[0];
  const measurementOf = (provider: Provider) => {
    const profile = modelCapabilityProfileOf(provider, modelOf(provider));
    if (!profile) return 'unmeasured';
    return passedCoding(profile) ? 'verified' : 'rejected';
  };
  return orderAgentsForBuild(activeFirst, { measurementOf, modelOf }, history);
}

/** The provider that "Auto" stands for. */
export function effectiveProviderFor<Provider extends AgentProvider>(
  providers: readonly Provider[],
  history: readonly BuildHistoryEntry[] | null,
): Provider | undefined {
  return history ? inBuildOrder(providers, history)[0] : activeOrFirstProvider(providers);
}

/** The providers with a model that was classified for the purpose, and with those models alone. */
export function providersForPurpose<Provider extends AgentProvider>(
  providers: readonly Provider[],
  purpose: AgentPurpose,
): Provider[] {
  return providers.flatMap((provider) => {
    const models = providerModelsDefaultFirst(provider).filter((name) =>
      modelMatchesPurpose(provider.modelClassifications, name, purpose),
    );
    const [model] = models;
    if (!model) return [];
    const capabilityProfile = modelCapabilityProfileOf(provider, model);
    return [{ ...provider, model, models, capabilityProfile }];
  });
}

function passedCoding(profile: Profile | undefined): boolean {
  return isCodingVerified(profile?.capabilities ?? []);
}
