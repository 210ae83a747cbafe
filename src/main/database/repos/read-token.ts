import { decryptSecret } from '../../core/crypto';
import { createLogger } from '../../core/logger';

const log = createLogger('secrets');
const reported = new Set<string>();

/** The text of a stored token, or null when it cannot be read: the log then says once whose it is. */
export function readToken(token: string, owner: string): string | null {
  try {
    return decryptSecret(token);
  } catch (error) {
    if (!reported.has(owner)) log.warn('A stored secret cannot be read', { owner, error });
    reported.add(owner);
    return null;
  }
}
