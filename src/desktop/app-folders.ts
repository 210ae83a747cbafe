import { existsSync, readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';

import type { AppFolders } from './desktop';

/** Where this system keeps the data of applications, and what else has a place of its own. */
export function findAppFolders(
  name: string,
  resources: string,
): { -readonly [Name in keyof AppFolders]: AppFolders[Name] } {
  const home = homedir();
  return {
    userData: join(dataRoot(home), name),
    home,
    documents: documentsFolder(home),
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

/** Linux names this folder in the user's language, and says where it is in a file of settings. */
function documentsFolder(home: string): string {
  const usual = join(home, 'Documents');
  const settings = join(dataRoot(home), 'user-dirs.dirs');
  if (process.platform !== 'linux' || !existsSync(settings)) return usual;
  const [, path] = /^XDG_DOCUMENTS_DIR="(.+)"$/m.exec(readFileSync(settings, 'utf8')) ?? [];
  return path?.replace('$HOME', home) ?? usual;
}
