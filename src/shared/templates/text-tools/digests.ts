import { hmac } from '@noble/hashes/hmac.js';
import { md5, sha1 } from '@noble/hashes/legacy.js';
import { sha256, sha512 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';

/**
 * Digests as lower-case hexadecimal text. A page's own digests do not answer at once, and its
 * templates must give the same bytes as those of the main process.
 */

const HASH_ALGORITHMS = new Map(Object.entries({ md5, sha1, sha256, sha512 }));

const utf8 = (text: string) => new TextEncoder().encode(text);

export function hashHex(text: string, algorithm: string): string {
  return bytesToHex(hashAlgorithm(algorithm, 'digest')(utf8(text)));
}

export function hmacHex(text: string, key: string, algorithm: string): string {
  if (!key) throw new Error('HMAC requires a non-empty secret key.');
  const hash = hashAlgorithm(algorithm || 'sha256', 'HMAC');
  return bytesToHex(hmac(hash, utf8(key), utf8(text)));
}

/** Finds "SHA-256" and "sha_256" too. */
function hashAlgorithm(name: string, kind: string) {
  const algorithm = HASH_ALGORITHMS.get(name.toLowerCase().replace(/[^a-z\d]/g, ''));
  if (algorithm) return algorithm;
  throw new Error(`Unsupported ${kind} algorithm "${name}". Use md5, sha1, sha256, or sha512.`);
}
