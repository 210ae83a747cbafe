/*
 * Judges a single action against a policy. The policy is normalized first, then the check for that
 * action looks for a broken rule, and `weigh` turns the result into an outcome according to the
 * policy's mode. The checks know nothing of the mode, so a policy that is off or only audits still
 * names the rule that was broken. Nothing is stored or stopped here: the caller gets a verdict and
 * has to act on it.
 */
import type { z } from 'zod';

import type {
  policyActionSchema,
  policyContextSchema,
} from '#shared/commands/inputs/governance-policy';
import {
  type GovernancePolicy,
  normalizeGovernancePolicy,
} from '#shared/governance/governance-policy';
import { matchesWildcard } from '#shared/governance/wildcard';

export type GovernanceAction = z.infer<ReturnType<typeof policyActionSchema>>;

/** What is known of an action. Each rule reads its own fields; the rest is kept for the record. */
export type GovernanceContext = Readonly<z.infer<ReturnType<typeof policyContextSchema>>>;

export interface GovernanceRequest {
  readonly action: GovernanceAction;
  readonly context: GovernanceContext;
}

/**
 * `default.allow` stands for no broken rule. A verdict can name another rule and still allow the
 * action, namely when the policy is off, so read the outcome to decide and this only to explain.
 */
export type GovernanceRule =
  | 'default.allow'
  | 'providers.allowed'
  | 'models.allowed'
  | 'network.allowedHosts'
  | 'workflow.destructiveActions'
  | 'promotion.production'
  | 'cost.maxEstimatedUsd'
  /** The policy could not be read. */
  | 'policy.available';

/** What a policy says about an action. Only "deny" stops it. */
export interface GovernanceVerdict extends GovernanceRequest {
  /** ISO 8601. */
  readonly timestamp: string;
  readonly outcome: 'allow' | 'audit' | 'deny';
  /** A sentence for the user. */
  readonly reason: string;
  readonly matchedRule: GovernanceRule;
}

/** A verdict as it is kept. */
export interface GovernanceDecision extends GovernanceVerdict {
  readonly id: string;
  /** True when somebody only tried the policy. */
  readonly dryRun: boolean;
}

interface Violation {
  readonly rule: GovernanceRule;
  readonly reason: string;
  /** Only worth a record, even where the policy is enforced. */
  readonly auditOnly?: true;
}

/** For each action, the first rule that it breaks. */
const VIOLATIONS: {
  /**
   * The mapped type demands a check for every action, so an action added to the schema does not
   * compile until it has one here.
   */
  readonly [Action in GovernanceAction]: (
    policy: GovernancePolicy,
    context: GovernanceContext,
  ) => Violation | undefined;
} = {
  'provider.use'(policy, { providerId, providerName = '', model = '' }) {
    // A blank id counts as missing: " " with the name "GROQ" gives "GROQ". `||` is needed for
    // that, as `??` would keep the empty text.
    const provider = providerId?.trim() || providerName.trim();
    const { allowedProviderIds: providers, allowedModels: models } = policy;
    // The list may hold ids or names, so either match is enough. With the id "PV1" and the name
    // "openai", the entry "OPENAI" fits through the name.
    if (!allows(providers, provider) && !allows(providers, providerName)) {
      return {
        rule: 'providers.allowed',
        reason: `Provider "${provider || 'unknown'}" is outside the allowed provider list.`,
      };
    }
    // A missing model is tested as empty text, which passes an empty list or `*` but not `gpt-*`.
    if (allows(models, model)) return undefined;
    return {
      rule: 'models.allowed',
      reason: `Model "${model || 'unknown'}" is outside the allowed model list.`,
    };
  },

  'network.request'({ allowedOutboundHosts }, { host = '' }) {
    if (allows(allowedOutboundHosts, host, matchesHost)) return undefined;
    return {
      rule: 'network.allowedHosts',
      reason: `Outbound host "${host || 'unknown'}" is outside the allowed host list.`,
    };
  },

  'workflow.step.destructive'({ destructiveActions }, { stepName, stepType }) {
    const rule = 'workflow.destructiveActions';
    const step = `Destructive step "${stepName || stepType || 'unknown'}"`;
    switch (destructiveActions) {
      case 'allow':
        return undefined;
      case 'audit':
        // `auditOnly` keeps this from becoming a denial under `enforce`.
        return { rule, reason: `${step} requires an audit decision.`, auditOnly: true };
      case 'deny':
        return { rule, reason: `${step} is denied.` };
    }
  },

  'promotion.production'({ productionPromotion }, { approved }) {
    const rule = 'promotion.production';
    // Comes before the look at `approved`, so an approval cannot override a policy that denies
    // promotion.
    if (productionPromotion === 'deny') {
      return { rule, reason: 'Production promotion is denied by policy.' };
    }
    if (productionPromotion === 'allow' || approved) return undefined;
    return { rule, reason: 'Production promotion requires explicit approval.' };
  },

  'cost.run'({ maxEstimatedCostUsd: ceiling }, { estimatedCostUsd: cost }) {
    const rule = 'cost.maxEstimatedUsd';
    // Compares with null because 0 is a real ceiling, which lets only calls without cost pass.
    if (ceiling === null) return undefined;
    // An unknown cost breaks the rule once a ceiling is set; otherwise leaving out the estimate
    // would get round the limit.
    if (cost === undefined) {
      return {
        rule,
        reason:
          'Estimated run cost is unavailable, so the configured cost ceiling cannot be verified.',
      };
    }
    if (cost <= ceiling) return undefined;
    return {
      rule,
      reason: `Estimated cost $${cost.toFixed(4)} exceeds the $${ceiling.toFixed(4)} ceiling.`,
    };
  },
};

