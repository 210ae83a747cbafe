import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';

import type { AppFolders } from './desktop';
import { findUserFolders } from './user-folders';

/** Where this system keeps the data of applications, and what else has a place of its own. */
export function findAppFolders(
  name: string,
  resources: string,
): { -readonly [Name in keyof AppFolders]: AppFolders[Name] } {
  const home = homedir();
  return {
    userData: join(dataRoot(home), name),
    home,
    // Most starts never need it, and some systems are slow to tell.
    get documents() {
      return findUserFolders(home).documents;
    },
    temporary: tmpdir(),
    resources,
  };
}

function dataRoot(home: string): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === 'darwin') return join(home, 'Library/Application Support');
  if (process.platform === 'win32') return APPDATA ?? join(home, 'AppData/Roaming');
  return XDG_CONFIG_HOME || join(home, '.config');
}
