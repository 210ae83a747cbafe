/*
 * Compares the hashes and keyed hashes of the text tools with those of node:crypto, on random
 * ASCII texts around the ends of blocks.
 */
import { createHash, createHmac, randomBytes } from 'node:crypto';

import { expect, it } from 'vitest';

import { hashHex, hmacHex } from '#shared/templates/text-tools/digests';

/** Around the ends of blocks, where padding and keys change their form. */
const LENGTHS = [0, 1, 55, 56, 63, 64, 65, 111, 112, 127, 128, 129, 1000];

it.each(['md5', 'sha1', 'sha256', 'sha512'])('gives the same %s as the system', (algorithm) => {
  for (const length of LENGTHS) {
    const text = randomBytes(length)
      .toString('latin1')
      .replace(/[^\0-\x7f]/g, 'x');
    // The é takes two bytes in UTF-8, so 63 characters make a key of 65 bytes.
    const key = `é${text}`;
    expect(hashHex(text, algorithm)).toBe(createHash(algorithm).update(text).digest('hex'));
    expect(hmacHex(text, key, algorithm)).toBe(
      createHmac(algorithm, key).update(text).digest('hex'),
    );
  }
});
