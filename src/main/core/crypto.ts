import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { chmodSync, existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { replaceFileSync } from '#node/files/replace-file';
import { messageOf } from '#shared/errors';
import { LOST_SECRET } from '#shared/records/secret';

import { desktopIfAny, type SecureStorage } from '../../desktop/desktop';
import { getAppPaths } from './paths';
import { terminal } from './terminal';

export const ALGO = 'aes-256-gcm';
export const KEY_LENGTH = 32;
export const IV_LENGTH = 12;
export const TAG_LENGTH = 16;

/** The key file begins with one of these: the key is wrapped by secure storage, or it follows as it is. */
const WRAPPED = Buffer.from('OS1');
const PLAIN = Buffer.from('RAW');

let masterKey: Buffer | undefined;

/** No key can be read from the key file, now or later. */
class DamagedKeyError extends Error {
  override readonly name = 'DamagedKeyError';
}

/**
 * The key of every stored secret, read on first use, or made when there is none yet. The system's
 * secure storage wraps it; where that is missing, only the file's permissions protect it. A damaged
 * file is set aside, so that secrets can be entered anew.
 */
export function loadMasterKey(): Buffer {
  try {
    return existingMasterKey() ?? createMasterKey(keyFile());
  } catch (error) {
    if (!(error instanceof DamagedKeyError)) throw error;
    const aside = `${keyFile()}.damaged-${new Date().toISOString().replace(/[:.]/g, '-')}`;
    renameSync(keyFile(), aside);
    terminal.warn(
      `[Orvane crypto] WARNING: The master key was damaged and is now in ${aside}. Secrets that were saved before have to be entered again.`,
    );
    return createMasterKey(keyFile());
  }
}

function existingMasterKey(): Buffer | undefined {
  if (!masterKey && existsSync(keyFile())) masterKey = readMasterKey(keyFile());
  return masterKey;
}

const keyFile = () => join(getAppPaths().config, 'master.key');

function createMasterKey(path: string): Buffer {
  mkdirSync(dirname(path), { recursive: true });
  const key = randomBytes(KEY_LENGTH);
  const storage = secureStorage();
  if (!storage) warnPlaintextKey('stored in');
  writeKeyFile(path, storage ? wrapKey(key, storage) : Buffer.concat([PLAIN, key]));
  masterKey = key;
  return key;
}

function readMasterKey(path: string): Buffer {
  const contents = readFileSync(path);
  const key = unwrapKey(contents);
  if (isMarked(contents, PLAIN)) protectPlainKey(path, key);
  ensurePrivatePermissions(path);
  return key;
}

/** Moves a key that was made without secure storage into it, once there is one. */
function protectPlainKey(path: string, key: Buffer): void {
  const storage = secureStorage();
  if (!storage) return warnPlaintextKey('loaded from');
  try {
    writeKeyFile(path, wrapKey(key, storage));
    terminal.info('[Orvane crypto] Migrated the master key to OS secure storage.');
  } catch (error) {
    terminal.warn(
      '[Orvane crypto] WARNING: Could not move the master key to OS secure storage:',
      error,
    );
  }
}

function wrapKey(key: Buffer, storage: SecureStorage): Buffer {
  return Buffer.concat([WRAPPED, storage.encrypt(key.toString('base64'))]);
}

function unwrapKey(contents: Buffer): Buffer {
  const body = contents.subarray(PLAIN.length);
  if (isMarked(contents, PLAIN) && body.length === KEY_LENGTH) return body;
  if (!isMarked(contents, WRAPPED)) {
    throw new DamagedKeyError('The Orvane master key file is invalid or corrupted.');
  }
  const storage = desktopIfAny()?.secureStorage;
  if (!storage) throw new Error('The Orvane master key can only be read inside the application.');
  const key = Buffer.from(unwrap(body, storage), 'base64');
  if (key.length !== KEY_LENGTH) {
    throw new DamagedKeyError('The OS-protected Orvane master key is invalid.');
  }
  return key;
}

function unwrap(body: Uint8Array, storage: SecureStorage): string {
  try {
    return storage.decrypt(body);
  } catch (error) {
    // A locked keyring may open at the next start.
    if (!storage.available()) throw error;
    throw new DamagedKeyError(messageOf(error), { cause: error });
  }
}

function isMarked(contents: Buffer, mark: Buffer): boolean {
  return contents.subarray(0, mark.length).equals(mark);
}

function secureStorage(): SecureStorage | undefined {
  const storage = desktopIfAny()?.secureStorage;
  return storage?.available() ? storage : undefined;
}

/** Losing this key loses every secret, so the file is replaced as a whole, never overwritten. */
function writeKeyFile(path: string, contents: Buffer): void {
  replaceFileSync(path, contents, { mode: 0o600 });
}

function ensurePrivatePermissions(path: string): void {
  if (process.platform === 'win32') return;
  try {
    chmodSync(path, 0o600);
  } catch (error) {
    const reason = messageOf(error);
    terminal.warn(`[Orvane crypto] WARNING: Could not restrict master-key permissions: ${reason}`);
  }
}

function warnPlaintextKey(action: 'stored in' | 'loaded from'): void {
  terminal.warn(
    `[Orvane crypto] WARNING: OS secure storage is unavailable; the master key was ${action} the ` +
      'permission-restricted config/master.key file. Enable the platform keyring for stronger protection.',
  );
}

/** The text as a token that only this installation can read. Every call gives a new one. */
export function encryptSecret(plaintext: string): string {
  const iv = randomBytes(IV_LENGTH);
  const cipher = createCipheriv(ALGO, loadMasterKey(), iv, { authTagLength: TAG_LENGTH });
  const ciphertext = Buffer.concat([cipher.update(plaintext, 'utf8'), cipher.final()]);
  return Buffer.concat([iv, cipher.getAuthTag(), ciphertext]).toString('base64');
}

/** The text of a token. Fails when the token was altered or made under another master key. */
export function decryptSecret(token: string): string {
  const key = readableMasterKey();
  // A new one could not read the token either, and would stand where the old one is to be put back.
  if (!key)
    throw new Error(`This ${LOST_SECRET}`, { cause: `${keyFile()} is missing or damaged.` });
  const bytes = Buffer.from(token, 'base64');
  const iv = bytes.subarray(0, IV_LENGTH);
  const tag = bytes.subarray(IV_LENGTH, IV_LENGTH + TAG_LENGTH);
  const ciphertext = bytes.subarray(IV_LENGTH + TAG_LENGTH);
  try {
    const decipher = createDecipheriv(ALGO, key, iv, { authTagLength: TAG_LENGTH });
    decipher.setAuthTag(tag);
    return Buffer.concat([decipher.update(ciphertext), decipher.final()]).toString('utf8');
  } catch (cause) {
    throw new Error(`This ${LOST_SECRET}`, { cause });
  }
}

function readableMasterKey(): Buffer | undefined {
  try {
    return existingMasterKey();
  } catch (error) {
    if (error instanceof DamagedKeyError) return undefined;
    throw error;
  }
}

/** The digest as 64 lower-case hexadecimal digits; text counts as UTF-8. */
export function sha256(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex');
}
