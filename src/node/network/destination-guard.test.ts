/*
 * Checks both stages of the guard: what the text of an address gives away, and what a host name
 * resolves to. The lookups are replaced by fixed answers, so no test depends on a real DNS server.
 * In the tables a message of undefined means that the destination passes.
 */
import dns from 'node:dns/promises';

import { afterEach, expect, test, vi } from 'vitest';

import {
  assertSafeDestinationUrl,
  assertSafeResolvedHost,
  type DestinationPolicy,
} from './destination-guard';

// The replaced lookup and the fake clock would otherwise carry over into the tests that follow.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const strict: DestinationPolicy = { allowLoopback: false, allowPrivate: false };

test.each([
  ['http://169.254.169.254/', {}, 'URL may not target a link-local address (169.254.x.x).'],
  ['http://127.0.0.1/', {}, undefined],
  ['http://192.168.1.10/', { allowLoopback: false }, undefined],
  [
    'http://[::1]/',
    strict,
    "URL may not target this machine ([::1] is a loopback address). Use the service's network or public address instead.",
  ],
  [
    'http://10.1/',
    strict,
    "URL may not target a private-network address (10.0.0.1). Use the service's public address instead.",
  ],
])('%s under %o', (url, policy, message) => {
  const check = () => assertSafeDestinationUrl(new URL(url), 'URL', policy);
  // An error object makes `toThrow` compare the whole message, where a string would only have to
  // occur in it.
  if (message) expect(check).toThrow(new Error(message));
  else expect(check).not.toThrow();
});

// One bad address is enough, even behind a public one. Where a private and a loopback address are
// both refused, the one that comes first in the list decides the message.
test.each([
  [['93.184.216.34', '169.254.1.1'], {}, 'link-local address: db.test resolves to 169.254.1.1.'],
  [['93.184.216.34', '127.0.0.1'], strict, 'resolves to the loopback address 127.0.0.1.'],
  [['10.0.0.1', '127.0.0.1'], strict, 'private-network address: db.test resolves to 10.0.0.1.'],
  [['10.0.0.1', '127.0.0.1'], {}, undefined],
])('a name that resolves to %o under %o', async (addresses, policy, message) => {
  const found = addresses.map((address) => ({ address, family: 4 }));
  vi.spyOn(dns, 'lookup').mockImplementation(async () => found as never);
  const check = assertSafeResolvedHost('db.test', 'URL', policy);
  if (message) await expect(check).rejects.toThrow(message);
  else await expect(check).resolves.toBeUndefined();
});

test('a name that does not resolve within 3 s passes', async () => {
  vi.useFakeTimers();
  vi.spyOn(dns, 'lookup').mockImplementation(() => new Promise(() => {}));
  // Not awaited yet: the lookup never settles, so only the clock moved forward below can end it.
  const check = assertSafeResolvedHost('slow.test', 'URL', strict);
  await vi.advanceTimersByTimeAsync(3000);
  await expect(check).resolves.toBeUndefined();
});
