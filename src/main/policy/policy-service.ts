/*
 * Judges a requested action by the governance policy in the settings and returns a decision with
 * its own id. The decision is then put at the front of a stored list and sent to the audit log; a
 * failure there is logged and does not change the result. Asserting builds on evaluating and turns
 * a denial into an exception. The list is one JSON text under a single key, read, checked and
 * rewritten whole for each recorded decision.
 */
import {
  evaluateGovernancePolicy,
  type GovernanceDecision,
  type GovernanceRequest,
  type GovernanceVerdict,
} from '#shared/governance/governance-decision';

import { recordAudit } from '../audit/audit';
import { generateId } from '../core/generate-id';
import { createLogger } from '../core/logger';
import { safeParse } from '../database/client';
import { settingsRepo } from '../database/repos/settings-repo';
import { getSettings } from '../settings/settings';

const DECISIONS_KEY = 'governance.policy.decisions.v1';
/**
 * Limits both what is stored and what can be listed: a limit of 500 gives at most 200 entries, and
 * 0 is raised to one.
 */
const MAX_DECISIONS = 200;

/**
 * The keys also serve as the known outcomes: stored entries with another outcome are dropped on
 * reading.
 */
const AUDIT_ACTIONS = {
  allow: 'Policy Allowed',
  audit: 'Policy Audited',
  deny: 'Policy Denied',
} as const;

const log = createLogger('policy-engine');

/** Thrown instead of doing what the policy denies. Its message is for the user. */
export class PolicyDeniedError extends Error {
  override readonly name = 'PolicyDeniedError';

  constructor(readonly decision: GovernanceDecision) {
    super(`Policy denied ${decision.action}: ${decision.reason}`);
  }
}

/** Decides by the user's governance policy what may go ahead, and keeps a record of each decision. */
export const policyService = {
  /** Never throws: a policy that cannot be read denies. */
  evaluate(request: GovernanceRequest, { dryRun = false, record = true } = {}): GovernanceDecision {
    // A dry run is only noted here; it changes neither the verdict nor whether the decision is
    // recorded.
    const decision = { ...judge(request), id: generateId('PD'), dryRun };
    if (record) {
      // Two separate attempts, so that a list that cannot be written does not cost the audit
      // entry.
      attempt('keep a policy decision', () => keepDecision(decision));
      attempt('audit a policy decision', () => auditDecision(decision));
    }
    return decision;
  },

  /** Returns when the action may go ahead; a denied one fails with `PolicyDeniedError`. */
  assert(request: GovernanceRequest): GovernanceDecision {
    const decision = policyService.evaluate(request);
    // By now the denial is recorded. The outcome "audit" passes just as "allow" does.
    if (decision.outcome === 'deny') throw new PolicyDeniedError(decision);
    return decision;
  },

  /** The latest decisions, newest first. */
  list: (limit = 100): GovernanceDecision[] =>
    readDecisions().slice(0, Math.min(Math.max(limit, 1), MAX_DECISIONS)),
};

function judge(request: GovernanceRequest): GovernanceVerdict {
  // Reading the settings and evaluating them are both inside, so a failure in either one denies.
  try {
    return evaluateGovernancePolicy(getSettings().governancePolicy, request);
  } catch (error) {
    log.error('The governance policy could not be read, so an action was denied', {
      action: request.action,
      error,
    });
    // Has the shape of a regular verdict, but a rule name of its own, which tells an unreadable
    // policy from a rule that denied.
    return {
      timestamp: new Date().toISOString(),
      action: request.action,
      outcome: 'deny',
      reason: 'Governance policy is unavailable, so this action was denied safely.',
      matchedRule: 'policy.available',
      context: request.context,
    };
  }
}

/** A decision holds whether or not its record can be written. */
function attempt(task: string, run: () => void): void {
  try {
    run();
  } catch (error) {
    log.warn(`Could not ${task}`, { error });
  }
}

function keepDecision(decision: GovernanceDecision): void {
  // What falls past the last place is the oldest decision. Damaged entries were left out on
  // reading, so this write also removes them from the store.
  const kept = [decision, ...readDecisions()].slice(0, MAX_DECISIONS);
  settingsRepo.set(DECISIONS_KEY, JSON.stringify(kept));
}

function auditDecision(decision: GovernanceDecision): void {
  const { id: decisionId, action, outcome, matchedRule: rule, context, dryRun } = decision;
  recordAudit({
    action: AUDIT_ACTIONS[outcome],
    source: 'policy-engine',
    newValue: { decisionId, action, outcome, rule, context, dryRun },
  });
}

function readDecisions(): GovernanceDecision[] {
  const stored = safeParse<unknown>(settingsRepo.get(DECISIONS_KEY), []);
  return Array.isArray(stored) ? stored.filter(isDecision) : [];
}

function isDecision(entry: unknown): entry is GovernanceDecision {
  // Object lets null and bare values through to the checks, where they fail instead of throwing.
  const { id, timestamp, action, outcome }: Partial<Record<string, unknown>> = Object(entry);
  // Looks at own keys only, so an inherited name such as "toString" is no outcome.
  return (
    [id, timestamp, action].every((field) => typeof field === 'string') &&
    typeof outcome === 'string' &&
    Object.hasOwn(AUDIT_ACTIONS, outcome)
  );
}
