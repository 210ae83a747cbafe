import type { GitCredentials } from '#shared/worker-calls/git';

/** The address of a repository, and the login that was written into it. */
export interface RemoteAddress {
  readonly address: string;
  readonly login?: GitCredentials;
}

/**
 * Takes user name and password out of an address: there they would show in the list of processes
 * and stay in the repository's settings. A name alone is no secret, and some servers need it.
 */
export function splitLogin(written: string): RemoteAddress {
  const url = URL.parse(written);
  if (!url?.username || !url.password || !isWebAddress(written)) return { address: written };
  const login = { username: decode(url.username), token: decode(url.password) };
  return { address: withoutLogin(written), login };
}

/** An address as it may be shown and stored. One that is no URL stays as it is. */
export function withoutLogin(address: string): string {
  const url = URL.parse(address);
  if (!url?.username && !url?.password) return address;
  url.username = '';
  url.password = '';
  return url.href;
}

/** Whether one address may get what was meant for the other: the same server, no less protected. */
export function isSameServer(one: URL, other: URL): boolean {
  const isUpgrade =
    one.protocol === 'http:' && other.protocol === 'https:' && !one.port && !other.port;
  return one.origin === other.origin || (isUpgrade && one.hostname === other.hostname);
}

export const isWebAddress = (address: string): boolean =>
  /^https?:$/.test(URL.parse(address)?.protocol ?? '');

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
