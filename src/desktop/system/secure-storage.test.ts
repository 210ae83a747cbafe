/*
 * Checks that a secret outlives a restart, that tampering is noticed, and that the storage stays
 * unavailable without a usable keyring. Two storages over one in-memory keyring stand for the
 * program before and after the restart.
 */
import { expect, it } from 'vitest';

import { createSecureStorage, type Keyring } from './secure-storage';

function keyringInMemory(): Keyring {
  let kept: string | null = null;
  return { read: async () => kept, write: async (key) => void (kept = key) };
}

it('reads after a restart what it encrypted before, and refuses what was changed', async () => {
  const keyring = keyringInMemory();
  const before = createSecureStorage(async () => keyring);
  await before.ready();
  const sealed = before.encrypt('Grüße');

  const after = createSecureStorage(async () => keyring);
  await after.ready();
  expect(after.decrypt(sealed)).toBe('Grüße');
  expect(Buffer.from(sealed).includes('Gr')).toBe(false);

  // The IV and the tag come first, so the last byte is ciphertext; one flipped bit makes the GCM
  // check fail.
  sealed[sealed.length - 1]! ^= 1;
  expect(() => after.decrypt(sealed)).toThrow('does not fit');
});

// In the second case writing succeeds, but reading back gives null and thus a key of 0 bytes.
it.each<[string, () => Promise<Keyring>]>([
  ['there is none', () => Promise.reject(new Error('no service'))],
  ['it forgets the key', async () => ({ read: async () => null, write: async () => {} })],
])('is unavailable without a usable keyring: %s', async (_case, keyring) => {
  const storage = createSecureStorage(keyring);
  await storage.ready();
  expect(storage.available()).toBe(false);
  expect(() => storage.encrypt('secret')).toThrow('keyring did not open');
});
