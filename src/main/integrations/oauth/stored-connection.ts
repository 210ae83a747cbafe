/*
 * Keeps a connector's sign-in settings and its tokens as two encrypted records, so that tokens can
 * be removed while the settings stay.
 */
import { decryptSecret, encryptSecret } from '../../core/crypto';
import { settingsRepo } from '../../database/repos/settings-repo';
import type { OAuthClientConfig, OAuthTokenSet } from './protocol';

/** A record of each connector, encrypted as a whole. Reading one fails when it is damaged. */
export function encryptedRecords<Value>(prefix: string) {
  return {
    read(integrationId: string): Value | null {
      const stored = settingsRepo.get(prefix + integrationId);
      // Null means that nothing is stored; a failed decryption or parse throws instead. The cast
      // checks nothing about the shape.
      return stored === undefined ? null : (JSON.parse(decryptSecret(stored)) as Value);
    },
    write: (integrationId: string, value: Value): void =>
      settingsRepo.set(prefix + integrationId, encryptSecret(JSON.stringify(value))),
    remove: (integrationId: string): void => settingsRepo.remove(prefix + integrationId),
  };
}

/**
 * The prefixes are part of the stored keys: with another one, existing records would no longer be
 * found.
 */
export const storedConfigs = encryptedRecords<OAuthClientConfig>('integration.oauth.config.v1.');
export const storedTokens = encryptedRecords<OAuthTokenSet>('integration.oauth.tokens.v1.');
