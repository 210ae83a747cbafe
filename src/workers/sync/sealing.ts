/*
 * Packs a snapshot for its journey and opens it again. Sealed bytes are the nonce, the encrypted
 * gzip data and the tag, in this order, and opening cuts them at the same fixed lengths.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { gunzipSync, gzipSync } from 'node:zlib';

import { NOT_INTACT, SYNC_ENCODING, type SealedSnapshot } from '#shared/worker-calls/sync';

import { contentHashOf } from './snapshot-text';

const CIPHER = 'aes-256-gcm';
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
/** No computer has as much to send. */
const MOST_BYTES = 500_000_000;

export function seal(bytes: Uint8Array, key: string): Uint8Array {
  // Must be new for each call: GCM loses its protection when a nonce is used twice with one key.
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv(CIPHER, keyBytes(key), nonce);
  const sealed = [cipher.update(gzipSync(bytes)), cipher.final()];
  return Buffer.concat([nonce, ...sealed, cipher.getAuthTag()]);
}

function open(sealed: Uint8Array, key: string): Buffer {
  // 28 bytes or fewer hold a nonce and a tag at most, but no data.
  if (sealed.length <= NONCE_BYTES + TAG_BYTES) throw new Error(NOT_INTACT);
  const bytes = Buffer.from(sealed);
  const decipher = createDecipheriv(CIPHER, keyBytes(key), bytes.subarray(0, NONCE_BYTES), {
    authTagLength: TAG_BYTES,
  });
  decipher.setAuthTag(bytes.subarray(-TAG_BYTES));
  try {
    // The final call throws when the tag does not fit, so altered data never reaches gunzip.
    const packed = [decipher.update(bytes.subarray(NONCE_BYTES, -TAG_BYTES)), decipher.final()];
    return gunzipSync(Buffer.concat(packed), { maxOutputLength: MOST_BYTES });
  } catch (cause) {
    throw new Error(NOT_INTACT, { cause });
  }
}

/** The plain text, once it is surely that of the hash. */
export function unpack({ bytes, encoding, hash }: SealedSnapshot, key: string): Buffer {
  if (encoding && encoding !== SYNC_ENCODING) {
    throw new Error(
      `This synchronised data was written in a format this version does not understand (${encoding}). Update Orvane on this device.`,
    );
  }
  const text = encoding ? open(bytes, key) : Buffer.from(bytes);
  if (contentHashOf(text) !== hash) throw new Error(NOT_INTACT);
  return text;
}

function keyBytes(key: string): Buffer {
  // Decoding base64 skips wrong characters without an error, so the length is what tells a bad
  // key.
  const bytes = Buffer.from(key, 'base64');
  if (bytes.length === 32) return bytes;
  throw new Error('The synchronisation key is not valid. Sign in again to refresh it.');
}
