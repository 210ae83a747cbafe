/*
 * Builds a configuration from an unknown value, field by field. Some flaws are mended without
 * notice: an unknown mode or scope type, a missing or repeated id, an odd token reservation, and
 * texts or lists that are too long. Missing texts, numbers out of range and values that are no
 * lists throw an error that carries the field's label.
 */
import {
  COST_MODES,
  COST_SCOPE_TYPES,
  type CostBudget,
  type CostQualityConfiguration,
  DEFAULT_CONFIGURATION,
  type PricingRule,
  type QualityTargets,
} from '#shared/governance/cost-quality';
import { oneOf } from '#shared/one-of';

import { generateId } from '../core/generate-id';

/**
 * Entries beyond these limits are cut off before they are checked, so a flawed rule after the
 * 250th is dropped and raises no error.
 */
const MAX_RULES = 250;
const MAX_BUDGETS = 500;
const MAX_TEXT_LENGTH = 150;
const MAX_RESERVED_TOKENS = 10_000_000;

type Given<Type> = Partial<Record<keyof Type, unknown>>;

/** A sound configuration from a given one. What cannot be made sound fails with a sentence about it. */
export function normalizeConfiguration(configuration: unknown): CostQualityConfiguration {
  // Object() makes even null readable, with each field undefined; such input then fails at the
  // pricing rules, which must be a list.
  const given: Given<CostQualityConfiguration> = Object(configuration);
  // Shared by rules and budgets, so an id taken by a rule is not given to a budget as well.
  const takenIds = new Set<string>();
  return {
    mode: oneOf(given.mode, COST_MODES, DEFAULT_CONFIGURATION.mode),
    outputReservationTokens: reservation(given.outputReservationTokens),
    pricingRules: list('Pricing rules', given.pricingRules)
      .slice(0, MAX_RULES)
      .map((rule) => pricingRule(Object(rule), takenIds)),
    budgets: list('Budgets', given.budgets)
      .slice(0, MAX_BUDGETS)
      .map((budget) => costBudget(Object(budget), takenIds)),
    qualityTargets: qualityTargets(Object(given.qualityTargets)),
  };
}

const pricingRule = (given: Given<PricingRule>, takenIds: Set<string>): PricingRule => ({
  id: uniqueId('CP', given.id, takenIds),
  providerId: text('Provider ID', given.providerId),
  providerName: text('Provider name', given.providerName),
  modelPattern: text('Model pattern', given.modelPattern),
  inputUsdPerMillionTokens: within('Input price', given.inputUsdPerMillionTokens, 0, 100_000),
  outputUsdPerMillionTokens: within('Output price', given.outputUsdPerMillionTokens, 0, 100_000),
});

/**
 * The limit has to be above zero because the budget decision divides the projected spend by it.
 */
const costBudget = (given: Given<CostBudget>, takenIds: Set<string>): CostBudget => ({
  id: uniqueId('CB', given.id, takenIds),
  scopeType: oneOf(given.scopeType, COST_SCOPE_TYPES, 'workspace'),
  scopeId: text('Budget scope', given.scopeId),
  scopeName: text('Budget name', given.scopeName),
  monthlyLimitUsd: within('Monthly budget', given.monthlyLimitUsd, 0.000001, 100_000_000),
  warningPercent: within('Warning threshold', given.warningPercent, 0.01, 1),
  enabled: Boolean(given.enabled),
});

const qualityTargets = (given: Given<QualityTargets>): QualityTargets => ({
  minimumSuccessRate: within('Minimum success rate', given.minimumSuccessRate, 0, 1),
  minimumBuildSuccessRate: within(
    'Minimum build success rate',
    given.minimumBuildSuccessRate,
    0,
    1,
  ),
  maximumRetryRate: within('Maximum retry rate', given.maximumRetryRate, 0, 1),
});

/**
 * The first entry to claim an id keeps it; later ones, and those without an id, get a generated
 * one.
 */
function uniqueId(prefix: string, given: unknown, taken: Set<string>): string {
  const own = typeof given === 'string' ? given.trim() : '';
  const id = own && !taken.has(own) ? own : generateId(prefix);
  taken.add(id);
  return id;
}

/**
 * Does not throw: -3 becomes 0, 1.5 becomes 2, and the text "500" becomes 0, as Number.isFinite
 * does not convert.
 */
function reservation(given: unknown): number {
  const tokens = Number.isFinite(given) ? Math.round(Number(given)) : 0;
  return Math.min(Math.max(tokens, 0), MAX_RESERVED_TOKENS);
}

function list(label: string, given: unknown): readonly unknown[] {
  if (!Array.isArray(given)) throw new Error(`${label} must be a list.`);
  return given;
}

/**
 * Line breaks and runs of blanks shrink to one space before the text is cut to its greatest
 * length.
 */
function text(label: string, given: unknown): string {
  const words = typeof given === 'string' ? given.trim().replace(/\s+/g, ' ') : '';
  if (!words) throw new Error(`${label} is required.`);
  return words.slice(0, MAX_TEXT_LENGTH);
}

/**
 * Both bounds are allowed. NaN fails the comparisons and is refused, as is a number given as text.
 */
function within(label: string, given: unknown, lowest: number, highest: number): number {
  if (typeof given === 'number' && given >= lowest && given <= highest) return given;
  throw new Error(`${label} must be between ${lowest} and ${highest}.`);
}
