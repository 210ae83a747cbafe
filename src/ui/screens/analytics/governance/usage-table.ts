/*
 * Filters and sorts the cost breakdown for the usage table, without any state. A row must match
 * the scope filter and contain the search text in its name, id or scope type; the comparison for
 * the chosen column then orders what is left.
 */
import type { CostBreakdownRow, CostScopeType } from '#shared/governance/cost-quality';

export type SortField = 'name' | 'calls' | 'tokens' | 'cost' | 'success' | 'retry';
export type ScopeFilter = 'ALL' | CostScopeType;

export interface UsageQuery {
  readonly search: string;
  readonly scopeFilter: ScopeFilter;
  readonly sortField: SortField;
  readonly sortDir: 'asc' | 'desc';
}

type Row = CostBreakdownRow;

/** How two rows compare by each column. What has no rate comes before the lowest one. */
const COMPARISONS: Readonly<Record<SortField, (one: Row, other: Row) => number>> = {
  name: (one, other) => (one.scopeName ?? '').localeCompare(other.scopeName ?? ''),
  calls: (one, other) => one.calls - other.calls,
  tokens: (one, other) => tokensOf(one) - tokensOf(other),
  cost: (one, other) => one.estimatedCostUsd - other.estimatedCostUsd,
  // Real rates start at 0, so -1 sets a missing one apart. Null, 0 and 0.5 sort in that order
  // ascending; descending puts null last.
  success: (one, other) => (one.successRate ?? -1) - (other.successRate ?? -1),
  retry: (one, other) => (one.retryRate ?? -1) - (other.retryRate ?? -1),
};

export function tokensOf({ inputTokens, outputTokens }: Row): number {
  return inputTokens + outputTokens;
}

export function filteredBreakdown(rows: readonly Row[], query: UsageQuery): Row[] {
  const { scopeFilter, sortField, sortDir } = query;
  const search = query.search.trim().toLowerCase();
  const compare = COMPARISONS[sortField];
  const direction = sortDir === 'desc' ? -1 : 1;
  // The filters build a new array, so the sort, which works in place, leaves the caller's rows in
  // their order.
  return rows
    .filter(({ scopeType }) => scopeFilter === 'ALL' || scopeType === scopeFilter)
    .filter(
      ({ scopeName, scopeId, scopeType }) =>
        !search ||
        [scopeName, scopeId, scopeType].some((text) => text?.toLowerCase().includes(search)),
    )
    .sort((one, other) => direction * compare(one, other));
}
