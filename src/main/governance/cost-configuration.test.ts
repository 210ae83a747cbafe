/*
 * Shows which flaws of a configuration are mended quietly and which are refused with a sentence.
 * The rule and the budget below are flawed on purpose, and the cases replace single parts of them.
 */
import { expect, test } from 'vitest';

import { DEFAULT_CONFIGURATION } from '#shared/governance/cost-quality';

import { normalizeConfiguration } from './cost-configuration';

const rule = {
  id: ' CP1 ',
  providerId: 'PV1',
  providerName: '  Open \n AI ',
  modelPattern: 'gpt*',
  inputUsdPerMillionTokens: 2,
  outputUsdPerMillionTokens: 8,
};
/**
 * It has the id that the rule claims after trimming, an unknown scope type, a name that is too
 * long, and a number for a flag.
 */
const budget = {
  id: 'CP1',
  scopeType: 'planet',
  scopeId: 'workspace-local',
  scopeName: 'x'.repeat(200),
  monthlyLimitUsd: 10,
  warningPercent: 0.8,
  enabled: 1,
};
const configuration = { ...DEFAULT_CONFIGURATION, pricingRules: [rule], budgets: [budget] };

test('rules and budgets get sound texts and ids that no other has', () => {
  const normalized = normalizeConfiguration({
    ...configuration,
    mode: 'strict',
    outputReservationTokens: 1e9,
  });
  // Rules are handled before budgets, so the rule keeps the shared id and the budget gets a new
  // one.
  expect(normalized).toEqual({
    ...DEFAULT_CONFIGURATION,
    outputReservationTokens: 10_000_000,
    pricingRules: [{ ...rule, id: 'CP1', providerName: 'Open AI' }],
    budgets: [
      {
        ...budget,
        id: expect.stringMatching(/^CB\d+$/),
        scopeType: 'workspace',
        scopeName: 'x'.repeat(150),
        enabled: true,
      },
    ],
  });
  // A second pass changes nothing, so ids stay the same when a stored configuration is saved
  // again.
  expect(normalizeConfiguration(normalized)).toEqual(normalized);
});

test.each([
  [{ pricingRules: [{ ...rule, modelPattern: ' ' }] }, 'Model pattern is required.'],
  [
    { pricingRules: [{ ...rule, inputUsdPerMillionTokens: Number.NaN }] },
    'Input price must be between 0 and 100000.',
  ],
  [
    { budgets: [{ ...budget, monthlyLimitUsd: 0 }] },
    'Monthly budget must be between 0.000001 and 100000000.',
  ],
  [{ qualityTargets: {} }, 'Minimum success rate must be between 0 and 1.'],
])('%j is refused', (part, message) => {
  // Quality targets have no defaults to fall back on: a missing one is no number and fails the
  // range check.
  expect(() => normalizeConfiguration({ ...configuration, ...part })).toThrow(message);
});
