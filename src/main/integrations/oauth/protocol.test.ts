/*
 * Checks how token answers are read, with a fixed clock and 'previous' as the refresh token held
 * before.
 */
import { expect, test } from 'vitest';

import { parseOAuthTokenResponse } from './protocol';

const now = new Date('2030-01-01T00:00:00Z');
const read = (body: unknown, type = 'application/json') =>
  parseOAuthTokenResponse(
    typeof body === 'string' ? body : JSON.stringify(body),
    type,
    'previous',
    now,
  );

test('reads the answers of providers', () => {
  // The life given is 1000 days and is cut to 365, which from the start of 2030 ends at the start
  // of 2031. The answer has no refresh token, so the previous one stays.
  expect(read({ access_token: 'a', expires_in: 86_400_000, scope: 'read,write read' })).toEqual({
    accessToken: 'a',
    refreshToken: 'previous',
    tokenType: 'Bearer',
    scopes: ['read', 'write'],
    expiresAt: '2031-01-01T00:00:00.000Z',
    obtainedAt: now.toISOString(),
  });
  expect(read('access_token=a&expires_in=3600&refresh_token=b', 'text/plain')).toMatchObject({
    refreshToken: 'b',
    expiresAt: '2030-01-01T01:00:00.000Z',
  });
  expect(read({ access_token: 'a', expires_in: -1 }).expiresAt).toBeNull();
});

// A number is no token, and an empty body is read as a form without fields.
test.each([[{ access_token: 5 }], [null], ['']])('refuses %j', (body) => {
  expect(() => read(body)).toThrow('did not include an access token');
});
