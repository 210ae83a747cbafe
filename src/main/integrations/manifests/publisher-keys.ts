/*
 * Keeps one Ed25519 signing key for each pair of publisher and key id, encrypted in the settings.
 * A caller that wants to sign gets the stored key, or a new one if nothing is stored under that
 * name. An entry that exists but cannot be read counts as absent when reading, yet it blocks
 * creation, so it is never overwritten here.
 */
import {
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  type KeyObject,
} from 'node:crypto';

import { recordAudit } from '../../audit/audit';
import { decryptSecret, encryptSecret } from '../../core/crypto';
import { now } from '../../database/client';
import { settingsRepo } from '../../database/repos/settings-repo';
import { keyFingerprint } from './signatures';
import { type KeyName, keyNameHash } from './trusted-keys';

/** Signs for a publisher. The private half never leaves this process. */
interface PublisherKey extends KeyName {
  readonly privateKeyPem: string;
  readonly publicKeyPem: string;
  readonly fingerprint: string;
  readonly createdAt: string;
}

const settingsKey = (name: KeyName) => `connector.publisher-key.v1.${keyNameHash(name)}`;

/** Null when there is none that can be read. */
export function readPublisherKey(name: KeyName): PublisherKey | null {
  const stored = settingsRepo.get(settingsKey(name));
  if (stored === undefined) return null;
  try {
    const key = JSON.parse(decryptSecret(stored)) as PublisherKey;
    const isWhole = key.privateKeyPem && key.publicKeyPem;
    // The name inside the entry must match the one asked for, so an entry that sits under the
    // wrong settings key is not used.
    return isWhole && key.publisher === name.publisher && key.keyId === name.keyId ? key : null;
  } catch {
    return null;
  }
}

/** The key of that name, made on first need. */
export function publisherKeyFor(name: KeyName): {
  readonly privateKey: KeyObject;
  readonly publicKeyPem: string;
} {
  const { privateKeyPem, publicKeyPem } = readPublisherKey(name) ?? createPublisherKey(name);
  return { privateKey: createPrivateKey(privateKeyPem), publicKeyPem };
}

function createPublisherKey({ publisher, keyId }: KeyName): PublisherKey {
  // Picks out the two fields, so that anything else on the object passed in reaches neither the
  // stored key nor the audit record.
  const name = { publisher, keyId };
  // Those who trust it would be warned of any other: a backup may bring back what opens it.
  if (settingsRepo.get(settingsKey(name)) !== undefined) {
    throw new Error(
      `The key "${keyId}" of ${publisher} is kept, but it cannot be read right now, so nothing was signed. Restore the backup that it belongs to, or sign with another key id.`,
    );
  }
  const privateKey = generateKeyPairSync('ed25519').privateKey;
  const publicKey = createPublicKey(privateKey);
  const fingerprint = keyFingerprint(publicKey);
  const key: PublisherKey = {
    ...name,
    privateKeyPem: String(privateKey.export({ type: 'pkcs8', format: 'pem' })),
    publicKeyPem: String(publicKey.export({ type: 'spki', format: 'pem' })),
    fingerprint,
    createdAt: now(),
  };
  // Stored before it is returned or audited: if this throws, nobody has signed with a key that was
  // not kept.
  settingsRepo.set(settingsKey(name), encryptSecret(JSON.stringify(key)));
  // Only the name and the fingerprint are recorded, not the private key.
  recordAudit({ action: 'Connector Publisher Key Created', newValue: { ...name, fingerprint } });
  return key;
}
