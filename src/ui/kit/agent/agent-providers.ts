/*
 * Answers what the pickers ask about AI providers: whether one can work, whether a model passed
 * the coding checks, and which provider stands for "Auto". Readiness, meaning a credential and a
 * default model, comes first in most of these answers. Measurements are looked up in one place,
 * which keeps the result of a default model from being taken for that of another. The functions
 * hold no state and leave the given lists as they are.
 */
import {
  classificationInUse,
  defaultProviderModel,
  isCodingVerified,
  modelHasClassification,
  modelsForPurpose,
  providerModelsDefaultFirst,
} from '#shared/ai/model-capabilities';
import type { AgentPurpose, ProviderConfig } from '#shared/records/provider';

import { type BuildHistoryEntry, orderAgentsForBuild } from '#shared/projects/build-suitability';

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
> &
  Partial<Pick<ProviderConfig, 'baseUrl'>> & { readonly managedByOrganization?: boolean };

type Profile = NonNullable<AgentProvider['capabilityProfile']>;

export function providerHasCredential(provider: AgentProvider): boolean {
  // Providers of these two names count as having a credential even without a key.
  return provider.hasApiKey || ['OLLAMA', 'CUSTOM'].includes(provider.providerName);
}

export function providerIsReady(provider: AgentProvider): boolean {
  return providerHasCredential(provider) && defaultProviderModel(provider) !== null;
}

export function providerReadyForCoding(provider: AgentProvider): boolean {
  return (
    providerIsReady(provider) &&
    providerModelsDefaultFirst(provider).some((model) =>
      modelHasClassification(provider.modelClassifications, model, 'coding'),
    )
  );
}

/** What was measured of a model. */
export function modelCapabilityProfileOf(
  provider: AgentProvider | null | undefined,
  model: string | null | undefined,
): Profile | undefined {
  const name = model?.trim();
  if (!provider || !name) return undefined;
  // The general profile of the provider describes its default model only. A model's own entry goes
  // before it, and any other model without an entry counts as unmeasured.
  const isDefault = name === (provider.model || defaultProviderModel(provider));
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
  // Empty names fall through as well as null, first to the chosen model and then to the default
  // one.
  const name = model || provider.model || defaultProviderModel(provider);
  return providerIsReady(provider) && passedCoding(modelCapabilityProfileOf(provider, name));
}

export function providerNeedsMeasuring(provider: AgentProvider): boolean {
  // A failed measurement is still a measurement, so such a provider is not asked for again.
  return (
    providerIsReady(provider) &&
    !provider.managedByOrganization &&
    !modelCapabilityProfileOf(provider, defaultProviderModel(provider))
  );
}

export function activeOrFirstProvider<Provider extends AgentProvider>(
  providers: readonly Provider[],
): Provider | undefined {
  return providers.find((provider) => provider.active) ?? providers[0];
}

export function firstModelOfActiveProvider(providers: readonly AgentProvider[]): string | null {
  return defaultProviderModel(activeOrFirstProvider(providers));
}

/** The fittest for a project build first. */
export function inBuildOrder<Provider extends AgentProvider>(
  providers: readonly Provider[],
  history: readonly BuildHistoryEntry[],
): Provider[] {
  // Sorts a copy, with the active provider in front. The sort is stable, so the others keep their
  // order: with only the third of A, B, C active, the result is C, A, B.
  const activeFirst = providers.toSorted((one, other) => Number(other.active) - Number(one.active));
  const measurementOf = (provider: Provider) => {
    const profile = modelCapabilityProfileOf(provider, defaultProviderModel(provider));
    // Not measured and measured without passing are kept apart, so that the ordering can treat an
    // untried model differently from a rejected one.
    if (!profile) return 'unmeasured';
    return passedCoding(profile) ? 'verified' : 'rejected';
  };
  return orderAgentsForBuild(
    activeFirst,
    { measurementOf, modelOf: defaultProviderModel },
    history,
  );
}

/** The provider that "Auto" stands for. */
export function effectiveProviderFor<Provider extends AgentProvider>(
  providers: readonly Provider[],
  history: readonly BuildHistoryEntry[] | null,
): Provider | undefined {
  // An empty history is not null and still leads to the build order. Without providers both ways
  // give undefined.
  return history ? inBuildOrder(providers, history)[0] : activeOrFirstProvider(providers);
}

/**
 * The providers that can work now. With a purpose only those with a model that was classified for it,
 * and with such models alone; `all` tells whether models are classified at all.
 */
export function providersReadyFor<Provider extends AgentProvider>(
  providers: readonly Provider[],
  purpose: AgentPurpose | null,
  all: readonly AgentProvider[],
): Provider[] {
  const ready = providers.filter(providerIsReady);
  // Asks the whole list rather than the given one. Where no classification is in use, filtering by
  // purpose would leave nothing to pick from.
  if (!purpose || !classificationInUse(all)) return ready;
  return ready.flatMap((provider) => {
    const models = modelsForPurpose(provider, purpose);
    const [model] = models;
    if (!model) return [];
    // Must be looked up on the original provider. In the copy the first fitting model becomes the
    // default, and a general profile left in place would then pass for its measurement. If b is
    // the default and only a fits, the copy carries the profile of a, or undefined.
    const capabilityProfile = modelCapabilityProfileOf(provider, model);
    return [{ ...provider, model, models, capabilityProfile }];
  });
}

function passedCoding(profile: Profile | undefined): boolean {
  return isCodingVerified(profile?.capabilities ?? []);
}
