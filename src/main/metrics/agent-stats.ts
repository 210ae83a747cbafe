/*
 * Builds the usage figures of each configured agent and their totals over all agents. Samples are
 * read once per kind, as records keyed by the full metric name, and every agent then picks its own
 * entries from them by the keys that sampleKeys allows it. The totals are summed from the finished
 * agent rows, so a sample that belongs to no listed agent counts nowhere.
 */
import type { AnswerOf } from '#shared/commands/commands';
import type { ProviderConfig, ProviderStats } from '#shared/records/provider';

import { metricsRepo } from '../database/repos/metrics-repo';
import { getRecentProviderErrors } from '../providers/gateway/provider-error-log';
import { providerService } from '../providers/provider-service';

const MOST_ERRORS = 20;

/** How much each agent worked, and what went wrong. */
export function agentStats(): AnswerOf<'agent:stats'> {
  const agents = providerService.list();
  const figures = {
    runs: metricsRepo.countLike('provider.usage.'),
    rateLimits: metricsRepo.countLike('provider.rateLimited.'),
    errors: metricsRepo.countLike('provider.error.'),
    input: metricsRepo.sumLike('provider.tokens.input.'),
    output: metricsRepo.sumLike('provider.tokens.output.'),
  };
  const providers = agents.map((agent): ProviderStats => {
    const keys = sampleKeys(agent, agents);
    // Looks up exact names only: a sample `provider.tokens.output.P2.chat` adds nothing to agent
    // P2. A key without samples counts as 0.
    const figure = (samples: Readonly<Record<string, number>>, prefix: string) =>
      keys.reduce((sum, key) => sum + (samples[`provider.${prefix}.${key}`] ?? 0), 0);
    // Kept unrounded, because the total is rounded from the exact sum: 1.4 in and 1.4 out show as
    // 1 and 1, but as 3 together.
    const input = figure(figures.input, 'tokens.input');
    const output = figure(figures.output, 'tokens.output');
    return {
      id: agent.id,
      providerName: agent.providerName,
      baseUrl: agent.baseUrl,
      active: agent.active,
      runs: figure(figures.runs, 'usage'),
      tokensInput: Math.round(input),
      tokensOutput: Math.round(output),
      tokensTotal: Math.round(input + output),
      rateLimits: figure(figures.rateLimits, 'rateLimited'),
      errors: figure(figures.errors, 'error'),
      recentErrors: getRecentProviderErrors(agent.id).slice(0, MOST_ERRORS),
    };
  });
  const total = (key: 'runs' | 'tokensTotal' | 'errors' | 'rateLimits') =>
    providers.reduce((sum, provider) => sum + provider[key], 0);
  return {
    providers,
    totals: {
      runs: total('runs'),
      tokensTotal: total('tokensTotal'),
      errors: total('errors'),
      rateLimits: total('rateLimits'),
    },
  };
}

/** Older samples bear the agent's name. They are its own only when no other agent has that name. */
function sampleKeys(
  { id, providerName }: ProviderConfig,
  agents: readonly ProviderConfig[],
): readonly string[] {
  const namesakes = agents.filter((agent) => agent.providerName === providerName);
  // The name is cleaned the way it must stand in a metric: each run of other characters becomes
  // one underscore, so `Open AI (EU)` is looked up as `Open_AI_EU_`.
  return namesakes.length === 1 ? [id, providerName.replaceAll(/[^\w-]+/g, '_')] : [id];
}
