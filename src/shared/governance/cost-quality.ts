/**
 * What AI calls cost, and how well the work goes that they are made for. Money is in US dollars,
 * times are ISO 8601 texts in UTC, rates are fractions from 0 to 1.
 */

/** Off lets every call pass, observe warns, and enforce stops calls above a budget. */
export const COST_MODES = ['off', 'observe', 'enforce'] as const;

/** What a budget can be set on. */
export const COST_SCOPE_TYPES = [
  'workspace',
  'project',
  'workflow',
  'app',
  'provider',
  'model',
] as const;
export type CostScopeType = (typeof COST_SCOPE_TYPES)[number];

export interface CostScope {
  readonly scopeType: CostScopeType;
  readonly scopeId: string;
  readonly scopeName: string;
}

/** Prices the calls to the models of one provider. The first rule that matches a call holds. */
export interface PricingRule {
  readonly id: string;
  readonly providerId: string;
  readonly providerName: string;
  /** `*` stands for any text. */
  readonly modelPattern: string;
  readonly inputUsdPerMillionTokens: number;
  readonly outputUsdPerMillionTokens: number;
}

export interface CostBudget extends CostScope {
  readonly id: string;
  readonly monthlyLimitUsd: number;
  /** The share of the limit from which on calls bring a warning: 0.8 for 80 %. */
  readonly warningPercent: number;
  readonly enabled: boolean;
}

export interface QualityTargets {
  readonly minimumSuccessRate: number;
  readonly minimumBuildSuccessRate: number;
  readonly maximumRetryRate: number;
}

export interface CostQualityConfiguration {
  readonly mode: (typeof COST_MODES)[number];
  /** How much output a call is expected to have before it is made. */
  readonly outputReservationTokens: number;
  readonly pricingRules: readonly PricingRule[];
  readonly budgets: readonly CostBudget[];
  readonly qualityTargets: QualityTargets;
}

export const DEFAULT_CONFIGURATION: CostQualityConfiguration = {
  mode: 'observe',
  outputReservationTokens: 2000,
  pricingRules: [],
  budgets: [],
  qualityTargets: {
    minimumSuccessRate: 0.9,
    minimumBuildSuccessRate: 0.9,
    maximumRetryRate: 0.15,
  },
};

type Draft<Entry extends { readonly id: string }> = Omit<Entry, 'id'> & { readonly id?: string };

/** A configuration to store. Rules and budgets without an id are new. */
export interface CostConfigurationDraft extends Omit<
  CostQualityConfiguration,
  'pricingRules' | 'budgets'
> {
  readonly pricingRules: readonly Draft<PricingRule>[];
  readonly budgets: readonly Draft<CostBudget>[];
}

/** An AI call that is about to be made. */
export interface PlannedAiCall {
  readonly taskId?: string | null;
  readonly providerId: string;
  readonly providerName: string;
  /** As the agent's card calls it. */
  readonly agentName?: string;
  readonly model: string;
  /** What the call is for: "chat". */
  readonly operation: string;
  readonly inputTokens: number;
  /** A model on this computer costs nothing where no rule prices it. */
  readonly isFree?: boolean;
}

/** Whom the cost of a call belongs to. */
export interface CostAttribution {
  readonly workspaceId: string;
  readonly workspaceName: string;
  readonly projectId: string | null;
  readonly projectName: string | null;
  readonly workflowId: string;
  readonly workflowName: string;
  readonly appId: string | null;
  readonly appName: string | null;
  readonly providerId: string;
  readonly providerName: string;
  readonly model: string;
}

/** Lets one AI call go ahead and holds its expected cost back until the call is recorded or released. */
export interface CostAuthorization {
  readonly id: string;
  readonly taskId: string | null;
  readonly operation: string;
  readonly inputTokens: number;
  /** Null when no rule prices the call, here and below. */
  readonly reservedCostUsd: number | null;
  readonly pricing: PricingRule | null;
  readonly attribution: CostAttribution;
}

/** An AI call that was made. */
export interface CostUsageEvent extends CostAttribution {
  readonly id: string;
  readonly taskId: string | null;
  readonly operation: string;
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly estimatedCostUsd: number | null;
  readonly recordedAt: string;
  /** How many calls the entry stands for, where it is the sum of older ones. */
  readonly calls?: number;
}

/** What was decided about a call before it was made. Only "denied" stops it. */
export interface CostDecision {
  readonly id: string;
  readonly taskId: string | null;
  readonly providerName: string;
  readonly model: string;
  readonly outcome: 'allowed' | 'warning' | 'denied' | 'unpriced';
  /** A sentence for the user. */
  readonly reason: string;
  readonly projectedCostUsd: number | null;
  readonly createdAt: string;
}

export interface UsageTotals {
  readonly calls: number;
  readonly tasks: number;
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly estimatedCostUsd: number;
  readonly unpricedCalls: number;
}

/** Null where there is nothing to measure. */
export interface QualityRates {
  /** Of the tasks that came to an end. */
  readonly successRate: number | null;
  readonly buildSuccessRate: number | null;
  readonly retryRate: number | null;
  readonly averageDurationMs: number | null;
}

export interface QualitySummary extends QualityRates {
  readonly analyzedTasks: number;
  /** True when there were more tasks than could be analysed. */
  readonly truncated: boolean;
  readonly completedTasks: number;
  readonly failedTasks: number;
  readonly targetState: 'insufficient-data' | 'warning' | 'healthy';
}

export interface BudgetStatus extends CostBudget {
  readonly spentUsd: number;
  /** Held back for calls under way. */
  readonly reservedUsd: number;
  readonly remainingUsd: number;
  /** The share of the limit that is spent or reserved; above 1 when it is exceeded. */
  readonly utilization: number;
  /** "unknown" when some of the calls have no price. */
  readonly state: 'unknown' | 'exceeded' | 'warning' | 'healthy';
}

export interface CostBreakdownRow extends CostScope, UsageTotals, QualityRates {}

/** The current calendar month in UTC. Lists begin with the newest. */
export interface CostQualityStatus {
  readonly canManage: boolean;
  /** "2026-05". */
  readonly month: string;
  readonly currency: 'USD';
  readonly configuration: CostQualityConfiguration;
  readonly totals: UsageTotals;
  readonly quality: QualitySummary;
  /** Those that are enabled. */
  readonly budgets: readonly BudgetStatus[];
  /** What a budget can be set on, as far as it is known. */
  readonly availableScopes: readonly CostScope[];
  /** The most expensive first. */
  readonly breakdown: readonly CostBreakdownRow[];
  readonly recentUsage: readonly CostUsageEvent[];
  /** Of any month. */
  readonly recentDecisions: readonly CostDecision[];
}
