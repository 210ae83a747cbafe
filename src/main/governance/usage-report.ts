import {
  COST_SCOPE_TYPES,
  type CostBreakdownRow,
  type CostScope,
  type CostUsageEvent,
  type UsageTotals,
} from '#shared/governance/cost-quality';

import { callsIn, eventScope, sumMoney } from './spending';
import { measureGroups } from './task-quality';

/** This installation, to which every call belongs. */
export const LOCAL_WORKSPACE = { id: 'workspace-local', name: 'This computer' } as const;

export function usageTotals(usage: readonly CostUsageEvent[]): UsageTotals {
  const costs = usage.map(({ estimatedCostUsd }) => estimatedCostUsd);
  return {
    calls: callsIn(usage),
    tasks: taskIdsOf(usage).length,
    inputTokens: usage.reduce((sum, { inputTokens }) => sum + inputTokens, 0),
    outputTokens: usage.reduce((sum, { outputTokens }) => sum + outputTokens, 0),
    estimatedCostUsd: sumMoney(costs),
    unpricedCalls: callsIn(usage.filter(({ estimatedCostUsd }) => estimatedCostUsd === null)),
  };
}

/** Each once. */
function taskIdsOf(usage: readonly CostUsageEvent[]): string[] {
  const ids = new Set(usage.map(({ taskId }) => taskId ?? ''));
  ids.delete('');
  return [...ids];
}

/** What calls were made for, with those calls, the newest first. */
interface ScopeUsage extends CostScope {
  readonly usage: CostUsageEvent[];
}

/** In the order in which the scopes first occur. */
export function usageByScope(usage: readonly CostUsageEvent[]): ScopeUsage[] {
  const scopes = new Map<string, ScopeUsage>();
  for (const event of usage) {
    for (const type of COST_SCOPE_TYPES) {
      const scope = eventScope(event, type);
      if (!scope) continue;
      const key = `${type}:${scope.scopeId}`;
      const known = scopes.get(key);
      if (known) known.usage.push(event);
      else scopes.set(key, { ...scope, usage: [event] });
    }
  }
  return [...scopes.values()];
}

/** What a budget can be set on: this computer, and whatever calls were made for. */
export function availableScopes(scopes: readonly ScopeUsage[]): CostScope[] {
  const { id: scopeId, name: scopeName } = LOCAL_WORKSPACE;
  const others = scopes
    .filter(({ scopeType }) => scopeType !== 'workspace')
    .flatMap(({ scopeType, usage }) =>
      usage.slice(-1).flatMap((oldest) => eventScope(oldest, scopeType) ?? []),
    );
  return [{ scopeType: 'workspace', scopeId, scopeName }, ...others];
}

/** The usage of each scope with the quality of its tasks, the most expensive scope first. */
export function buildBreakdown(scopes: readonly ScopeUsage[]): CostBreakdownRow[] {
  const qualityOf = measureGroups(scopes.map(({ usage }) => taskIdsOf(usage)));
  return scopes
    .map(({ usage, ...scope }, index) => ({ ...scope, ...usageTotals(usage), ...qualityOf(index) }))
    .sort((a, b) => b.estimatedCostUsd - a.estimatedCostUsd || tokensOf(b) - tokensOf(a));
}

const tokensOf = ({ inputTokens, outputTokens }: UsageTotals) => inputTokens + outputTokens;
