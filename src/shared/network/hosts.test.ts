/*
 * Checks that hosts and addresses sort into the same classes however they are written, first
 * through the parsers and then through the host predicates built on them.
 */
import { expect, test } from 'vitest';

import { isLinkLocalHost, isLoopbackHost, isPrivateOrLocalHost } from './hosts';
import { classifyIpAddress, parseIpv4, parseIpv6 } from './ip-address';

// The last part fills all the bytes that remain: after "1.2" these are two, so 65535 still fits
// and 65536 makes the text no address.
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
  // Five groups are written, the dotted end counting as two, so the gap stands for three zeros.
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
