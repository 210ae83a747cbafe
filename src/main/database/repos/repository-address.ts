import { isWebAddress, withoutLogin } from '#shared/git/remote-address';

import { encryptSecret } from '../../core/crypto';
import { readToken } from './read-token';

/** Addresses of repositories in the database. People type logins into them: such a one is encrypted. */

const SEALED = 'sealed:';

export function sealAddress<Empty extends null | undefined>(address: string | Empty) {
  const hasLogin = address && isWebAddress(address) && withoutLogin(address) !== address;
  return hasLogin ? SEALED + encryptSecret(address) : address;
}

/** `owner` is the record's id. Null when the login can no longer be read. */
export const readAddress = (stored: string | null, owner: string): string | null =>
  stored?.startsWith(SEALED) ? readToken(stored.slice(SEALED.length), owner) : stored;
