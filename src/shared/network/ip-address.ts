export type AddressClass = 'loopback' | 'unspecified' | 'link-local' | 'private' | 'public';

/** Octets from high to low. */
export type Ipv4 = readonly [number, number, number, number];

/** The first six groups of IPv6 addresses whose last two are an IPv4 address. */
const IPV4_PREFIXES = new Set([
  '0:0:0:0:0:ffff', // mapped
  '0:0:0:0:0:0', // compatible
  '64:ff9b:0:0:0:0', // translated by a NAT64 gateway
]);

/** The form in which hosts are compared: lower case, without brackets and final dot. */
export function stripBrackets(host: string): string {
  return host.trim().toLowerCase().replace(/^\[/, '').replace(/\]$/, '').replace(/\.$/, '');
}

/**
 * Reads an IPv4 address in every form that systems accept: one to four parts, each decimal, octal
 * or hexadecimal, of which the last fills the bytes that remain.
 */
export function parseIpv4(text: string): Ipv4 | undefined {
  const parts = stripBrackets(text).split('.').map(parseIpv4Part);
  const last = parts.pop();
  if (last === undefined || parts.length > 3 || last >= 256 ** (4 - parts.length)) return undefined;
  let address = last;
  for (const [position, part] of parts.entries()) {
    if (part === undefined || part > 255) return undefined;
    address += part * 256 ** (3 - position);
  }
  return toOctets(address);
}

function parseIpv4Part(part: string): number | undefined {
  if (/^0x[\da-f]*$/.test(part)) return Number.parseInt(part.slice(2) || '0', 16);
  if (/^0[0-7]+$/.test(part)) return Number.parseInt(part, 8);
  if (/^(?:0|[1-9]\d*)$/.test(part)) return Number.parseInt(part, 10);
  return undefined;
}

function toOctets(address: number): Ipv4 {
  return [address >>> 24, (address >>> 16) & 255, (address >>> 8) & 255, address & 255];
}

/** Reads an IPv6 address into its eight groups of 16 bits. A zone is left out. */
export function parseIpv6(text: string): number[] | undefined {
  const [address = ''] = stripBrackets(text).split('%');
  if (!/^[\da-f:.]+$/.test(address)) return undefined;
  // An address parser writes every form in one: hexadecimal groups with one gap at most.
  const url = URL.parse(`http://[${address}]`);
  if (!url) return undefined;
  const canonical = stripBrackets(url.hostname);
  const [head = [], tail = []] = canonical
    .split('::')
    .map((side) => (side ? side.split(':').map((group) => Number.parseInt(group, 16)) : []));
  return [...head, ...Array<number>(8 - head.length - tail.length).fill(0), ...tail];
}

/** The IPv4 address that an IPv6 address stands for, when it is of a kind that does. */
export function embeddedIpv4(groups: readonly number[]): Ipv4 | undefined {
  const prefix = groups.slice(0, 6).map((group) => group.toString(16));
  const [high = 0, low = 0] = groups.slice(6);
  const address = high * 65536 + low;
  const isOwnAddress = prefix.every((group) => group === '0') && address <= 1; // "::" and "::1"
  return IPV4_PREFIXES.has(prefix.join(':')) && !isOwnAddress ? toOctets(address) : undefined;
}

/** What an address reaches, or undefined for a text that is no IP address. */
export function classifyIpAddress(text: string): AddressClass | undefined {
  const ipv4 = parseIpv4(text);
  if (ipv4) return classifyIpv4(ipv4);
  const ipv6 = parseIpv6(text);
  return ipv6 && classifyIpv6(ipv6);
}

function classifyIpv4([a, b]: Ipv4): AddressClass {
  if (a === 127) return 'loopback';
  if (a === 0) return 'unspecified';
  if (a === 169 && b === 254) return 'link-local';
  if (a === 10 || (a === 172 && b >= 16 && b <= 31) || (a === 192 && b === 168)) return 'private';
  return 'public';
}

function classifyIpv6(groups: readonly number[]): AddressClass {
  const ipv4 = embeddedIpv4(groups);
  if (ipv4) return classifyIpv4(ipv4);
  const [first = 0] = groups;
  const text = groups.join(':');
  if (text === '0:0:0:0:0:0:0:0') return 'unspecified';
  if (text === '0:0:0:0:0:0:0:1') return 'loopback';
  if ((first & 0xffc0) === 0xfe80) return 'link-local';
  if ((first & 0xfe00) === 0xfc00) return 'private';
  return 'public';
}
