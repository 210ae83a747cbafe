import { isSealed, SEALED } from '#shared/redaction/sealed';

import { encryptSecret } from '../../core/crypto';
import { readToken } from './read-token';

/** For columns whose texts hold a secret now and then: such a text is encrypted, and marked so. */

export const sealText = (text: string): string => SEALED + encryptSecret(text);

/** The text, sealed or not. Null when it can no longer be read: the log then names its owner. */
export const openText = (stored: string, owner: string): string | null =>
  isSealed(stored) ? readToken(stored.slice(SEALED.length), owner) : stored;
