/*
 * Checks the verdicts of `evaluateGovernancePolicy` from the outside. The table runs each case
 * under an enforced policy, so that a broken rule shows up as a denial unless it only asks for an
 * audit. The last test then covers the two modes in which nothing is denied.
 */
import { expect, test } from 'vitest';

import {
  evaluateGovernancePolicy,
  type GovernanceAction,
  type GovernanceContext,
} from '#shared/governance/governance-decision';
import {
  DEFAULT_GOVERNANCE_POLICY,
  type GovernancePolicy,
} from '#shared/governance/governance-policy';

/**
 * Outcome, matched rule and reason, in the order in which the table's callback takes a verdict
 * apart.
 */
const nothingBroken = ['allow', 'default.allow', 'No configured rule blocks this action.'];

/**
 * The policy lists only what differs from the defaults. The annotation also keeps the action in
 * the mapped rows a literal type instead of a plain string.
 */
type Case = [
  action: GovernanceAction,
  policy: Partial<GovernancePolicy>,
  context: GovernanceContext,
  verdict: readonly unknown[],
];

// Several rows sit on a boundary. A blank provider id falls back to the name "GROQ", a cost of 0
// passes a ceiling of 0, and "badexample.org" fails `*.example.org` because the dot before the
// domain has to match too.
test.each<Case>([
  ['provider.use', {}, {}, nothingBroken],
  [
    'provider.use',
    { allowedProviderIds: ['OPENAI'], allowedModels: ['gpt-*'] },
    { providerId: 'PV1', providerName: 'openai', model: 'GPT-5' },
    nothingBroken,
  ],
  [
    'provider.use',
    { allowedProviderIds: ['PV2'], allowedModels: ['gpt-*'] },
    { providerId: ' ', providerName: 'GROQ', model: 'x' },
    ['deny', 'providers.allowed', 'Provider "GROQ" is outside the allowed provider list.'],
  ],
  [
    'provider.use',
    { allowedModels: ['gpt-*'] },
    {},
    ['deny', 'models.allowed', 'Model "unknown" is outside the allowed model list.'],
  ],
  [
    'network.request',
    { allowedOutboundHosts: ['*.Example.org'] },
    { host: 'A.b.example.ORG.' },
    nothingBroken,
  ],
  [
    'network.request',
    { allowedOutboundHosts: ['api.example.org'] },
    { host: 'API.example.org' },
    nothingBroken,
  ],
  [
    'network.request',
    { allowedOutboundHosts: ['*.münchen.de'] },
    { host: new URL('https://www.münchen.de').hostname },
    nothingBroken,
  ],
  ...['example.org', 'badexample.org', 'example.org.evil.net'].map((host): Case => [
    'network.request',
    { allowedOutboundHosts: ['*.example.org'] },
    { host },
    ['deny', 'network.allowedHosts', `Outbound host "${host}" is outside the allowed host list.`],
  ]),
  ['workflow.step.destructive', { destructiveActions: 'allow' }, {}, nothingBroken],
  [
    'workflow.step.destructive',
    { destructiveActions: 'audit' },
    { stepName: 'Push', stepType: 'GIT_PUSH' },
    ['audit', 'workflow.destructiveActions', 'Destructive step "Push" requires an audit decision.'],
  ],
  [
    'workflow.step.destructive',
    { destructiveActions: 'deny' },
    { stepType: 'GIT_PUSH' },
    ['deny', 'workflow.destructiveActions', 'Destructive step "GIT_PUSH" is denied.'],
  ],
  ['promotion.production', {}, { approved: true }, nothingBroken],
  [
    'promotion.production',
    {},
    {},
    ['deny', 'promotion.production', 'Production promotion requires explicit approval.'],
  ],
  [
    'promotion.production',
    { productionPromotion: 'deny' },
    { approved: true },
    ['deny', 'promotion.production', 'Production promotion is denied by policy.'],
  ],
  ['cost.run', {}, {}, nothingBroken],
  ['cost.run', { maxEstimatedCostUsd: 0 }, { estimatedCostUsd: 0 }, nothingBroken],
  [
    'cost.run',
    { maxEstimatedCostUsd: 0.25 },
    { estimatedCostUsd: 0.5 },
    ['deny', 'cost.maxEstimatedUsd', 'Estimated cost $0.5000 exceeds the $0.2500 ceiling.'],
  ],
  [
    'cost.run',
    { maxEstimatedCostUsd: 0.25 },
    {},
    [
      'deny',
      'cost.maxEstimatedUsd',
      'Estimated run cost is unavailable, so the configured cost ceiling cannot be verified.',
    ],
  ],
])('%s under %j with %j', (action, policy, context, [outcome, matchedRule, reason]) => {
  // The order of the spreads matters: the default mode is `audit`, which would turn each expected
  // denial into an audit, and a case's own settings come last so that they win.
  const enforced = { ...DEFAULT_GOVERNANCE_POLICY, mode: 'enforce', ...policy };
  // The time of evaluation differs from run to run, so only its type is compared.
  const timestamp = expect.any(String);
  // Comparing the whole verdict also shows that action and context come back as they were given.
  expect(evaluateGovernancePolicy(enforced, { action, context })).toEqual({
    timestamp,
    action,
    outcome,
    reason,
    matchedRule,
    context,
  });
});

test('only an enforced policy denies, and one that is off records what it would have said', () => {
  // A policy with nothing but a mode is enough: normalizing fills in `require-approval` for
  // production, and the empty context carries no approval, so both modes meet the same violation.
  const verdicts = (['off', 'audit'] as const).map((mode) =>
    evaluateGovernancePolicy({ mode }, { action: 'promotion.production', context: {} }),
  );
  const reason = 'Production promotion requires explicit approval.';
  // Matches only the listed properties, which leaves timestamp, action and context out of the
  // comparison.
  expect(verdicts).toMatchObject([
    { outcome: 'allow', reason: `Policy is off. ${reason}`, matchedRule: 'promotion.production' },
    { outcome: 'audit', reason, matchedRule: 'promotion.production' },
  ]);
});
