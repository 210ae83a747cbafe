import { cp, lstat, mkdir, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, parse, relative, resolve, sep } from 'node:path';

import { hasCode } from '#node/files/replace-file';

import { canonicalPathKey } from '../../core/paths';
import { resolveInWorkspace } from '../../security/path-guard';

// Copies, moves and renames of entries of a workspace. None of them replaces what is there already.

/** Links are copied as they are, so that they lead on to the copies beside them. */
const COPY = {
  recursive: true,
  force: false,
  errorOnExist: true,
  preserveTimestamps: true,
  verbatimSymlinks: true,
} as const;

/** Copies an entry into a folder, under a name of its own when the name is taken. */
export async function copyWorkspaceEntry(
  root: string,
  source: string,
  targetDir: string,
): Promise<{ path: string }> {
  const { entry, folder } = await resolvePaste(root, source, targetDir, 'copied');
  const target = join(folder, await freeName(folder, entry));
  await cp(entry, target, COPY);
  return { path: relativePath(root, target) };
}

/** Moves an entry into a folder. One that lies there already stays as it is. */
export async function moveWorkspaceEntry(
  root: string,
  source: string,
  targetDir: string,
): Promise<{ path: string }> {
  const { entry, folder } = await resolvePaste(root, source, targetDir, 'moved');
  const name = basename(entry);
  const target = join(folder, name);
  if (resolve(target) === resolve(entry)) return { path: relativePath(root, entry) };
  if (await exists(target)) {
    throw new Error(`"${name}" already exists in the destination folder.`);
  }
  try {
    await rename(entry, target);
  } catch (error) {
    if (!hasCode(error, ['EXDEV'])) throw error;
    await cp(entry, target, COPY);
    await rm(entry, { recursive: true });
  }
  return { path: relativePath(root, target) };
}

/** Renames an entry, and makes the folders on the way to its new place. */
export async function renameWorkspaceEntry(from: string, to: string): Promise<void> {
  await assertRenameTargetFree(from, to);
  if ((await lstat(from)).isDirectory() && isSameOrInside(from, dirname(to))) {
    throw new Error('A folder cannot be moved into itself.');
  }
  await mkdir(dirname(to), { recursive: true });
  await rename(from, to);
}

/** Lets a rename pass that replaces nothing. One of letter case alone may meet the entry itself. */
export async function assertRenameTargetFree(oldAbs: string, newAbs: string): Promise<void> {
  if (canonicalPathKey(oldAbs) === canonicalPathKey(newAbs) || !(await exists(newAbs))) return;
  throw new Error(`"${basename(newAbs)}" already exists. Choose a different name.`);
}

export function isSameOrInside(parent: string, candidate: string): boolean {
  return `${canonicalPathKey(candidate)}/`.startsWith(`${canonicalPathKey(parent)}/`);
}

/** Whether something has this name, even a link that leads nowhere. */
export async function exists(path: string): Promise<boolean> {
  return (await lstat(path).catch(() => undefined)) !== undefined;
}

async function resolvePaste(
  root: string,
  source: string,
  targetDir: string,
  done: 'copied' | 'moved',
): Promise<{ entry: string; folder: string }> {
  const entry = resolveInWorkspace(root, source);
  if (isSameOrInside(entry, root)) {
    throw new Error('The workspace root cannot be copied or moved.');
  }
  const found = await lstat(entry).catch(() => undefined);
  if (!found) throw new Error(`"${basename(entry)}" no longer exists.`);

  const folder = resolveInWorkspace(root, targetDir);
  if (!(await stat(folder).catch(() => undefined))?.isDirectory()) {
    throw new Error('The destination folder no longer exists.');
  }
  if (found.isDirectory() && isSameOrInside(await realpath(entry), await realpath(folder))) {
    throw new Error(`A folder cannot be ${done} into itself.`);
  }
  return { entry, folder };
}

/** "app.ts", "app copy.ts", "app copy 2.ts" and so on: the first that is free. */
async function freeName(folder: string, entry: string): Promise<string> {
  const { base, name, ext } = parse(entry);
  if (!(await exists(join(folder, base)))) return base;
  const [stem, extension] = (await lstat(entry)).isDirectory() ? [base, ''] : [name, ext];
  for (let count = 1; ; count++) {
    const candidate = `${stem} copy${count === 1 ? '' : ` ${count}`}${extension}`;
    if (!(await exists(join(folder, candidate)))) return candidate;
  }
}

function relativePath(root: string, path: string): string {
  return relative(root, path).replaceAll(sep, '/');
}
