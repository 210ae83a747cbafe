import { isWebAddress, withoutLogin } from '#shared/git/remote-address';
import { LOGINS, SEALED_LOGINS } from '#shared/redaction/logins';

import { encryptSecret } from '../../core/crypto';
import { readToken } from './read-token';
import { openText, sealText } from './sealed-text';

/** Addresses of repositories in the database. People type logins into them: such a one is sealed. */

export function sealAddress<Empty extends null | undefined>(address: string | Empty) {
  const hasLogin = address && isWebAddress(address) && withoutLogin(address) !== address;
  return hasLogin ? sealText(address) : address;
}

/** `owner` is the record's id. Null when the login can no longer be read. */
export const readAddress = (stored: string | null, owner: string): string | null =>
  stored && openText(stored, owner);

/** A workflow's JSON with the logins sealed that stand in its addresses. */
export const sealLogins = (json: string): string =>
  json.replace(LOGINS, (_, login: string) => `orvane-sealed:${encryptSecret(login)}@`);

/** Logins that can no longer be read are left out. */
export const openLogins = (stored: string, owner: string): string =>
  stored.replace(SEALED_LOGINS, (_, token: string) => {
    const login = readToken(token, owner);
    return login === null ? '' : `${login}@`;
  });
