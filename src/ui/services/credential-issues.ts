/*
 * Derives from integrations and their OAuth statuses what the user has to act on. `findingOf`
 * judges one status and gives at most one finding, `credentialIssues` adds the integration and the
 * expiry to it, and `sortKey` sets the order. Nothing is loaded or kept here.
 */
import type { ApiIntegration, OAuthConnectionStatus } from '#shared/records/integration';

import { compareTexts } from './compare-texts';

/** A connected service that the user must sign in to again, or will have to soon. */
export interface CredentialIssue {
  /**
   * Made from the id of the integration alone, so it is the same whichever finding applies.
   */
  readonly id: string;
  readonly integrationId: string;
  readonly integrationName: string;
  readonly severity: 'critical' | 'warning';
  readonly title: string;
  readonly message: string;
  /**
   * Null sorts before any time of the same severity, because it counts as an empty text.
   */
  readonly expiresAt: string | null;
}

type Finding = Pick<CredentialIssue, 'severity' | 'title' | 'message'>;

/** The issues of all integrations, the critical ones first, then by the time at which access ends. */
export function credentialIssues(
  integrations: readonly ApiIntegration[],
  statuses: ReadonlyMap<string, OAuthConnectionStatus>,
): CredentialIssue[] {
  const issues = integrations.flatMap(({ id, name, authType }): CredentialIssue[] => {
    const status = statuses.get(id);
    // An integration without a known status gives no issue. A finding also proves to the compiler
    // that `status` is there, which the next lines rely on.
    const finding = authType === 'oauth2' && status?.configured && findingOf(name, status);
    if (!finding) return [];
    const { expiresAt } = status;
    return [
      { id: `credential:${id}`, integrationId: id, integrationName: name, ...finding, expiresAt },
    ];
  });
  // `flatMap` made a new array, so sorting in place leaves the caller's list alone.
  return issues.sort((one, other) => compareTexts(sortKey(one), sortKey(other)));
}

/**
 * The first case that applies wins: a required reconnect, then missing scopes, then the expiry.
 */
function findingOf(name: string, status: OAuthConnectionStatus): Finding | undefined {
  const { state, missingScopes, hasRefreshToken, reconnectRequired, error } = status;
  if (reconnectRequired) {
    return {
      severity: 'critical',
      title: `${name} authorization needs attention`,
      message: error || 'The managed OAuth connection must be reconnected.',
    };
  }
  const missing = missingScopes.length;
  if (missing > 0) {
    const scopes = missing === 1 ? '1 required scope is' : `${missing} required scopes are`;
    return {
      severity: 'warning',
      title: `${name} authorization needs attention`,
      message: `${scopes} missing. Reconnect and approve the requested access.`,
    };
  }
  // With a refresh token, neither an expired nor an expiring access token needs the user.
  if (hasRefreshToken) return undefined;
  if (state === 'expired') {
    return {
      severity: 'critical',
      title: `${name} authorization expired`,
      message: 'The access token expired without a refresh token. Reconnect this integration.',
    };
  }
  if (state === 'expiring') {
    return {
      severity: 'warning',
      title: `${name} authorization expires soon`,
      message: 'No refresh token is available. Reconnect before automated requests lose access.',
    };
  }
  return undefined;
}

/** "critical" comes before "warning" in the alphabet too. */
const sortKey = ({ severity, expiresAt }: CredentialIssue) => `${severity} ${expiresAt ?? ''}`;
