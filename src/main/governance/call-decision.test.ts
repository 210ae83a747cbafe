/*
 * Checks the outcome and exact wording of budget decisions, and the figures of a budget's status.
 * The tables share one call and one $10 budget for its provider, and build their ledgers in memory
 * from usage events of a given cost. No reservations are involved, so the projected spend is what
 * was spent plus the new call.
 */
import { expect, test } from 'vitest';

import {
  type CostAttribution,
  type CostBudget,
  type CostUsageEvent,
  DEFAULT_CONFIGURATION,
} from '#shared/governance/cost-quality';

import { decideAiCall } from './call-decision';
import { budgetStatus } from './spending';

const call: CostAttribution = {
  workspaceId: 'workspace-local',
  workspaceName: 'This computer',
  projectId: null,
  projectName: null,
  workflowId: 'WF1',
  workflowName: 'Review',
  appId: null,
  appName: null,
  providerId: 'PV1',
  providerName: 'OPENAI',
  model: 'gpt-5',
};

const budget: CostBudget = {
  id: 'CB1',
  scopeType: 'provider',
  scopeId: 'PV1',
  scopeName: 'OpenAI',
  monthlyLimitUsd: 10,
  warningPercent: 0.8,
  enabled: true,
};

/**
 * Takes over the attribution of the shared call, so the provider budget applies to it. A null cost
 * makes it a usage event without a price.
 */
const spent = (estimatedCostUsd: number | null): CostUsageEvent => ({
  ...call,
  id: 'CU1',
  taskId: null,
  operation: 'chat',
  inputTokens: 1,
  outputTokens: 1,
  estimatedCostUsd,
  recordedAt: '2026-05-01T00:00:00.000Z',
});

const warned = 'OpenAI has reached its 80% budget warning threshold.';
const exceeded = 'OpenAI would exceed its $10.00 monthly budget.';
const unpriced = 'No pricing rule matches OPENAI / gpt-5';

// The warning begins at $8: 7.4 + 0.5 is 79% of the limit and passes, 7.6 + 0.5 is 81% and warns.
// Reaching the limit is not exceeding it, so 9.5 + 0.5 still only warns, while 9.6 + 0.5 is denied
// or, in observe mode, let through with the same reason.
test.each([
  ['enforce', 7.4, 0.5, 'allowed', 'Within configured monthly budgets.'],
  ['enforce', 7.6, 0.5, 'warning', warned],
  ['enforce', 9.5, 0.5, 'warning', warned],
  ['enforce', 9.6, 0.5, 'denied', exceeded],
  ['observe', 9.6, 0.5, 'warning', exceeded],
  ['off', 9.6, 0.5, 'allowed', 'Cost governance is disabled.'],
  // Sums of cents are rarely exact in binary.
  ['enforce', 9.7, 0.1 + 0.2, 'warning', warned],
  ['enforce', 0, null, 'denied', `${unpriced}; scoped budget compliance cannot be calculated.`],
  ['off', 0, null, 'unpriced', `${unpriced}; scoped budget compliance cannot be calculated.`],
] as const)('%s with $%d spent and a call of $%d: %s', (mode, before, cost, outcome, reason) => {
  const configuration = { ...DEFAULT_CONFIGURATION, mode, budgets: [budget] };
  const ledger = { usage: [spent(before)], reservations: [] };
  expect(decideAiCall(configuration, call, cost, ledger)).toEqual({ outcome, reason });
});

test('budgets of other scopes, and those switched off, do not count', () => {
  // Each budget misses the call for one reason: it is switched off, it names another provider, or
  // its scope is a project.
  const budgets: CostBudget[] = [
    { ...budget, enabled: false },
    { ...budget, scopeId: 'PV2' },
    { ...budget, scopeType: 'project' },
  ];
  const configuration = { ...DEFAULT_CONFIGURATION, mode: 'enforce', budgets } as const;
  // With $100 spent, a budget that applied by mistake would deny the call. Without a price,
  // enforce mode denies only where a budget applies, hence the plain "unpriced" below.
  const ledger = { usage: [spent(100)], reservations: [] };
  expect(decideAiCall(configuration, call, 1, ledger).outcome).toBe('allowed');
  expect(decideAiCall(configuration, call, null, ledger)).toEqual({
    outcome: 'unpriced',
    reason: `${unpriced}. Add a pricing rule to estimate cost for this call.`,
  });
});

test.each([
  [[7.9], { spentUsd: 7.9, remainingUsd: 2.1, state: 'healthy' }],
  [[7.9, 0.1], { spentUsd: 8, utilization: 0.8, state: 'warning' }],
  [[9.7, 0.1, 0.2], { spentUsd: 10, remainingUsd: 0, utilization: 1, state: 'exceeded' }],
  [[11], { remainingUsd: 0, utilization: 1.1, state: 'exceeded' }],
  [[1, null], { spentUsd: 1, state: 'unknown' }],
  [[11, null], { spentUsd: 11, state: 'exceeded' }],
])('a budget of $10 after calls of %j', (costs, status) => {
  // The remaining money stops at zero while utilization goes on to 1.1. A call without a price
  // makes the state unknown, unless the priced calls alone have used the budget up.
  const ledger = { usage: costs.map(spent), reservations: [] };
  expect(budgetStatus(budget, ledger)).toMatchObject(status);
});
