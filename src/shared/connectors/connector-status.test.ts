/*
 * Checks the label chosen for each input, including inputs that satisfy several rules at once.
 */
import { expect, it } from 'vitest';

import { connectorStatusFor, type ConnectorStatusInput } from './connector-status';

/**
 * Names no header or query parameter, so alone it leaves the key's destination unjudged.
 */
const key = { authType: 'api-key', hasCredential: true } as const;

// The first row is both failed and disabled, and the earlier rule wins. An unknown sign-in, null,
// still counts as ready.
it.each<[label: string, input: ConnectorStatusInput]>([
  ['Not safe to use', { certification: 'fail', enabled: false }],
  ['Turned off', { enabled: false, credentialStateUnknown: true }],
  ['Installed', { credentialStateUnknown: true, ...key, authHeader: null }],
  ['Needs setup', { ...key, authHeader: ' ', authQueryParam: null }],
  ['Needs sign-in', { authType: 'api-key', authHeader: 'X-Key' }],
  ['Needs sign-in', { authType: 'oauth2', oauthConnected: false }],
  ['Ready', { authType: 'oauth2', oauthConnected: null }],
  ['Update available', { ...key, updateAvailable: true }],
  ['Ready', { ...key, authQueryParam: 'key' }],
])('"%s" for %j', (label, input) => expect(connectorStatusFor(input).label).toBe(label));
