import {
  CAPABILITY_REQUIREMENTS,
  declaredCapabilitiesFromModelName,
  isCodingVerified,
} from '#shared/ai/model-capabilities';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ModelCapabilityProfile } from '#shared/records/provider';

import { classifyModel, whenNotClassifying } from './classify-model';
import { capabilityProfileFor, codingVerifiedModelsAt } from './profiles';

/** A build was to run on a model that did not pass the checks for it. */
export class ModelNotCodingCapableError extends Error {
  override readonly name = 'ModelNotCodingCapableError';
  readonly code = 'MODEL_NOT_CODING_CAPABLE';

  constructor(
    readonly profile: ModelCapabilityProfile,
    alternatives: readonly string[],
  ) {
    const failed = profile.checks
      .filter(({ passed }) => !passed)
      .map(({ id }) => id.replaceAll('_', ' '));
    const whatNow =
      alternatives.length > 0
        ? `Verified for Coding on this machine: ${alternatives.join(', ')}.`
        : 'Install a coding-capable model, or pick a provider whose model is verified for Coding.';
    super(
      `${profile.model} is not verified for Coding, so it cannot run an autonomous build. It did not pass: ${failed.join(', ') || 'the build checks'}. ${whatNow}`,
    );
  }
}

/** Measures the provider's model unless that is known, and fails when it cannot build by itself. */
export async function ensureCodingCapableModel(
  provider: ResolvedProvider,
): Promise<ModelCapabilityProfile> {
  const model = provider.model?.trim();
  if (!model) throw new Error('The selected provider has no model configured.');
  const { baseUrl } = provider;
  const request = { baseUrl, model, provider, declared: declaredCapabilitiesFromModelName(model) };
  // An agent that was just added is being measured already.
  await whenNotClassifying(baseUrl, model);
  const stored = capabilityProfileFor(baseUrl, model);
  let profile = await classifyModel(request);
  // A check that once went unanswered says nothing against the model.
  if (isIncomplete(profile) && profile.classifiedAt === stored?.classifiedAt) {
    profile = await classifyModel({ ...request, force: true });
  }
  if (isCodingVerified(profile.capabilities)) return profile;
  throw new ModelNotCodingCapableError(profile, codingVerifiedModelsAt(baseUrl));
}

function isIncomplete({ checks }: ModelCapabilityProfile): boolean {
  return CAPABILITY_REQUIREMENTS.coding.some((id) => !checks.some((check) => check.id === id));
}
