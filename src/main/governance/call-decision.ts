import type {
  CostAttribution,
  CostBudget,
  CostDecision,
  CostQualityConfiguration,
} from '#shared/governance/cost-quality';

import { appliesTo, type Ledger, projectedSpend } from './spending';

type Verdict = Pick<CostDecision, 'outcome' | 'reason'>;

/**
 * Decides about a call of this expected cost, or of none that is known, by what the ledger says of
 * the month so far.
 */
export function decideAiCall(
  { mode, budgets }: CostQualityConfiguration,
  call: CostAttribution,
  cost: number | null,
  ledger: Ledger,
): Verdict {
  const applying = budgets.filter((budget) => budget.enabled && appliesTo(budget, call));
  if (cost === null) {
    const missing = `No pricing rule matches ${call.providerName} / ${call.model}`;
    if (applying.length === 0) {
      const reason = `${missing}. Add a pricing rule to estimate cost for this call.`;
      return { outcome: 'unpriced', reason };
    }
    const reason = `${missing}; scoped budget compliance cannot be calculated.`;
    return { outcome: mode === 'enforce' ? 'denied' : 'unpriced', reason };
  }

  // What costs nothing goes on when the month's money is spent.
  const finding = cost > 0 ? findPressedBudget(applying, cost, ledger) : undefined;
  if (!finding) return { outcome: 'allowed', reason: 'Within configured monthly budgets.' };
  if (mode === 'off') return { outcome: 'allowed', reason: 'Cost governance is disabled.' };
  const { exceeded, reason } = finding;
  return { outcome: exceeded && mode === 'enforce' ? 'denied' : 'warning', reason };
}

/** The first budget that the call would exceed, else the first that it brings to its warning. */
function findPressedBudget(budgets: readonly CostBudget[], cost: number, ledger: Ledger) {
  const projections = budgets.map((budget) => ({
    ...budget,
    projectedUsd: projectedSpend(budget, ledger, cost),
  }));
  const exceeded = projections.find((budget) => budget.projectedUsd > budget.monthlyLimitUsd);
  if (exceeded) {
    const limit = exceeded.monthlyLimitUsd.toFixed(2);
    const reason = `${exceeded.scopeName} would exceed its $${limit} monthly budget.`;
    return { exceeded: true, reason };
  }
  const warned = projections.find(
    (budget) => budget.projectedUsd / budget.monthlyLimitUsd >= budget.warningPercent,
  );
  if (!warned) return undefined;
  const threshold = (warned.warningPercent * 100).toFixed(0);
  const reason = `${warned.scopeName} has reached its ${threshold}% budget warning threshold.`;
  return { exceeded: false, reason };
}
