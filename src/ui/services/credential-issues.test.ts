/*
 * Checks which sign-ins `credentialIssues` reports, how severe they are and how they are sorted. A
 * test names only what differs from a sound status, and `issuesOf` builds one integration for each
 * such change.
 */
import type { ApiIntegration, OAuthConnectionStatus } from '#shared/records/integration';

import { credentialIssues } from './credential-issues';

/**
 * Gives no issue by itself, so whatever a test finds comes from its changes.
 */
const sound: OAuthConnectionStatus = {
  integrationId: 'I0',
  state: 'connected',
  configured: true,
  config: null,
  expiresAt: null,
  grantedScopes: [],
  missingScopes: [],
  hasRefreshToken: true,
  lastRefreshAt: null,
  reconnectRequired: false,
  error: null,
};

/**
 * The place in the list gives the id, `I0` for the first, and pairs integration and status. The
 * cast is needed because only the three fields that the code reads are filled in.
 */
function issuesOf(changes: Partial<OAuthConnectionStatus>[], authType = 'oauth2') {
  const integrations = changes.map((_, id) => ({ id: `I${id}`, name: 'Mail', authType }));
  return credentialIssues(
    integrations as ApiIntegration[],
    new Map(changes.map((change, id) => [`I${id}`, { ...sound, ...change }])),
  );
}

it.each<[Partial<OAuthConnectionStatus>, string]>([
  [{ reconnectRequired: true }, 'critical The managed OAuth connection must be reconnected.'],
  [{ reconnectRequired: true, error: 'Revoked.', missingScopes: ['a'] }, 'critical Revoked.'],
  [{ missingScopes: ['a'] }, 'warning 1 required scope is missing. Reconnect and approve the'],
  [{ missingScopes: ['a', 'b'] }, 'warning 2 required scopes are missing.'],
  [{ state: 'expired', hasRefreshToken: false }, 'critical The access token expired without'],
  [{ state: 'expiring', hasRefreshToken: false }, 'warning No refresh token is available.'],
])('a sign-in with %o is %s', (change, expected) => {
  // Without an issue the text would be "undefined undefined", which matches no row.
  const [issue] = issuesOf([change]);
  expect(`${issue?.severity} ${issue?.message}`).toContain(expected);
});

it('leaves out sign-ins that are sound, not set up or not managed', () => {
  const lost = { reconnectRequired: true };
  // An expiring token is no issue here, because the sound status has a refresh token.
  expect(issuesOf([{}, { state: 'expiring' }, { ...lost, configured: false }])).toEqual([]);
  expect(issuesOf([lost], 'bearer')).toEqual([]);
});

it('puts the most pressing first', () => {
  const lost = { reconnectRequired: true };
  const issues = issuesOf([
    { missingScopes: ['a'], expiresAt: '1' },
    { ...lost, expiresAt: '3' },
    { ...lost, expiresAt: '2' },
    lost,
  ]);
  // The critical ones are I3 without a time, I2 with "2" and I1 with "3". The warning comes last,
  // although its time is the earliest.
  expect(issues.map(({ id }) => id)).toEqual([
    'credential:I3',
    'credential:I2',
    'credential:I1',
    'credential:I0',
  ]);
});
