/*
 * Checks the checksum of capsules: the hash against a fixed value, then which changes to a capsule
 * alter it.
 */
import { expect, it } from 'vitest';

import { capsuleChecksum, computeDeterministicHash } from './capsule-checksum';

it('hashes as every other writer of capsules does', () => {
  expect(computeDeterministicHash('abc')).toBe('0011f9f91ac18c8d');
});

it('covers the order and the values of all members but itself', () => {
  const checksum = capsuleChecksum({ a: 1, b: ['ü'] });
  expect(capsuleChecksum({ integrityChecksum: 'any', a: 1, b: ['ü'] })).toBe(checksum);
  // The members are hashed as JSON text, so swapping two of them changes the result.
  expect(capsuleChecksum({ b: ['ü'], a: 1 })).not.toBe(checksum);
  expect(capsuleChecksum({ a: 1, b: ['u'] })).not.toBe(checksum);
});
