/*
 * Turns what was typed into the trial form into the context that a governance decision is made on.
 * One table says which fields an action has, another how certain texts are converted. The function
 * walks the fields of the chosen action, so values typed for a different action are left behind.
 */
import type { GovernanceAction, GovernanceContext } from '#shared/governance/governance-decision';

import { amountOf, hostOf } from './policy-draft';

/**
 * Every value is text here, also amounts and boxes; a ticked box is 'true'.
 */
export type TrialValues = Readonly<Partial<Record<keyof GovernanceContext, string>>>;

export interface TrialField {
  readonly name: keyof GovernanceContext;
  readonly label: string;
  readonly kind?: 'amount' | 'check';
}

/** What can be said of each action. */
export const TRIAL_FIELDS: Readonly<Record<GovernanceAction, readonly TrialField[]>> = {
  'provider.use': [
    { name: 'providerId', label: 'Provider ID' },
    { name: 'providerName', label: 'Provider name' },
    { name: 'model', label: 'Model' },
  ],
  'network.request': [
    { name: 'host', label: 'Host' },
    { name: 'method', label: 'Method' },
  ],
  'workflow.step.destructive': [
    { name: 'stepType', label: 'Step type' },
    { name: 'stepName', label: 'Step name' },
  ],
  'promotion.production': [{ name: 'approved', label: 'Explicitly approved', kind: 'check' }],
  'cost.run': [{ name: 'estimatedCostUsd', label: 'Estimated cost (USD)', kind: 'amount' }],
};

/** As the real actions say it. */
const READERS: Partial<Record<keyof GovernanceContext, (text: string) => unknown>> = {
  host: hostOf,
  // "get" becomes "GET".
  method: (text) => text.toUpperCase(),
  // Anything but 'true' counts as not ticked, including a box that was never touched.
  approved: (text) => text === 'true',
  estimatedCostUsd: amountOf,
};

/** What was typed for this action. What is empty is left out; a box is always ticked or not. */
export function dryRunContext(action: GovernanceAction, values: TrialValues): GovernanceContext {
  const entries = TRIAL_FIELDS[action].flatMap(({ name, kind }) => {
    // A field that was never touched and one with only spaces both come out empty.
    const text = values[name]?.trim() ?? '';
    // Returning an empty list makes flatMap skip the field. A box goes on, so that it yields false
    // instead of being absent.
    if (!text && kind !== 'check') return [];
    // The text itself is used when a field has no reader or its reader gives nothing. The ?? lets
    // false and 0 through.
    return [[name, READERS[name]?.(text) ?? text] as const];
  });
  return Object.fromEntries(entries);
}
