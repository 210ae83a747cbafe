/*
 * Checks an address step by step and throws at the first rule it breaks, with the label of the
 * field in front of the reason.
 */
import { isPrivateOrLocalHost } from '#shared/network/hosts';

/** Refuses an address that whoever installs the connector could not or should not open. */
export function checkPublicHttpsAddress(address: string, label: string): void {
  const refuse = (reason: string): never => {
    throw new Error(`${label} ${reason}`);
  };
  const url = URL.parse(address);
  if (!url) return refuse('must be a full web address, starting with https://.');
  if (url.protocol !== 'https:') refuse('must use https://.');
  if (url.username || url.password) refuse('may not contain a username or password.');
  // The typed text is searched, because url.hash is also empty when the address ends in a bare
  // "#".
  if (address.includes('#')) refuse('may not contain a "#" fragment.');
  if (isPrivateOrLocalHost(url.hostname)) {
    refuse(
      'points at a local or private address, which nobody installing this connector could reach.',
    );
  }
}
