/*
 * Declares how the cost and quality settings are read and replaced, and the event that tells of a
 * change. The event carries a time but no figures, so a listener that needs them has to ask for
 * `status`. Both commands answer that same status type.
 */
import { answers, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import {
  COST_MODES,
  COST_SCOPE_TYPES,
  type CostQualityStatus,
} from '#shared/governance/cost-quality';

export const events = eventGroup({
  /** The moment at which costs, budgets or their configuration changed. */
  costQualityUpdated: carries<{ readonly at: string }>(),
});

/** What AI calls may cost, and how well tasks should go. */
export const commands = commandGroup('costQuality', {
  status: {},
  updateConfiguration: { channel: 'costQuality:update-configuration' },
});

/** What AI calls may cost, and how well tasks should go. */
function costConfigurationSchema() {
  // Shared by pricing rules and budgets; an entry without an id passes, one with an empty id
  // fails.
  const id = z.string().min(1).max(150).optional();
  const name = z.string().trim().min(1).max(150);
  // Zero passes, so a model can be priced as free.
  const price = z.number().min(0).max(100_000);
  // A share of one, not a percentage: 0.95 passes and 95 fails.
  const rate = z.number().min(0).max(1);
  const pricingRule = z.strictObject({
    id,
    providerId: name,
    providerName: name,
    modelPattern: name,
    inputUsdPerMillionTokens: price,
    outputUsdPerMillionTokens: price,
  });
  // The limit must be above zero. `warningPercent` is a fraction despite its name: 0.8 passes, 80
  // fails.
  const budget = z.strictObject({
    id,
    scopeType: z.enum(COST_SCOPE_TYPES),
    scopeId: name,
    scopeName: name,
    monthlyLimitUsd: z.number().positive().max(100_000_000),
    warningPercent: z.number().min(0.01).max(1),
    enabled: z.boolean(),
  });
  return z.strictObject({
    mode: z.enum(COST_MODES),
    outputReservationTokens: z.int().min(0).max(10_000_000),
    pricingRules: z.array(pricingRule).max(250),
    budgets: z.array(budget).max(500),
    qualityTargets: z.strictObject({
      minimumSuccessRate: rate,
      minimumBuildSuccessRate: rate,
      maximumRetryRate: rate,
    }),
  });
}

export const contracts = () => ({
  status: answers<CostQualityStatus>(),
  updateConfiguration: takes(costConfigurationSchema).answers<CostQualityStatus>(),
});
