import { oneOf } from '#shared/one-of';

export const POLICY_MODES = ['off', 'audit', 'enforce'] as const;
export const DESTRUCTIVE_ACTION_RULES = ['allow', 'audit', 'deny'] as const;
export const PROMOTION_RULES = ['allow', 'require-approval', 'deny'] as const;

const MAX_PATTERNS = 200;
const MAX_COST_USD = 1_000_000;

/** What an organization lets its agents and workflows do. An empty list restricts nothing. */
export interface GovernancePolicy {
  readonly mode: (typeof POLICY_MODES)[number];
  /** Ids or names of providers; `*` stands for any text, here and in the other lists. */
  readonly allowedProviderIds: readonly string[];
  readonly allowedModels: readonly string[];
  readonly allowedOutboundHosts: readonly string[];
  readonly destructiveActions: (typeof DESTRUCTIVE_ACTION_RULES)[number];
  readonly productionPromotion: (typeof PROMOTION_RULES)[number];
  /** Null sets no ceiling. */
  readonly maxEstimatedCostUsd: number | null;
}

export const DEFAULT_GOVERNANCE_POLICY: GovernancePolicy = {
  mode: 'audit',
  allowedProviderIds: [],
  allowedModels: [],
  allowedOutboundHosts: [],
  destructiveActions: 'audit',
  productionPromotion: 'require-approval',
  maxEstimatedCostUsd: null,
};

/** A complete policy from anything: what is missing or unknown takes the default. */
export function normalizeGovernancePolicy(policy: unknown): GovernancePolicy {
  const given: Partial<Record<keyof GovernancePolicy, unknown>> = Object(policy);
  const fallback = DEFAULT_GOVERNANCE_POLICY;
  return {
    mode: oneOf(given.mode, POLICY_MODES, fallback.mode),
    allowedProviderIds: patterns(given.allowedProviderIds),
    allowedModels: patterns(given.allowedModels),
    allowedOutboundHosts: patterns(given.allowedOutboundHosts),
    destructiveActions: oneOf(
      given.destructiveActions,
      DESTRUCTIVE_ACTION_RULES,
      fallback.destructiveActions,
    ),
    productionPromotion: oneOf(
      given.productionPromotion,
      PROMOTION_RULES,
      fallback.productionPromotion,
    ),
    maxEstimatedCostUsd: ceiling(given.maxEstimatedCostUsd),
  };
}

function patterns(list: unknown): string[] {
  if (!Array.isArray(list)) return [];
  const texts = list.map((item: unknown) => String(item).trim()).filter(Boolean);
  return [...new Set(texts)].slice(0, MAX_PATTERNS);
}

function ceiling(value: unknown): number | null {
  if (value == null || value === '') return null;
  const cost = Number(value);
  return cost >= 0 && Number.isFinite(cost) ? Math.min(cost, MAX_COST_USD) : null;
}
