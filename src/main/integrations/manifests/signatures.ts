import { createPublicKey, type KeyObject, verify } from 'node:crypto';

import type { ConnectorManifest } from '#shared/connectors/manifest/manifest-fields';
import { stableJson } from '#shared/workflow/stable-json';

import { sha256 } from '../../core/crypto';

/** A document that somebody signs, complete with its defaults. */
interface Signable {
  readonly signature?: ConnectorManifest['signature'];
}

/** What a signature is made over: spaces and the order of keys do not matter. */
export function signingPayload(document: object): Buffer {
  const { signature: _, ...signed }: { readonly signature?: unknown } = document;
  return Buffer.from(stableJson(signed));
}

/** Names a key, however its text is written. */
export const keyFingerprint = (key: KeyObject): string =>
  sha256(key.export({ type: 'spki', format: 'der' }));

/** The key that signed a connector. Null when it is not signed; fails when the signature is wrong. */
export const verifyConnectorSignature = (manifest: ConnectorManifest): string | null =>
  manifest.signature ? verifySignature(manifest, 'publisher', 'manifest') : null;

/** Gives the fingerprint of the key, or fails with a sentence about who signed what. */
export function verifySignature(
  document: Signable,
  signer: 'publisher' | 'registry',
  signed: 'manifest' | 'registry',
): string {
  const { publicKey = '', value = '' } = document.signature ?? {};
  const key = readPublicKey(publicKey);
  if (!key) throw new Error(`Connector ${signer} public key is invalid.`);
  if (key.asymmetricKeyType !== 'ed25519') {
    throw new Error(`Connector ${signer} key must be Ed25519.`);
  }
  if (!verify(null, signingPayload(document), key, Buffer.from(value, 'base64'))) {
    throw new Error(
      `Connector ${signer} signature is invalid or the ${signed} was modified after signing.`,
    );
  }
  return keyFingerprint(key);
}

function readPublicKey(pem: string): KeyObject | null {
  try {
    return createPublicKey(pem);
  } catch {
    return null;
  }
}
