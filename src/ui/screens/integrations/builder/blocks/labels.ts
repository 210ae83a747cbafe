/*
 * Turns the values stored in a manifest into text for people, and lists of such values into
 * choices for a select. A value without a label is shown as it is: "high" becomes "High", but
 * "urgent" stays "urgent". Own keys alone count, so "constructor" does not find an inherited
 * member.
 */
import type { ApiAuthType } from '#shared/records/integration';

import type { AdvisoryForm } from '../manifest/advisory';
import type { LifecycleForm } from '../manifest/support-status';

/** Choices of the manifest, as people read them. */

const AUTH_LABELS: Readonly<Record<ApiAuthType, string>> = {
  none: 'No sign-in',
  bearer: 'Access token',
  'api-key': 'API key',
  basic: 'Username and password',
  oauth2: 'Sign-in through the browser (OAuth 2.0)',
};

const LIFECYCLE_LABELS: Readonly<Record<LifecycleForm['status'], string>> = {
  active: 'Active',
  maintenance: 'Maintenance only',
  deprecated: 'Deprecated',
  revoked: 'Revoked',
};

const SEVERITY_LABELS: Readonly<Record<AdvisoryForm['severity'], string>> = {
  low: 'Low',
  moderate: 'Moderate',
  high: 'High',
  critical: 'Critical',
};

/** What is written there, where nobody knows a label for it. */
const labelIn = (labels: Readonly<Record<string, string>>) => (value: string) =>
  Object.hasOwn(labels, value) ? (labels[value] ?? value) : value;

export const authLabel = labelIn(AUTH_LABELS);
export const lifecycleLabel = labelIn(LIFECYCLE_LABELS);
export const severityLabel = labelIn(SEVERITY_LABELS);

/**
 * Keeps the order of `values`. Without `labelOf`, each value is its own label.
 */
export const optionsOf = <Value extends string>(
  values: readonly Value[],
  labelOf: (value: string) => string = (value) => value,
) => values.map((value) => ({ value, label: labelOf(value) }));
