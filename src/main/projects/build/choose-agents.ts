/*
 * Decides which agents a project build may use, and in what order. Candidates are resolved from
 * the options and, unless the user named a provider, ranked by coding measurement and past builds.
 * The first one is then put through the coding gate, or let past it with a warning, and its
 * profile alone settles the protocol for the build.
 */
import { isCodingVerified } from '#shared/ai/model-capabilities';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { type CodingMeasurement, orderAgentsForBuild } from '#shared/projects/build-suitability';
import type { ModelBuildRecord } from '#shared/records/agent-run';
import type { ModelCapabilityProfile } from '#shared/records/provider';

import { createLogger } from '../../core/logger';
import { agentRunObservatoryService } from '../../observability/agent-run-observatory-service';
import { ensureCodingCapableModel } from '../../providers/classification/coding-gate';
import { capabilityProfileFor } from '../../providers/classification/profiles';
import { resolveGenerationProviders } from '../../providers/generation-providers';
import type { ProjectRunOptions } from '../build-registry';
import type { BuildAgents } from './build';

const log = createLogger('project-build');

/** Finds the agent for a build, and makes sure that it can code or that the user lets it. */
export async function chooseAgents(options: ProjectRunOptions): Promise<BuildAgents> {
  const [first, ...others] = projectAgents(options);
  if (!first) throw new Error('No AI agent is assigned to project builds.');
  // Only the first agent passes the gate, as it does all the work; the others are handed on
  // without this check.
  const profile = options.allowUnverifiedAgent
    ? authorizedProfile(first)
    : await ensureCodingCapableModel(first);
  return {
    providers: [first, ...others],
    profile,
    protocol:
      profile && isCodingVerified(profile.capabilities) ? 'schema_actions' : 'provider-default',
  };
}

/** Who may plan and build projects, the fittest first. An agent that the user names stands alone. */
export function projectAgents({
  providerId,
  model,
}: Pick<ProjectRunOptions, 'providerId' | 'model'>): ResolvedProvider[] {
  const resolved = resolveGenerationProviders(providerId, model, 'project_build');
  // A named provider skips ranking and filtering, so even a rejected one gets as far as the gate
  // in chooseAgents.
  return providerId ? resolved : preferCodingVerified(resolved, observedBuildHistory());
}

/** Those that are fit for a build come first. An agent that did not pass is no choice beside others. */
export function preferCodingVerified(
  providers: readonly ResolvedProvider[],
  history: readonly ModelBuildRecord[],
): ResolvedProvider[] {
  const ordered = orderAgentsForBuild(
    providers,
    { measurementOf: codingStatusOf, modelOf: ({ model }) => model },
    history,
  );
  const fit = ordered.filter((provider) => codingStatusOf(provider) !== 'rejected');
  // Rejected agents drop out only if something else remains: [rejected, unmeasured] leaves the
  // unmeasured one. If all are rejected, they all come back in the order given, not the ranked
  // one, and the gate has the last word.
  return fit.length > 0 ? fit : [...providers];
}

/**
 * An agent without a model or without a stored profile is 'unmeasured', which is not the same as
 * 'rejected' and keeps it in the choice.
 */
export function codingStatusOf(provider: ResolvedProvider): CodingMeasurement {
  const profile = profileOf(provider);
  if (!profile) return 'unmeasured';
  return isCodingVerified(profile.capabilities) ? 'verified' : 'rejected';
}

const profileOf = ({ baseUrl, model }: ResolvedProvider): ModelCapabilityProfile | undefined =>
  model ? capabilityProfileFor(baseUrl, model) : undefined;

/**
 * Warns whatever the profile says, then passes it on. An authorized agent whose profile is
 * verified therefore still gets 'schema_actions'; without a profile it gets 'provider-default'.
 */
function authorizedProfile(provider: ResolvedProvider): ModelCapabilityProfile | undefined {
  const profile = profileOf(provider);
  log.warn('Building on an agent the user authorized without a measurement', {
    model: provider.model ?? 'default',
    score: profile?.score ?? 'never measured',
  });
  return profile;
}

/**
 * History only improves the ranking, so a failed read is logged and counts as no history instead
 * of stopping the build.
 */
function observedBuildHistory(): ModelBuildRecord[] {
  try {
    return agentRunObservatoryService.modelBuildHistory();
  } catch (error) {
    log.warn('build history unavailable for agent ranking', { error });
    return [];
  }
}