/**
 * Accepts a policy of any shape, since normalizing replaces what is missing or unknown with
 * defaults: `undefined` is judged as the default policy, in `audit` mode.
 */
export function evaluateGovernancePolicy(
  policy: unknown,
  { action, context }: GovernanceRequest,
): GovernanceVerdict {
  const normalized = normalizeGovernancePolicy(policy);
  const violation = VIOLATIONS[action](normalized, context);
  return {
    timestamp: new Date().toISOString(),
    action,
    ...weigh(violation, normalized.mode),
    context,
  };
}

/**
 * A violation under `off` is allowed, under `audit` audited, and under `enforce` denied unless it
 * is `auditOnly`.
 */
function weigh(
  violation: Violation | undefined,
  mode: GovernancePolicy['mode'],
): Pick<GovernanceVerdict, 'outcome' | 'reason' | 'matchedRule'> {
  if (!violation) {
    return {
      outcome: 'allow',
      reason: 'No configured rule blocks this action.',
      matchedRule: 'default.allow',
    };
  }
  const { rule: matchedRule, reason, auditOnly } = violation;
  // Must precede the next return, which would deny under `off` as well.
  if (mode === 'off') return { outcome: 'allow', reason: `Policy is off. ${reason}`, matchedRule };
  return { outcome: mode === 'audit' || auditOnly ? 'audit' : 'deny', reason, matchedRule };
}

/** An empty list allows everything. */
function allows(patterns: readonly string[], value: string, matches = matchesWildcard): boolean {
  // Without the first test an empty list would refuse everything, as `some` finds nothing in it.
  return patterns.length === 0 || patterns.some((pattern) => matches(value, pattern));
}

/** `*.example.org` covers every host below that domain, but not the domain itself. */
function matchesHost(host: string, pattern: string): boolean {
  // A fully qualified name may end in a dot, so "A.b.example.ORG." becomes "a.b.example.org"
  // before it is compared.
  const name = host.trim().toLowerCase().replace(/\.$/, '');
  const wanted = asRequested(pattern);
  // Cutting off only the `*` leaves ".example.org", whose dot keeps out both "example.org" and
  // "badexample.org". Other patterns, such as a lone `*`, go to the general matcher.
  return wanted.startsWith('*.')
    ? name.endsWith(wanted.slice(1).toLowerCase())
    : matchesWildcard(name, wanted);
}

/** Requests name "münchen.de" in plain letters: "xn--mnchen-3ya.de". */
const asRequested = (pattern: string): string =>
  /[^\0-\x7f]/.test(pattern) ? (URL.parse(`http://${pattern}`)?.hostname ?? pattern) : pattern;
