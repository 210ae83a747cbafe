import type { GovernancePolicy } from '#shared/governance/governance-policy';

/** A policy as it stands in the form: each list is a text with one value per line. */
export interface PolicyDraft extends Pick<
  GovernancePolicy,
  'mode' | 'destructiveActions' | 'productionPromotion'
> {
  readonly allowedProviderIds: string;
  readonly allowedModels: string;
  readonly allowedOutboundHosts: string;
  readonly maxEstimatedCostUsd: string;
}

export function draftOf(policy: GovernancePolicy): PolicyDraft {
  return {
    ...policy,
    allowedProviderIds: policy.allowedProviderIds.join('\n'),
    allowedModels: policy.allowedModels.join('\n'),
    allowedOutboundHosts: policy.allowedOutboundHosts.join('\n'),
    maxEstimatedCostUsd: policy.maxEstimatedCostUsd?.toString() ?? '',
  };
}

export function policyOf(draft: PolicyDraft) {
  return {
    ...draft,
    allowedProviderIds: linesOf(draft.allowedProviderIds),
    allowedModels: linesOf(draft.allowedModels),
    allowedOutboundHosts: linesOf(draft.allowedOutboundHosts).map(hostOf).filter(Boolean),
    maxEstimatedCostUsd: amountOf(draft.maxEstimatedCostUsd),
  } satisfies GovernancePolicy;
}

const linesOf = (text: string): string[] =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);

/**
 * The host of a pasted address, as requests name it: without scheme, login, port and path. Patterns
 * such as "*.example.com" stay as they are, which a parser of addresses would not leave alone.
 */
export const hostOf = (address: string): string =>
  address
    .trim()
    .toLowerCase()
    .replace(/^[a-z][a-z\d+.-]*:\/\//, '')
    .replace(/[/?#].*$/, '')
    .replace(/^.*@/, '')
    .replace(/:\d*$/, '')
    .replace(/\.$/, '');

/** Leaves of what was typed only what can be an amount, so that nothing unreadable is ever saved. */
export const amountText = (typed: string): string =>
  typed
    .replace(/[^\d.-]/g, '')
    .replace(/(?!^)-/g, '')
    .replace(/\.(?=.*\.)/g, '')
    .slice(0, 12);

/** Nothing for an empty field, and never less than zero. */
export function amountOf(text: string): number | null {
  if (!text) return null;
  return text.startsWith('-') ? 0 : Number(`0${text}`);
}
