/*
 * Supplies the costs and quality figures of the simulated office. The constants hold one price
 * rule, one budget and a set of totals, and `costStatus` derives from them what is spent and left.
 * The figures are chosen to agree, so a change to one calls for a look at the others.
 */
import {
  type CostQualityConfiguration,
  type CostQualityStatus,
  type CostScope,
  DEFAULT_CONFIGURATION,
} from '#shared/governance/cost-quality';

const WORKSPACE: CostScope = { scopeType: 'workspace', scopeId: 'local', scopeName: 'Office' };
const SCOPES: readonly CostScope[] = [
  WORKSPACE,
  { scopeType: 'provider', scopeId: 'provider-2', scopeName: 'OPENAI' },
];

const CONFIGURATION: CostQualityConfiguration = {
  ...DEFAULT_CONFIGURATION,
  pricingRules: [
    {
      id: 'price-1',
      providerId: 'provider-2',
      providerName: 'OPENAI',
      modelPattern: 'gpt-*',
      inputUsdPerMillionTokens: 2.5,
      outputUsdPerMillionTokens: 10,
    },
  ],
  budgets: [
    { id: 'budget-1', ...WORKSPACE, monthlyLimitUsd: 100, warningPercent: 0.8, enabled: true },
  ],
};

/**
 * The cost follows from the price rule above: 0.412 million input tokens at 2.5 make 1.03, and
 * 0.096 million output tokens at 10 make 0.96, together 1.99.
 */
const TOTALS = {
  calls: 128,
  tasks: 3,
  inputTokens: 412_000,
  outputTokens: 96_000,
  estimatedCostUsd: 1.99,
  unpricedCalls: 0,
};
/**
 * The success rate matches the 38 completed of 40 analysed tasks below.
 */
const RATES = {
  successRate: 0.95,
  buildSuccessRate: 0.92,
  retryRate: 0.08,
  averageDurationMs: 74_000,
};

/**
 * With 1.99 spent of 100, 98.01 remains and the utilization is 0.0199, far below the warning at
 * 0.8, which is why the fixed state 'healthy' fits.
 */
export function costStatus(now: number): CostQualityStatus {
  const spentUsd = TOTALS.estimatedCostUsd;
  const time = new Date(now).toISOString();
  return {
    canManage: true,
    month: new Date().toISOString().slice(0, 7),
    currency: 'USD',
    configuration: structuredClone(CONFIGURATION),
    totals: TOTALS,
    quality: {
      ...RATES,
      analyzedTasks: 40,
      truncated: false,
      completedTasks: 38,
      failedTasks: 2,
      targetState: 'healthy',
    },
    budgets: CONFIGURATION.budgets
      .filter(({ enabled }) => enabled)
      .map((budget) => ({
        ...budget,
        spentUsd,
        reservedUsd: 0,
        remainingUsd: budget.monthlyLimitUsd - spentUsd,
        utilization: spentUsd / budget.monthlyLimitUsd,
        state: 'healthy',
      })),
    availableScopes: SCOPES,
    breakdown: SCOPES.map((scope) => ({ ...scope, ...TOTALS, ...RATES })),
    recentUsage: [],
    recentDecisions: [
      {
        id: 'decision-1',
        taskId: 'task-1',
        providerName: 'OPENAI',
        model: 'gpt-office',
        outcome: 'allowed',
        reason: 'Within configured monthly budgets.',
        projectedCostUsd: 0.02,
        createdAt: time,
      },
    ],
  };
}
