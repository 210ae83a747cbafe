/*
 * Checks the policy service against a temporary database: what a denial throws and records, how
 * the stored list is limited and rid of damaged entries, and what is decided once the database is
 * closed. Where broken content is needed, a test writes the settings key directly.
 */
import { expect, test } from 'vitest';

import { DEFAULT_GOVERNANCE_POLICY } from '#shared/governance/governance-policy';

import { listAudit } from '../audit/audit';
import { closeDatabase } from '../database/client';
import { useTemporaryDatabase } from '../database/database.fixture';
import { settingsRepo } from '../database/repos/settings-repo';
import { updateSettings } from '../settings/settings';
import { PolicyDeniedError, policyService } from './policy-service';

useTemporaryDatabase();

const push = {
  action: 'workflow.step.destructive',
  context: { stepType: 'GIT_PUSH', taskId: 'TK1' },
} as const;

test('a denied action fails with its decision, which is kept and audited', () => {
  // Recorded before the policy is tightened, so it is the oldest of the kept decisions below.
  expect(policyService.assert(push).outcome).toBe('audit');

  updateSettings({
    governancePolicy: { ...DEFAULT_GOVERNANCE_POLICY, mode: 'enforce', destructiveActions: 'deny' },
  });
  const denied = 'Policy denied workflow.step.destructive: Destructive step "GIT_PUSH" is denied.';
  expect(() => policyService.assert(push)).toThrow(denied);
  expect(policyService.evaluate(push, { dryRun: true })).toMatchObject({ dryRun: true });
  // Leaves no trace: four evaluations give three kept decisions, with the dry run as the newest.
  policyService.evaluate(push, { record: false });

  const kept = policyService.list();
  expect(kept).toMatchObject([
    { ...push, outcome: 'deny', dryRun: true },
    { ...push, outcome: 'deny', dryRun: false },
    { ...push, outcome: 'audit', dryRun: false },
  ]);
  const [event] = listAudit();
  expect(event).toMatchObject({
    action: 'Policy Denied',
    actor: 'system',
    source: 'policy-engine',
  });
  // The id ties the audit event to the kept decision.
  expect(JSON.parse(event?.newValue ?? '')).toEqual({
    decisionId: kept[0]?.id,
    action: push.action,
    outcome: 'deny',
    rule: 'workflow.destructiveActions',
    context: push.context,
    dryRun: true,
  });
});

test('the newest 200 decisions stay, and damaged ones are dropped', () => {
  // An object where a list belongs counts as empty, and the first decision replaces it.
  settingsRepo.set('governance.policy.decisions.v1', '{"no":"list"}');
  // One more than the limit. Reversed, the newest id comes first and the very first decision is
  // the one cut off.
  const ids = Array.from({ length: 201 }, () => policyService.evaluate(push).id).toReversed();
  expect(policyService.list(500).map(({ id }) => id)).toEqual(ids.slice(0, 200));
  expect(policyService.list()).toHaveLength(100);

  const [newest] = policyService.list(1);
  const older = { ...newest, id: 'PD1' };
  // Only the last entry is whole. "toString" is there because each object inherits that name, and
  // it still must not pass as an outcome.
  const damaged = [null, 'text', { ...older, id: 7 }, { ...older, outcome: 'toString' }, older];
  settingsRepo.set('governance.policy.decisions.v1', JSON.stringify(damaged));
  expect(policyService.list()).toEqual([older]);
});

test('a policy that cannot be read denies', () => {
  // The settings can no longer be read, so the verdict falls back to a denial, and evaluate still
  // returns one.
  closeDatabase();
  expect(() => policyService.assert(push)).toThrow(PolicyDeniedError);
  expect(policyService.evaluate(push)).toMatchObject({
    ...push,
    outcome: 'deny',
    reason: 'Governance policy is unavailable, so this action was denied safely.',
    matchedRule: 'policy.available',
  });
});
