/*
 * Runs a fresh measurement of one model and returns its capabilities with the name that was
 * measured. The provider is resolved first, because its default model stands in when the caller
 * names none.
 */
import { declaredCapabilitiesFromModelName } from '#shared/ai/model-capabilities';
import type { CapabilityGrant } from '#shared/records/provider';

import { classifyModel } from './classification/classify-model';
import { providerService } from './provider-service';

/** Measures a model of an agent afresh. It approves nothing: that is for the user to do. */
export async function measureModel(
  providerId: string,
  model?: string,
): Promise<{ capabilities: readonly CapabilityGrant[]; model: string }> {
  const provider = providerService.resolve(providerId);
  if (!provider) throw new Error('This agent is no longer configured.');
  // Only a missing `model` falls back to the default; a blank one ends in the error below.
  const name = (model ?? provider.model ?? '').trim();
  if (!name) throw new Error('This agent has no model selected, so there is nothing to measure.');
  // The provider is copied with `name` as its model, so that the model asked is the one measured,
  // and `force` passes over a stored profile.
  const { capabilities } = await classifyModel({
    baseUrl: provider.baseUrl,
    model: name,
    provider: { ...provider, model: name },
    declared: declaredCapabilitiesFromModelName(name),
    force: true,
  });
  return { capabilities, model: name };
}
