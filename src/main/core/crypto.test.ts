/*
 * Exercises the master key file and the secret tokens on a real temporary folder, with a fake
 * desktop in place of the system's secure storage. Each test walks through one or more process
 * starts: `start` loads the module afresh, so the key in memory is gone and only the key file
 * carries over. A token made in one start and read in a later one thus proves that the same key
 * came back from the disk. The key is read on first use, so a test can change the file or the
 * storage after `start` and before the first secret.
 */
import { randomBytes } from 'node:crypto';
import {
  chmodSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, test, vi } from 'vitest';

import { useTemporaryDataFolder } from './data-folder.fixture';

const config = join(useTemporaryDataFolder(), 'config');
const keyFile = join(config, 'master.key');

/** The module as a new process finds it, on a system with or without secure storage. */
async function start(secureStorage: boolean) {
  // Forgets the cached modules, so `masterKey` is unset again. The desktop and the terminal have
  // to be imported after this, or the fake and the spies would sit on other instances than the
  // ones that the key code loads.
  vi.resetModules();
  const { installDesktop } = await import('../../desktop/desktop');
  const { createFakeDesktop } = await import('../../desktop/fake-desktop');
  const { terminal } = await import('./terminal');
  const desktop = createFakeDesktop();
  desktop.secureStorage.available = () => secureStorage;
  installDesktop(desktop);
  const lines: string[] = [];
  // Both levels go into one list in the order of the calls. Only the first argument is kept, so an
  // error passed along with a warning does not show up.
  vi.spyOn(terminal, 'info').mockImplementation((line) => void lines.push(line));
  vi.spyOn(terminal, 'warn').mockImplementation((line) => void lines.push(line));
  return { ...(await import('./crypto')), desktop, lines };
}

beforeEach(() => {
  rmSync(config, { recursive: true, force: true });
  mkdirSync(config);
});

test('without secure storage only the owner can read the key; later it moves into the storage', async () => {
  const first = await start(false);
  const token = first.encryptSecret('abc');
  // The mark takes 3 bytes and the bare key 32.
  expect(readFileSync(keyFile)).toHaveLength(35);
  expect(readFileSync(keyFile).subarray(0, 3).toString()).toBe('RAW');
  expect(statSync(keyFile).mode & 0o777).toBe(0o600);
  expect(first.lines).toEqual([expect.stringContaining('the master key was stored in the')]);

  // Loosens the permissions to show that reading the key tightens them again.
  chmodSync(keyFile, 0o644);
  const second = await start(false);
  expect(second.decryptSecret(token)).toBe('abc');
  expect(second.lines).toEqual([expect.stringContaining('the master key was loaded from the')]);
  expect(statSync(keyFile).mode & 0o777).toBe(0o600);

  const third = await start(true);
  expect(third.decryptSecret(token)).toBe('abc');
  expect(third.lines).toEqual(['[Orvane crypto] Migrated the master key to OS secure storage.']);
  expect(readFileSync(keyFile).subarray(0, 3).toString()).toBe('OS1');

  // The file is already wrapped, so nothing is moved and no line is printed.
  const fourth = await start(true);
  expect(fourth.decryptSecret(token)).toBe('abc');
  expect(fourth.lines).toEqual([]);
  expect(readdirSync(config)).toEqual(['master.key']);
});

test('a storage that fails to take the key leaves the old file as it was', async () => {
  const token = (await start(false)).encryptSecret('abc');
  const contents = readFileSync(keyFile);
  const { decryptSecret, desktop } = await start(true);
  // Wrapping runs before the file is written, so this failure leaves the disk untouched, and the
  // key that was already read still serves.
  desktop.secureStorage.encrypt = () => {
    throw new Error('The keyring is locked.');
  };
  expect(decryptSecret(token)).toBe('abc');
  expect(readFileSync(keyFile)).toEqual(contents);
});

test('the key file is replaced as a whole, never overwritten', async () => {
  const token = (await start(false)).encryptSecret('abc');
  const oldFile = join(config, 'old');
  // A second name for the same file contents: writing in place would change what both names show,
  // while a replacement leaves the old contents under this one.
  linkSync(keyFile, oldFile);
  const contents = readFileSync(oldFile);
  expect((await start(true)).decryptSecret(token)).toBe('abc');
  expect(readFileSync(keyFile)).not.toEqual(contents);
  expect(readFileSync(oldFile)).toEqual(contents);
});

