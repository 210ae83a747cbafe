import type { GovernanceAction, GovernanceDecision } from '#shared/governance/governance-decision';
import type { GovernancePolicy } from '#shared/governance/governance-policy';

interface Option<Value extends string> {
  readonly value: Value;
  readonly label: string;
}

type Options<Name extends 'mode' | 'destructiveActions' | 'productionPromotion'> = readonly Option<
  GovernancePolicy[Name]
>[];

export const MODE_OPTIONS: Options<'mode'> = [
  { value: 'off', label: 'Off (rules are visible but inactive)' },
  { value: 'audit', label: 'Audit (record violations without blocking)' },
  { value: 'enforce', label: 'Enforce (block policy violations)' },
];

export const DESTRUCTIVE_OPTIONS: Options<'destructiveActions'> = [
  { value: 'allow', label: 'Allow' },
  { value: 'audit', label: 'Audit every destructive step' },
  { value: 'deny', label: 'Deny' },
];

export const PROMOTION_OPTIONS: Options<'productionPromotion'> = [
  { value: 'allow', label: 'Allow' },
  { value: 'require-approval', label: 'Require explicit approval' },
  { value: 'deny', label: 'Deny production promotion' },
];

export const ACTION_OPTIONS: readonly Option<GovernanceAction>[] = [
  { value: 'provider.use', label: 'Provider and model selection' },
  { value: 'network.request', label: 'Outbound HTTP request' },
  { value: 'workflow.step.destructive', label: 'Destructive workflow step' },
  { value: 'promotion.production', label: 'Production promotion' },
  { value: 'cost.run', label: 'Estimated run cost' },
];

/** What the chosen mode means, in a few words. */
export const MODE_SUMMARIES: Readonly<
  Record<GovernancePolicy['mode'], { readonly title: string; readonly text: string }>
> = {
  enforce: { title: 'Enforcement active', text: 'Violations are denied and recorded.' },
  audit: { title: 'Audit mode', text: 'Violations are recorded but allowed.' },
  off: { title: 'Policy disabled', text: 'Rules remain saved but are not applied.' },
};

/** Normal is quiet: only what broke a rule has a colour. */
export const OUTCOMES: Readonly<
  Record<GovernanceDecision['outcome'], { readonly label: string; readonly tone: string }>
> = {
  allow: { label: 'Allowed', tone: '' },
  audit: { label: 'Audited', tone: 'qx-tone-warning' },
  deny: { label: 'Denied', tone: 'qx-tone-danger' },
};

/** What the action is called. A later version may know more of them. */
export const policyActionLabel = (action: string): string =>
  ACTION_OPTIONS.find(({ value }) => value === action)?.label ?? action;
