import { chmodSync, lstatSync, mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

function cacheRoot() {
  const { LOCALAPPDATA, XDG_CACHE_HOME } = process.env;
  if (process.platform === 'darwin') return join(homedir(), 'Library/Caches');
  if (process.platform === 'win32') return LOCALAPPDATA || join(homedir(), 'AppData/Local');
  return XDG_CACHE_HOME || join(homedir(), '.cache');
}

/**
 * A folder for code that is compiled once and runs at every start: whoever writes there runs programs
 * as this user. Undefined where the place belongs to somebody else.
 */
export function privateCacheFolder(root = cacheRoot()) {
  const folder = join(root, 'orvane');
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const stats = lstatSync(folder);
    if (!stats.isDirectory() || stats.uid !== (process.getuid?.() ?? stats.uid)) return undefined;
    chmodSync(folder, 0o700);
    return folder;
  } catch {
    return undefined;
  }
}
