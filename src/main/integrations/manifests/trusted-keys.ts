import type { KeyTrust } from '#shared/records/connector-package';

import { sha256 } from '../../core/crypto';
import { settingsRepo } from '../../database/repos/settings-repo';

/** Whose key, and which of theirs. */
export interface KeyName {
  readonly publisher: string;
  readonly keyId: string;
}

/** Ends the settings key of whatever is kept for a publisher's key. */
export const keyNameHash = ({ publisher, keyId }: KeyName): string =>
  sha256(`${publisher}\0${keyId}`);

/** Remembers the keys that the user chose to trust, by the names that they go by. */
const trustedKeys = (prefix: string) => ({
  trust: (name: KeyName, fingerprint: string): void =>
    settingsRepo.set(prefix + keyNameHash(name), fingerprint),

  statusOf(name: KeyName, fingerprint: string): KeyTrust {
    const trusted = settingsRepo.get(prefix + keyNameHash(name));
    if (trusted === undefined) return 'untrusted';
    return trusted === fingerprint ? 'trusted' : 'untrusted-key-changed';
  },
});

export const trustedPublishers = trustedKeys('connector.trust.v1.');
export const trustedRegistries = trustedKeys('connector.registry.trust.v1.');
