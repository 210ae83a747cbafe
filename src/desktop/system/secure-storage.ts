import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

import { withinTime } from '#node/within-time';

import type { SecureStorage } from '../desktop';

const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Long enough to type the password of a locked keyring. */
const PATIENCE_MS = 120_000;

/** Where the system keeps a random key for this user, as Base64 text. */
export interface Keyring {
  read(): Promise<string | null>;
  write(key: string): Promise<void>;
}

/**
 * Encrypts with a random key that the system's keyring holds. `ready` asks the keyring for it
 * once and never fails: where there is no keyring, the storage stays unavailable.
 */
export function createSecureStorage(keyring: () => Promise<Keyring>): SecureStorage {
  let key: Buffer | undefined;
  let failure: unknown = new Error('The keyring has not been opened yet.');
  let opening: Promise<void> | undefined;

  function requireKey(): Buffer {
    if (key) return key;
    throw new Error(
      "The system's keyring did not open, so secrets that it protects cannot be read. Unlock it and start Orvane again.",
      { cause: failure },
    );
  }

  async function open(): Promise<void> {
    try {
      const limit = { ms: PATIENCE_MS, timeoutMessage: 'The keyring does not answer.' };
      key = await withinTime(limit, () => keyring().then(readOrCreateKey));
    } catch (reason) {
      failure = reason;
    }
  }

  return {
    ready: () => (opening ??= open()),
    available: () => key !== undefined,
    encrypt(text) {
      const iv = randomBytes(IV_BYTES);
      const cipher = createCipheriv(CIPHER, requireKey(), iv);
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([iv, cipher.getAuthTag(), sealed]);
    },
    decrypt(data) {
      const tagEnd = IV_BYTES + TAG_BYTES;
      const decipher = createDecipheriv(CIPHER, requireKey(), data.subarray(0, IV_BYTES), {
        authTagLength: TAG_BYTES,
      });
      try {
        decipher.setAuthTag(data.subarray(IV_BYTES, tagEnd));
        const text = Buffer.concat([decipher.update(data.subarray(tagEnd)), decipher.final()]);
        return text.toString('utf8');
      } catch (cause) {
        throw new Error("The key in the system's keyring does not fit this secret.", { cause });
      }
    },
  };
}

async function readOrCreateKey(keyring: Keyring): Promise<Buffer> {
  if ((await keyring.read()) === null) {
    await keyring.write(randomBytes(KEY_BYTES).toString('base64'));
  }
  // Read back: only a key that the keyring really kept may protect anything.
  const key = Buffer.from((await keyring.read()) ?? '', 'base64');
  if (key.length !== KEY_BYTES) throw new Error('The keyring holds no usable key.');
  return key;
}

export async function systemKeyring(): Promise<Keyring> {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  const entry = new AsyncEntry('Orvane', 'Key of saved secrets', {
    // The other store of Linux, the kernel's, forgets everything when the user logs off.
    linux: { store: 'secret-service' },
  });
  return { read: () => entry.getPassword(), write: (key) => entry.setPassword(key) };
}
