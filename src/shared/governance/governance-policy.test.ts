/*
 * Checks that normalizing turns any input into a complete policy, with each row naming only what
 * departs from the defaults.
 */
import { expect, test } from 'vitest';

import {
  DEFAULT_GOVERNANCE_POLICY,
  normalizeGovernancePolicy,
} from '#shared/governance/governance-policy';

/**
 * More than the limit of 200 patterns, so the row that uses them shows that the first 200 are
 * kept.
 */
const hosts = Array.from({ length: 250 }, (_, index) => `host-${index}`);

test.each([
  [undefined, {}],
  [{ mode: 'Enforce', allowedModels: 'gpt' }, {}],
  [
    { mode: 'enforce', allowedModels: [' gpt ', 'gpt', '', 'o*'], allowedOutboundHosts: hosts },
    { mode: 'enforce', allowedModels: ['gpt', 'o*'], allowedOutboundHosts: hosts.slice(0, 200) },
  ],
  [{ maxEstimatedCostUsd: '' }, {}],
  [{ maxEstimatedCostUsd: -1 }, {}],
  [{ maxEstimatedCostUsd: 'much' }, {}],
  [{ maxEstimatedCostUsd: '7.5' }, { maxEstimatedCostUsd: 7.5 }],
  [{ maxEstimatedCostUsd: 2_000_000 }, { maxEstimatedCostUsd: 1_000_000 }],
])('%j', (given, kept) => {
  expect(normalizeGovernancePolicy(given)).toEqual({ ...DEFAULT_GOVERNANCE_POLICY, ...kept });
});
