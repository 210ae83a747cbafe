import { md5 } from '#shared/templates/text-tools/md5';
import { sha1 } from '#shared/templates/text-tools/sha1';
import { sha256, sha512 } from '#shared/templates/text-tools/sha2';

/**
 * Digests as lower-case hexadecimal text. They are computed here because a page has none that answer
 * at once, and its templates must give the same bytes as those of the main process.
 */

interface HashAlgorithm {
  readonly blockSize: number;
  hash(message: Uint8Array): Uint8Array;
}

const HASH_ALGORITHMS = new Map<string, HashAlgorithm>([
  ['md5', { blockSize: 64, hash: md5 }],
  ['sha1', { blockSize: 64, hash: sha1 }],
  ['sha256', { blockSize: 64, hash: sha256 }],
  ['sha512', { blockSize: 128, hash: sha512 }],
]);

const utf8 = (text: string) => new TextEncoder().encode(text);

export function hashHex(text: string, algorithm: string): string {
  return toHex(hashAlgorithm(algorithm, 'digest').hash(utf8(text)));
}

export function hmacHex(text: string, key: string, algorithm: string): string {
  if (!key) throw new Error('HMAC requires a non-empty secret key.');
  const { blockSize, hash } = hashAlgorithm(algorithm || 'sha256', 'HMAC');
  const secret = utf8(key);
  const block = new Uint8Array(blockSize);
  block.set(secret.length > blockSize ? hash(secret) : secret);
  const masked = (mask: number, message: Uint8Array) =>
    hash(new Uint8Array([...block.map((byte) => byte ^ mask), ...message]));
  return toHex(masked(0x5c, masked(0x36, utf8(text))));
}

/** Finds "SHA-256" and "sha_256" too. */
function hashAlgorithm(name: string, kind: string): HashAlgorithm {
  const algorithm = HASH_ALGORITHMS.get(name.toLowerCase().replace(/[^a-z\d]/g, ''));
  if (algorithm) return algorithm;
  throw new Error(`Unsupported ${kind} algorithm "${name}". Use md5, sha1, sha256, or sha512.`);
}

function toHex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
