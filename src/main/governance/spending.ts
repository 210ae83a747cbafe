import type {
  BudgetStatus,
  CostAttribution,
  CostAuthorization,
  CostBudget,
  CostScope,
  CostScopeType,
  CostUsageEvent,
  PricingRule,
} from '#shared/governance/cost-quality';
import { matchesWildcard } from '#shared/governance/wildcard';

/** Calls that were made, and calls under way whose expected cost is held back. */
export interface Ledger {
  readonly usage: readonly CostUsageEvent[];
  readonly reservations: readonly CostAuthorization[];
}

/** Dollars to the millionth. */
export const roundMoney = (dollars: number): number =>
  Math.round((dollars + Number.EPSILON) * 1_000_000) / 1_000_000;

export const sumMoney = (amounts: readonly (number | null)[]): number =>
  roundMoney(amounts.reduce<number>((sum, amount) => sum + (amount ?? 0), 0));

/** An entry for many older calls counts as all of them. */
export const callsIn = (usage: readonly CostUsageEvent[]): number =>
  usage.reduce((sum, { calls = 1 }) => sum + calls, 0);

/** Null when the call has no price. */
export function estimateCost(
  pricing: PricingRule | null,
  inputTokens: number,
  outputTokens: number,
): number | null {
  if (!pricing) return null;
  const { inputUsdPerMillionTokens, outputUsdPerMillionTokens } = pricing;
  const millionths =
    inputTokens * inputUsdPerMillionTokens + outputTokens * outputUsdPerMillionTokens;
  return roundMoney(millionths / 1_000_000);
}

export function findPricing(
  rules: readonly PricingRule[],
  { providerId, providerName, model }: CostAttribution,
): PricingRule | null {
  const name = providerName.toLowerCase();
  const rule = rules.find(
    (candidate) =>
      (candidate.providerId === providerId || candidate.providerName.toLowerCase() === name) &&
      matchesWildcard(model, candidate.modelPattern),
  );
  return rule ?? null;
}

/** The price of a model that runs on the user's own machine. */
export const freeOfCharge = ({ providerId, providerName }: CostAttribution): PricingRule => ({
  id: 'free',
  providerId,
  providerName,
  modelPattern: '*',
  inputUsdPerMillionTokens: 0,
  outputUsdPerMillionTokens: 0,
});

const SCOPE_FIELDS: {
  readonly [Type in CostScopeType]: readonly [
    id: keyof CostAttribution,
    name: keyof CostAttribution,
  ];
} = {
  workspace: ['workspaceId', 'workspaceName'],
  project: ['projectId', 'projectName'],
  workflow: ['workflowId', 'workflowName'],
  app: ['appId', 'appName'],
  provider: ['providerId', 'providerName'],
  model: ['model', 'model'],
};

/** Null when the call belongs to nothing of that type. */
export function eventScope(call: CostAttribution, scopeType: CostScopeType): CostScope | null {
  const [id, name] = SCOPE_FIELDS[scopeType];
  const scopeId = call[id];
  return scopeId === null ? null : { scopeType, scopeId, scopeName: call[name] ?? scopeId };
}

export const appliesTo = ({ scopeType, scopeId }: CostBudget, call: CostAttribution): boolean =>
  call[SCOPE_FIELDS[scopeType][0]] === scopeId;

/** What the budget's scope will have spent after one more call. */
export function projectedSpend(budget: CostBudget, ledger: Ledger, nextCost: number): number {
  const { spentUsd, reservedUsd } = spending(budget, ledger);
  return sumMoney([spentUsd, reservedUsd, nextCost]);
}

export function budgetStatus(budget: CostBudget, ledger: Ledger): BudgetStatus {
  const { spentUsd, reservedUsd, hasUnpriced } = spending(budget, ledger);
  const usedUsd = sumMoney([spentUsd, reservedUsd]);
  const utilization = usedUsd / budget.monthlyLimitUsd;
  const remainingUsd = Math.max(0, roundMoney(budget.monthlyLimitUsd - usedUsd));
  const known = budgetState(budget, utilization);
  // Calls without a price can only have cost more.
  const state = hasUnpriced && known === 'healthy' ? 'unknown' : known;
  return { ...budget, spentUsd, reservedUsd, remainingUsd, utilization, state };
}

/** A budget counts as exceeded once it is used up; a call is stopped only when it would go beyond. */
function budgetState({ warningPercent }: CostBudget, utilization: number): BudgetStatus['state'] {
  if (utilization >= 1) return 'exceeded';
  return utilization >= warningPercent ? 'warning' : 'healthy';
}

function spending(budget: CostBudget, { usage, reservations }: Ledger) {
  const costs = usage
    .filter((event) => appliesTo(budget, event))
    .map(({ estimatedCostUsd }) => estimatedCostUsd);
  const reserved = reservations
    .filter(({ attribution }) => appliesTo(budget, attribution))
    .map(({ reservedCostUsd }) => reservedCostUsd);
  return {
    spentUsd: sumMoney(costs),
    reservedUsd: sumMoney(reserved),
    hasUnpriced: costs.includes(null),
  };
}
