import dns from 'node:dns/promises';

import { isLinkLocalHost, isLoopback, isLoopbackHost } from '#shared/network/hosts';
import { classifyIpAddress, stripBrackets } from '#shared/network/ip-address';

import { withinTime } from '../within-time';

/** Where a request may go. Only `false` refuses; link-local addresses are refused always. */
export interface DestinationPolicy {
  readonly allowLoopback?: boolean;
  readonly allowPrivate?: boolean;
}

const RESOLVE_LIMIT = { ms: 3000, timeoutMessage: 'DNS lookup timed out.' };

/** Refuses an address by its text alone. `label` names what is tested and begins the message. */
export function assertSafeDestinationUrl(
  url: URL,
  label: string,
  policy: DestinationPolicy = {},
): void {
  const host = url.hostname;
  if (isLinkLocalHost(host)) {
    throw new Error(`${label} may not target a link-local address (169.254.x.x).`);
  }
  if (policy.allowLoopback === false && isLoopbackHost(host)) {
    throw new Error(
      `${label} may not target this machine (${host} is a loopback address). ` +
        "Use the service's network or public address instead.",
    );
  }
  if (policy.allowPrivate === false && classifyIpAddress(host) === 'private') {
    throw new Error(
      `${label} may not target a private-network address (${host}). ` +
        "Use the service's public address instead.",
    );
  }
}

/**
 * Refuses a host name when one of its addresses may not be reached. A name that cannot be resolved
 * passes: the request that follows fails on its own.
 */
export async function assertSafeResolvedHost(
  host: string,
  label: string,
  policy: DestinationPolicy = {},
): Promise<void> {
  const name = stripBrackets(host);
  if (!name || classifyIpAddress(name)) return;
  const addresses = await withinTime(RESOLVE_LIMIT, () => systemResolver(name)).catch(() => []);

  const linkLocal = addresses.find((address) => classifyIpAddress(address) === 'link-local');
  if (linkLocal) {
    throw new Error(
      `${label} may not target a link-local address: ${host} resolves to ${linkLocal}. Link-local ` +
        'addresses expose cloud-metadata credentials and are never reachable from Orvane; correct ' +
        "the DNS record or use the service's real address.",
    );
  }
  for (const address of addresses) {
    const kind = classifyIpAddress(address);
    if (policy.allowLoopback === false && isLoopback(kind)) {
      throw new Error(
        `${label} may not target this machine: ${host} resolves to the loopback address ` +
          `${address}. Use the service's network or public address instead, or correct the DNS ` +
          'record if it should not point here.',
      );
    }
    if (policy.allowPrivate === false && kind === 'private') {
      throw new Error(
        `${label} may not target a private-network address: ${host} resolves to ${address}. Use ` +
          "the service's public address instead, or correct the DNS record if it should not point " +
          'into a private network.',
      );
    }
  }
}

export async function assertSafeResolvedDestination(
  url: URL,
  label: string,
  policy?: DestinationPolicy,
): Promise<void> {
  assertSafeDestinationUrl(url, label, policy);
  await assertSafeResolvedHost(url.hostname, label, policy);
}

/** All addresses of a host name, as the system gives them. */
export async function systemResolver(host: string): Promise<string[]> {
  const found = await dns.lookup(host, { all: true, order: 'verbatim' });
  return found.map(({ address }) => address);
}
