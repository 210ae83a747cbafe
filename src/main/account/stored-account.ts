import { randomUUID } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { hasCode, replaceFileSync } from '#node/files/replace-file';

import type { Account } from '../core/account';
import { decryptSecret, encryptSecret } from '../core/crypto';
import { getAppPaths } from '../core/paths';

// Files and not settings: who is signed in decides which database opens.

const accountFile = () => join(getAppPaths().config, 'account');
const machineFile = () => join(getAppPaths().config, 'machine-id');

/** Who signed in on this machine. Only this installation can read it. */
export const storedAccount = {
  /** Fails when somebody is signed in whom nobody can read now: the keyring may be locked. */
  read(): Account | undefined {
    const sealed = readIfThere(accountFile());
    return sealed === undefined ? undefined : JSON.parse(decryptSecret(sealed));
  },
  write: (account: Account): void =>
    writePrivate(accountFile(), encryptSecret(JSON.stringify(account))),
  remove: (): void => rmSync(accountFile(), { force: true }),
};

/** What the cloud service knows this installation by, whoever signs in. */
export function machineId(): string {
  const known = readIfThere(machineFile())?.trim();
  if (known) return known;
  const id = randomUUID();
  writePrivate(machineFile(), id);
  return id;
}

function readIfThere(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch (error) {
    if (hasCode(error, ['ENOENT'])) return undefined;
    throw error;
  }
}

function writePrivate(path: string, contents: string): void {
  mkdirSync(getAppPaths().config, { recursive: true });
  replaceFileSync(path, contents, { mode: 0o600 });
}
