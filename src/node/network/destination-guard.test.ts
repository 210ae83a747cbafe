import dns from 'node:dns/promises';

import { afterEach, expect, test, vi } from 'vitest';

import {
  assertSafeDestinationUrl,
  assertSafeResolvedHost,
  isLinkLocalHost,
  isLoopbackHost,
  isPrivateOrLocalHost,
  type DestinationPolicy,
} from './destination-guard';
import { classifyIpAddress, parseIpv4, parseIpv6 } from './ip-address';

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test.each([
  ['loopback', ['127.1', '0x7f.1', '0177.0.0.1', '2130706433', '[::1]', '::ffff:127.0.0.1']],
  ['loopback', ['[::ffff:7f00:1]', '::127.0.0.1', '127.0.0.1.']],
  ['unspecified', ['0.0.0.0', '0', '0x', '[::]']],
  ['link-local', ['169.254.169.254', '0xa9fea9fe', '[fe80::1%eth0]', '64:ff9b::a9fe:a9fe']],
  ['private', ['10.1', '172.31.255.255', '192.168.0.1', '[fd12::1]', '[64:ff9b::a00:1]']],
  ['public', ['172.32.0.1', '100.64.0.1', '1.2.65535', '255.255.255.255', '2001:db8::1']],
  [undefined, ['08.1.2.3', '1.2.3.256', '1.2.65536', '1..2', '1.2.3.4.5', 'cafe', '', ':::1']],
])('%s: %o', (kind, addresses) => {
  expect(addresses.map(classifyIpAddress)).toEqual(addresses.map(() => kind));
});

test('reads addresses into their parts', () => {
  expect(parseIpv4('1.2.65535')).toEqual([1, 2, 255, 255]);
  expect(parseIpv6('[2001:DB8::1:192.168.0.1]')).toEqual([0x2001, 0xdb8, 0, 0, 0, 1, 0xc0a8, 1]);
});

test('knows the names of this machine and of metadata services', () => {
  for (const host of ['', 'LOCALHOST.', 'api.localhost', '0.0.0.0']) {
    expect(isLoopbackHost(host)).toBe(true);
    expect(isPrivateOrLocalHost(host)).toBe(true);
  }
  expect(isLinkLocalHost('Metadata.Google.Internal.')).toBe(true);
  expect(isPrivateOrLocalHost('10.0.0.1')).toBe(true);
  expect(isPrivateOrLocalHost('example.org')).toBe(false);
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
  if (message) expect(check).toThrow(new Error(message));
  else expect(check).not.toThrow();
});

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
  const check = assertSafeResolvedHost('slow.test', 'URL', strict);
  await vi.advanceTimersByTimeAsync(3000);
  await expect(check).resolves.toBeUndefined();
});
