/*
 * Decides which providers a chat message may go to, and which of those can take images. A chosen
 * provider makes a chain of one, pinned to a single checked model; without a choice, the provider
 * service resolves the chain for the assistant. A choice that cannot be used throws instead of
 * falling back to another provider.
 */
import { classificationInUse, modelHasClassification } from '#shared/ai/model-capabilities';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { providerSupportsVision } from '#shared/ai/vision';
import { isValidModelName } from '#shared/providers';

import { providerService } from '../providers/provider-service';

/** Whom a message is sent to: the agent and model that the user chose, or everyone who can chat. */
export function chatProviders(
  providerId: string | null | undefined,
  model: string | null | undefined,
): readonly ResolvedProvider[] {
  const chain = providerId
    ? [chosenProvider(providerId, model)]
    : providerService.resolveForPurpose('assistant');
  if (chain.length === 0) {
    throw new Error('No AI provider is configured. Add one on the Providers page.');
  }
  return chain;
}

function chosenProvider(id: string, wanted: string | null | undefined): ResolvedProvider {
  const provider = providerService.resolve(id);
  if (!provider) {
    throw new Error('The selected AI Agent is no longer available. Choose another Agent.');
  }
  // `||` rather than `??`, because a wish of blanks trims to an empty string and has to fall back
  // to the provider's own model too.
  const model = wanted?.trim() || provider.model;
  if (!model) {
    throw new Error(
      'The selected AI Agent has no available model. Open Agents, test its connection, and choose a working model.',
    );
  }
  if (!isValidModelName(model)) throw new Error('The selected AI model name is invalid.');
  const { modelClassifications } = provider;
  if (
    classificationInUse([provider]) &&
    !modelHasClassification(modelClassifications, model, 'general')
  ) {
    throw new Error(
      'The selected model is not classified for Chat. Edit the Agent classification or choose a Chat model.',
    );
  }
  // A copy in which the chosen model is also the sole entry of `models`, so no other one can be
  // picked from the list. `seeingProviders` then judges this model, as it reads `provider.model`.
  return { ...provider, model, models: [model] };
}

/** Those of the chain that can look at images; none stands for a chain that cannot. */
export const seeingProviders = (chain: readonly ResolvedProvider[]): readonly ResolvedProvider[] =>
  chain.filter((provider) => providerSupportsVision(provider, provider.model));
