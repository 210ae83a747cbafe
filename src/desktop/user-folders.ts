import { execSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/** Each with its usual name, its variable on Linux desktops, and its value in the registry of Windows. */
const USER_FOLDERS = {
  desktop: ['Desktop', 'XDG_DESKTOP_DIR', 'Desktop'],
  documents: ['Documents', 'XDG_DOCUMENTS_DIR', 'Personal'],
  downloads: ['Downloads', 'XDG_DOWNLOAD_DIR', '{374DE290-123F-4565-9164-39C4925E467B}'],
  pictures: ['Pictures', 'XDG_PICTURES_DIR', 'My Pictures'],
} as const;

export type UserFolder = keyof typeof USER_FOLDERS;

const REGISTRY_KEY =
  'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';

/** Where the user's own folders are: systems translate them, and let the user or a cloud move them. */
export function findUserFolders(home: string): Record<UserFolder, string> {
  const recorded = recordedFolders(home);
  const find = (folder: UserFolder) => {
    const [name, variable, value] = USER_FOLDERS[folder];
    return recorded.get(variable) ?? recorded.get(value) ?? join(home, name);
  };
  return {
    desktop: find('desktop'),
    documents: find('documents'),
    downloads: find('downloads'),
    pictures: find('pictures'),
  };
}

function recordedFolders(home: string): ReadonlyMap<string, string> {
  try {
    if (process.platform === 'linux') {
      const config = process.env.XDG_CONFIG_HOME || join(home, '.config');
      return foldersInSettings(readFileSync(join(config, 'user-dirs.dirs'), 'utf8'), home);
    }
    // Nothing else goes on while the registry is read, so that is done once.
    if (process.platform === 'win32') return (inRegistry ??= readRegistry());
  } catch {
    // Nothing is recorded.
  }
  return new Map();
}

let inRegistry: ReadonlyMap<string, string> | undefined;

function readRegistry(): ReadonlyMap<string, string> {
  // The first command has the second write names as UTF-8.
  const command = `chcp 65001 >nul & reg query "${REGISTRY_KEY}"`;
  const options = { encoding: 'utf8', timeout: 3000, windowsHide: true } as const;
  return foldersInRegistry(execSync(command, options), process.env);
}

function foldersInSettings(text: string, home: string): ReadonlyMap<string, string> {
  const lines = text.matchAll(/^(XDG_\w+_DIR)="(.+)"$/gm);
  return new Map(
    Array.from(lines, ([, variable = '', path = '']) => [variable, path.replace('$HOME', home)]),
  );
}

export function foldersInRegistry(
  text: string,
  env: Readonly<NodeJS.ProcessEnv>,
): ReadonlyMap<string, string> {
  const lines = text.matchAll(/^ +(\S.*?) +REG_(?:EXPAND_)?SZ +(.+?)\r?$/gm);
  return new Map(
    Array.from(lines, ([, value = '', path = '']) => [
      value,
      path.replace(/%(\w+)%/g, (variable, name: string) => env[name] ?? variable),
    ]),
  );
}
