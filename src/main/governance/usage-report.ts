import {
  COST_SCOPE_TYPES,
  type CostBreakdownRow,
  type CostScope,
  type CostUsageEvent,
  type UsageTotals,
} from '#shared/governance/cost-quality';

import { eventScope, sumMoney } from './spending';
import { qualityRates, type TaskOutcome } from './task-quality';

/** This installation, to which every call belongs. */
export const LOCAL_WORKSPACE = { id: 'workspace-local', name: 'This computer' } as const;

export function usageTotals(usage: readonly CostUsageEvent[]): UsageTotals {
  const costs = usage.map(({ estimatedCostUsd }) => estimatedCostUsd);
  return {
    calls: usage.length,
    tasks: taskIdsOf(usage).length,
    inputTokens: usage.reduce((sum, { inputTokens }) => sum + inputTokens, 0),
    outputTokens: usage.reduce((sum, { outputTokens }) => sum + outputTokens, 0),
    estimatedCostUsd: sumMoney(costs),
    unpricedCalls: costs.filter((cost) => cost === null).length,
  };
}

/** Each once. */
export const taskIdsOf = (usage: readonly CostUsageEvent[]): string[] => [
  ...new Set(usage.flatMap(({ taskId }) => taskId || [])),
];

/** What a budget can be set on: this computer, and whatever calls were made for. */
export function availableScopes(usage: readonly CostUsageEvent[]): CostScope[] {
  const scopes = new Map<string, CostScope>();
  const add = (scope: CostScope) => scopes.set(keyOf(scope), scope);
  add({
    scopeType: 'workspace',
    scopeId: LOCAL_WORKSPACE.id,
    scopeName: LOCAL_WORKSPACE.name,
  });
  usage.flatMap(scopesOf).forEach(add);
  return [...scopes.values()];
}

/** The usage of each scope with the quality of its tasks, the most expensive scope first. */
export function buildBreakdown(
  usage: readonly CostUsageEvent[],
  outcomes: readonly TaskOutcome[],
): CostBreakdownRow[] {
  const shares = usage.flatMap((event) => scopesOf(event).map((scope) => ({ scope, event })));
  const outcomeOf = new Map(outcomes.map((outcome) => [outcome.id, outcome]));
  return [...Map.groupBy(shares, ({ scope }) => keyOf(scope)).values()]
    .flatMap((group) => {
      const [first] = group;
      if (!first) return [];
      const events = group.map(({ event }) => event);
      const tasks = taskIdsOf(events).flatMap((id) => outcomeOf.get(id) ?? []);
      return { ...first.scope, ...usageTotals(events), ...qualityRates(tasks) };
    })
    .sort((a, b) => b.estimatedCostUsd - a.estimatedCostUsd || tokensOf(b) - tokensOf(a));
}

const scopesOf = (event: CostUsageEvent): CostScope[] =>
  COST_SCOPE_TYPES.flatMap((type) => eventScope(event, type) ?? []);

const keyOf = ({ scopeType, scopeId }: CostScope) => `${scopeType}:${scopeId}`;

const tokensOf = ({ inputTokens, outputTokens }: UsageTotals) => inputTokens + outputTokens;
