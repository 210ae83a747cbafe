/*
 * Seals payloads with encryptP2PPayload and opens them with decryptP2PPayload, then checks that
 * altered envelopes and unsuitable keys are refused. One recipient key pair serves the whole file.
 * A fixed result also pins the key derivation, on which separate installations must agree.
 */
import { generateKeyPairSync } from 'node:crypto';

import { expect, test } from 'vitest';

import {
  decryptP2PPayload,
  encryptP2PPayload,
  generateX25519KeyPair,
  importX25519PublicKey,
  p2pEncryptionKey,
  type PeerEnvelope,
} from './peer-envelope';

const recipient = generateX25519KeyPair();

test.each([{ steps: ['é', 1, null] }, [1, 2], 'text', 0, null])(
  '%o arrives unchanged',
  (payload) => {
    // The same payload sealed twice must share neither the ephemeral key nor the iv.
    const first = encryptP2PPayload(payload, recipient.publicKey);
    const second = encryptP2PPayload(payload, recipient.publicKey);
    expect(first.ephemeralPublicKey).not.toBe(second.ephemeralPublicKey);
    expect(first.iv).not.toBe(second.iv);
    const sent: PeerEnvelope = JSON.parse(JSON.stringify(first));
    expect(decryptP2PPayload(sent, recipient.privateKey)).toEqual(payload);
    expect(decryptP2PPayload(second, recipient.privateKey)).toEqual(payload);
  },
);

test('other installations derive the same key', () => {
  // The bytes 0 to 31 stand in for a shared secret. A change to the label, the info text, the hash
  // or the key length would alter the expected key, and envelopes from other installations could
  // no longer be opened.
  const sharedSecret = Uint8Array.from({ length: 32 }, (_, index) => index);
  expect(p2pEncryptionKey(sharedSecret).toString('hex')).toBe(
    '3cb3e5c0ff2941bbdbb8e509a91e27acd6d96bc86303cc04c43d1835f214e431',
  );
});

test('only the recipient can open an envelope, and only as it was sealed', () => {
  const envelope = encryptP2PPayload('secret', recipient.publicKey);
  expect(() => decryptP2PPayload(envelope, generateX25519KeyPair().privateKey)).toThrow();
  const otherVersion = { ...envelope, version: '1' } as unknown as PeerEnvelope;
  expect(() => decryptP2PPayload(otherVersion, recipient.privateKey)).toThrow(
    'Unsupported Orvane P2P payload version.',
  );
  for (const field of ['ephemeralPublicKey', 'iv', 'authTag', 'ciphertext'] as const) {
    const bytes = Buffer.from(envelope[field], 'base64');
    // Flips one bit at a time: bit 13 is in byte 1 (13 >> 3) under the mask 32 (1 << 5). For the
    // ephemeral key this includes the highest bit of the last byte, which the curve ignores, so
    // only the check at import can catch it.
    for (let bit = 0; bit < bytes.length * 8; bit++) {
      const altered = Buffer.from(bytes);
      altered[bit >> 3]! ^= 1 << (bit & 7);
      const received = { ...envelope, [field]: altered.toString('base64') };
      expect(() => decryptP2PPayload(received, recipient.privateKey), `${field} ${bit}`).toThrow();
    }
  }
});

test('keys have one form and one curve', () => {
  // The DER forms have 44 and 48 bytes, which Base64 turns into 60 and 64 characters.
  expect(recipient.publicKey).toHaveLength(60);
  expect(recipient.privateKey).toHaveLength(64);
  const { publicKey } = generateKeyPairSync('ed25519');
  const otherCurve = publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
  // Even where a key parses despite extra characters, its exported text differs from the text
  // given, and the import refuses it.
  for (const text of [otherCurve, recipient.privateKey, `${recipient.publicKey}AAAA`, '']) {
    expect(() => importX25519PublicKey(text)).toThrow();
  }
});
