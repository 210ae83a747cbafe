import {
  createCipheriv,
  createDecipheriv,
  createPrivateKey,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
  randomBytes,
  type KeyObject,
} from 'node:crypto';

import { ALGO, IV_LENGTH, KEY_LENGTH, TAG_LENGTH } from './crypto';

/** Both keys as Base64 text of their DER forms: SubjectPublicKeyInfo and PKCS#8. */
export interface PeerKeyPair {
  readonly publicKey: string;
  readonly privateKey: string;
}

/** A document that only the holder of one private key can read. All texts are Base64. */
export interface PeerEnvelope {
  readonly version: 1;
  readonly ephemeralPublicKey: string;
  readonly iv: string;
  readonly authTag: string;
  readonly ciphertext: string;
}

/** Other installations derive the same key from these: they never change. */
const DOMAIN_LABEL = Buffer.from('relay-seal-k7');
const HKDF_INFO = 'workflow-exchange';

export function generateX25519KeyPair(): PeerKeyPair {
  const { publicKey, privateKey } = generateKeyPairSync('x25519', {
    publicKeyEncoding: { type: 'spki', format: 'der' },
    privateKeyEncoding: { type: 'pkcs8', format: 'der' },
  });
  return {
    publicKey: publicKey.toString('base64'),
    privateKey: privateKey.toString('base64'),
  };
}

export function importX25519PublicKey(text: string): KeyObject {
  const der = Buffer.from(text, 'base64');
  const key = createPublicKey({ key: der, format: 'der', type: 'spki' });
  // The curve ignores the highest bit of a key. A key that has it set was altered on its way.
  const altered = ((der.at(-1) ?? 0) & 0x80) !== 0;
  const exported = key.export({ format: 'der', type: 'spki' });
  if (altered || !isX25519(key, exported, text)) {
    throw new Error('This is not a public key for sharing documents. Copy it again, as a whole.');
  }
  return key;
}

export function importX25519PrivateKey(text: string): KeyObject {
  const der = Buffer.from(text, 'base64');
  const key = createPrivateKey({ key: der, format: 'der', type: 'pkcs8' });
  if (!isX25519(key, key.export({ format: 'der', type: 'pkcs8' }), text)) {
    throw new Error('This is not a private key for sharing documents.');
  }
  return key;
}

function isX25519(key: KeyObject, exported: Buffer, text: string): boolean {
  return key.asymmetricKeyType === 'x25519' && exported.toString('base64') === text;
}

export function deriveSharedSecret(privateKey: string, publicKey: string): Buffer {
  return diffieHellman({
    privateKey: importX25519PrivateKey(privateKey),
    publicKey: importX25519PublicKey(publicKey),
  });
}

export function p2pEncryptionKey(sharedSecret: Uint8Array): Buffer {
  return Buffer.from(hkdfSync('sha256', sharedSecret, DOMAIN_LABEL, HKDF_INFO, KEY_LENGTH));
}

/** Seals any JSON value for the holder of a public key. It tells nothing about the sender. */
export function encryptP2PPayload(payload: unknown, recipientPublicKey: string): PeerEnvelope {
  const ephemeral = generateX25519KeyPair();
  const key = p2pEncryptionKey(deriveSharedSecret(ephemeral.privateKey, recipientPublicKey));
  const iv = randomBytes(IV_LENGTH);
  const cipher = createCipheriv(ALGO, key, iv, { authTagLength: TAG_LENGTH }).setAAD(DOMAIN_LABEL);
  const ciphertext = Buffer.concat([
    cipher.update(JSON.stringify(payload), 'utf8'),
    cipher.final(),
  ]);
  return {
    version: 1,
    ephemeralPublicKey: ephemeral.publicKey,
    iv: iv.toString('base64'),
    authTag: cipher.getAuthTag().toString('base64'),
    ciphertext: ciphertext.toString('base64'),
  };
}

/** Opens an envelope. Fails when it was made for another key, or altered anywhere. */
export function decryptP2PPayload(envelope: PeerEnvelope, recipientPrivateKey: string): unknown {
  if (envelope.version !== 1) throw new Error('Unsupported Orvane P2P payload version.');
  const key = p2pEncryptionKey(
    deriveSharedSecret(recipientPrivateKey, envelope.ephemeralPublicKey),
  );
  const iv = Buffer.from(envelope.iv, 'base64');
  const decipher = createDecipheriv(ALGO, key, iv, { authTagLength: TAG_LENGTH })
    .setAAD(DOMAIN_LABEL)
    .setAuthTag(Buffer.from(envelope.authTag, 'base64'));
  const ciphertext = Buffer.from(envelope.ciphertext, 'base64');
  const text = Buffer.concat([decipher.update(ciphertext), decipher.final()]).toString('utf8');
  return JSON.parse(text);
}
