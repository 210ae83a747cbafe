import { isLoopbackHost } from '#shared/network/hosts';

const NEEDS_HTTPS = 'The relay endpoint must use HTTPS (plain HTTP is only allowed for localhost).';

/** An address below which the paths of the relay stand: without query, fragment and last slash. */
export function relayBase(value: string): string {
  const url = URL.parse(value.trim());
  if (!url) throw new Error(`"${value}" is not a valid relay endpoint URL.`);
  const plain = url.protocol === 'http:' && isLoopbackHost(url.hostname);
  if (url.protocol !== 'https:' && !plain) throw new Error(NEEDS_HTTPS);
  return `${url.origin}${url.pathname.replace(/\/+$/, '')}`;
}

/** The same for an address that is only shown or was used before: the preset one in its place. */
export function relayBaseOr(preset: string, value: string): string {
  try {
    return relayBase(value || preset);
  } catch {
    return preset;
  }
}
