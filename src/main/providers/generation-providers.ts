/*
 * Turns a user's choice, or the lack of one, into the list of providers that a generation may ask.
 * A chosen id leads through `selectProvider` to a list of exactly one; without an id the provider
 * service picks by purpose. Either way the list that comes back is not empty and each entry has a
 * model, since everything else throws first.
 */
import { modelMatchesPurpose } from '#shared/ai/model-capabilities';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { isValidModelName } from '#shared/providers';
import type { AgentPurpose } from '#shared/records/provider';

import { providerService } from './provider-service';

/**
 * Whom an AI generator asks: the provider and model that the user chose, and nobody else, or else
 * every one that serves the purpose. Fails with a sentence for the user when there is none.
 */
export function resolveGenerationProviders(
  providerId?: string | null,
  model?: string | null,
  purpose: AgentPurpose = 'assistant',
): ResolvedProvider[] {
  if (model && !isValidModelName(model)) throw new Error('The selected AI model name is invalid.');
  // An empty id counts as no choice. `model` then selects nothing; only its name has been checked.
  const providers = providerId
    ? [selectProvider(providerId, model, purpose)]
    : providerService.resolveForPurpose(purpose);
  if (providers.length === 0) {
    throw new Error(
      'No suitable AI Agent is configured. Open Agents and assign an enabled Agent to this purpose.',
    );
  }
  // One provider without a model fails the whole request, even if others could answer.
  if (providers.some((provider) => !provider.model)) {
    throw new Error(
      'The selected AI Agent has no available model. Open Agents, test its connection, and choose a working model.',
    );
  }
  return providers;
}

function selectProvider(
  id: string,
  model: string | null | undefined,
  purpose: AgentPurpose,
): ResolvedProvider {
  const provider = providerService.resolve(id);
  if (!provider) throw new Error('The selected AI provider could not be found.');
  // A blank model falls back to the default of the provider.
  const selected = model?.trim() || provider.model;
  const { modelClassifications } = provider;
  // A provider with no classifications at all skips the check, so its models pass for every
  // purpose.
  const isClassified = Object.keys(modelClassifications).length > 0;
  if (selected && isClassified && !modelMatchesPurpose(modelClassifications, selected, purpose)) {
    throw new Error(
      `The selected model is not classified for ${purpose.replaceAll('_', ' ')}. Edit the Agent classification or choose a matching model.`,
    );
  }
  // The list shrinks to the selected model, so that the result offers no other one to turn to.
  return { ...provider, model: selected, models: selected ? [selected] : [] };
}
