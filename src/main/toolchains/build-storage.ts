import { hash } from 'node:crypto';
import { mkdir, readdir, rm, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';

import { canonicalPathKey, getAppPaths } from '../core/paths';

const UNUSED_MS = 30 * 24 * 60 * 60 * 1000;

/**
 * The folder where the commands of a workspace keep what they install outside of it: Python packages,
 * and the home folder of containers. Those that nobody has used for a month are removed.
 */
export async function buildStorage(workspaceDir: string): Promise<string> {
  const all = join(getAppPaths().root, 'build-storage');
  const folder = join(all, hash('sha256', canonicalPathKey(workspaceDir)).slice(0, 24));
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const now = new Date();
  await utimes(folder, now, now);
  void removeUnused(all).catch(() => {});
  return folder;
}

async function removeUnused(all: string): Promise<void> {
  for (const name of await readdir(all)) {
    const folder = join(all, name);
    const { mtimeMs } = await stat(folder);
    if (Date.now() - mtimeMs > UNUSED_MS) await rm(folder, { recursive: true, force: true });
  }
}
