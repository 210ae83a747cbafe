import { isWebAddress, withoutLogin } from '#shared/git/remote-address';

import { openText, sealText } from './sealed-text';

/** Addresses of repositories in the database. People type logins into them: such a one is sealed. */

export function sealAddress<Empty extends null | undefined>(address: string | Empty) {
  const hasLogin = address && isWebAddress(address) && withoutLogin(address) !== address;
  return hasLogin ? sealText(address) : address;
}

/** `owner` is the record's id. Null when the login can no longer be read. */
export const readAddress = (stored: string | null, owner: string): string | null =>
  stored && openText(stored, owner);