test('a lost key is not replaced by reading, only by entering a secret anew', async () => {
  const token = (await start(false)).encryptSecret('abc');
  rmSync(keyFile);
  const { decryptSecret, encryptSecret } = await start(false);
  expect(() => decryptSecret(token)).toThrow('Enter it again');
  expect(readdirSync(config)).toEqual([]);
  expect(decryptSecret(encryptSecret('new'))).toBe('new');
  expect(() => decryptSecret(token)).toThrow('Enter it again');
});

// The first three fail on the mark or on the length of 3 + 32 bytes. The last one unwraps without
// an error but yields 31 bytes instead of 32.
test.each([
  ['an unknown mark', () => Buffer.from('ABC')],
  ['a short key', () => Buffer.concat([Buffer.from('RAW'), randomBytes(31)])],
  ['a long key', () => Buffer.concat([Buffer.from('RAW'), randomBytes(33)])],
  [
    'a short wrapped key',
    (wrap: (text: string) => Uint8Array) =>
      Buffer.concat([Buffer.from('OS1'), wrap(randomBytes(31).toString('base64'))]),
  ],
])('a key file with %s is kept aside once a secret is entered anew', async (_case, damaged) => {
  const token = (await start(false)).encryptSecret('abc');
  const { encryptSecret, decryptSecret, desktop } = await start(true);
  const contents = damaged((text) => desktop.secureStorage.encrypt(text));
  writeFileSync(keyFile, contents);
  expect(() => decryptSecret(token)).toThrow('Enter it again');
  // Decrypting reports the loss but moves nothing; only encrypting sets the file aside.
  expect(readdirSync(config)).toEqual(['master.key']);

  expect(decryptSecret(encryptSecret('new'))).toBe('new');
  // `master.key` is a prefix of the other name and sorts first, so the second entry is the file
  // set aside.
  const [, aside = ''] = readdirSync(config).toSorted();
  expect(aside).toMatch(/^master\.key\.damaged-/);
  expect(readFileSync(join(config, aside))).toEqual(contents);
});

test('a key that a locked keyring protects stays in its place', async () => {
  (await start(true)).encryptSecret('abc');
  const contents = readFileSync(keyFile);
  const { encryptSecret, desktop } = await start(false);
  // With the storage unavailable, a failed unwrap is passed on as it is instead of counting as
  // damage, so no new key takes the place of this one.
  desktop.secureStorage.decrypt = () => {
    throw new Error('Unlock it and start Orvane again.');
  };
  expect(() => encryptSecret('new')).toThrow('Unlock it');
  expect(readFileSync(keyFile)).toEqual(contents);
});

test('tokens differ each time, and one altered byte makes them unreadable', async () => {
  const { encryptSecret, decryptSecret } = await start(true);
  const tokens = [encryptSecret('abc'), encryptSecret('abc')];
  expect(tokens[0]).not.toBe(tokens[1]);
  // 12 bytes of IV, 16 of tag and 3 of text make 31, which base64 pads to 44 characters; without
  // text, 28 bytes make 40.
  expect(tokens.map((token) => [token.length, decryptSecret(token)])).toEqual([
    [44, 'abc'],
    [44, 'abc'],
  ]);
  expect(decryptSecret(encryptSecret(''))).toBe('');
  expect(encryptSecret('')).toHaveLength(40);

  const bytes = Buffer.from(encryptSecret('abc'), 'base64');
  // The first byte of the IV, of the tag and of the ciphertext, each with its lowest bit flipped.
  const altered = [0, 12, 28].map((position) => {
    const copy = Buffer.from(bytes);
    copy.writeUInt8(copy.readUInt8(position) ^ 1, position);
    return copy;
  });
  // Cut to 27 bytes, the token has a tag of only 15.
  for (const broken of [...altered, bytes.subarray(0, 27), Buffer.from('no token')]) {
    expect(() => decryptSecret(broken.toString('base64'))).toThrow('Enter it again');
  }
});

test('digests are hexadecimal', async () => {
  const { sha256 } = await start(true);
  expect(sha256('')).toBe('e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855');
});
