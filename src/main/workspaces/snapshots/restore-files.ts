/*
 * Brings a folder from the state of one snapshot to that of another. Git names the paths that
 * differ, and the wanted versions are written to a scratch folder first, so a failure up to there
 * leaves the user's files untouched. Then the changes are applied in three passes: ignore rules,
 * removals, and files that come back. A file that fails is noted with its reason and the rest go
 * on.
 */
import {
  chmod,
  lstat,
  mkdir,
  mkdtemp,
  readFile,
  readlink,
  rm,
  rmdir,
  symlink,
} from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import { messageOf } from '#shared/errors';

import { listUnignored, reachableIn } from './kept-files';
import type { SnapshotStore } from './snapshot-store';

interface Change {
  readonly path: string;
  /** It was made since, and goes again. */
  readonly isNew: boolean;
}

interface Outcome {
  readonly changed: readonly string[];
  /** Files that could not be changed, with the reason. */
  readonly left: readonly string[];
}

/**
 * Turns the files of a folder from one snapshot, which shows them as they are, into another. All
 * that is needed is laid out elsewhere before the first file changes.
 */
export async function restoreFiles(
  store: SnapshotStore,
  now: string,
  wanted: string,
  isProtected: (path: string) => boolean,
  isWanted: (path: string) => boolean,
): Promise<Outcome> {
  const changed: string[] = [];
  const left: string[] = [];
  const drafts = await mkdtemp(join(store.scratch, 'restore-'));
  // Works one change at a time, since changes may share folders that are made or removed on the
  // way.
  const apply = async (changes: readonly Change[]): Promise<void> => {
    for (const { path, isNew } of changes) {
      try {
        await (isNew ? remove(store.folder, path) : bringBack(store.folder, path, drafts));
        changed.push(path);
      } catch (error) {
        left.push(`${path}: ${messageOf(error)}`);
      }
    }
  };
  try {
    const changes = (await compare(store, now, wanted)).filter(({ path }) => isWanted(path));
    const back = changes.filter(({ isNew }) => !isNew);
    await layOut(store, wanted, back, drafts);
    // These tell what git ignores: what it ignored at that time was not made since.
    await apply(changes.filter(isRule));
    // Must be read after the rules are back. If the wanted .gitignore ignores dist/, then a new
    // dist/x.js is not in this list and stays.
    const files = await listUnignored(store);
    const isMade = ({ path, isNew }: Change) => isNew && files.has(path) && !isProtected(path);
    await apply(changes.filter((one) => isMade(one) && !isRule(one)));
    // Comes after the removals, which clear the place: a new file "a" has to go before "a/b" can
    // return, and a new "a/b" before the file "a" can.
    await apply(back.filter((one) => !isRule(one)));
  } finally {
    await rm(drafts, { recursive: true, force: true });
  }
  return { changed, left };
}

const isRule = ({ path }: Change): boolean => /(?:^|\/)\.gitignore$/.test(path);

async function compare({ git }: SnapshotStore, now: string, wanted: string): Promise<Change[]> {
  const output = await git(['diff-tree', '-r', '-z', '--name-status', '--no-renames', now, wanted]);
  // The loop and next() draw from one iterator, so each round takes a status and its path: "D",
  // "a.ts". The empty piece after the last zero byte has no path and is dropped. Without
  // --no-renames a rename would bring two paths and shift the pairs.
  const parts = output.split('\0').values();
  const changes: Change[] = [];
  for (const status of parts) {
    const path = parts.next().value;
    // D means that the path is in "now" but not in "wanted".
    if (path) changes.push({ path, isNew: status === 'D' });
  }
  return changes;
}

async function layOut(
  { git }: SnapshotStore,
  wanted: string,
  changes: readonly Change[],
  folder: string,
): Promise<void> {
  // An index of its own keeps the repository's index as it is. It lies beside the drafts folder,
  // not in it, and so is removed separately.
  const env = { GIT_INDEX_FILE: `${folder}.index` };
  try {
    await git(['read-tree', wanted], '', env);
    const paths = changes.map(({ path }) => `${path}\0`).join('');
    await git(['checkout-index', '-z', '--stdin', `--prefix=${folder}/`], paths, env);
  } finally {
    await rm(env.GIT_INDEX_FILE, { force: true });
  }
}

async function remove(root: string, path: string): Promise<void> {
  await assertReachable(root, path);
  await rm(join(root, path), { force: true });
  // rmdir refuses a folder that still holds something, which ends the climb. The root itself, ".",
  // is never tried.
  for (let folder = dirname(path); folder !== '.'; folder = dirname(folder)) {
    const isEmpty = await rmdir(join(root, folder)).then(
      () => true,
      () => false,
    );
    if (!isEmpty) return;
  }
}

async function bringBack(root: string, path: string, drafts: string): Promise<void> {
  const [draft, file] = [join(drafts, path), join(root, path)];
  // The folders must exist before the check, which also answers no for a missing one.
  await mkdir(dirname(file), { recursive: true });
  await assertReachable(root, path);
  const wanted = await lstat(draft);
  const current = await lstat(file).catch(() => undefined);
  // Writing would go through the link.
  if (wanted.isSymbolicLink() || current?.isSymbolicLink()) await rm(file, { force: true });
  if (wanted.isSymbolicLink()) return symlink(await readlink(draft), file);
  await replaceFile(file, await readFile(draft), { mode: wanted.mode });
  // Only the right to execute is aligned, judged by the owner's bit: 644 becomes 755 for a
  // program, and 755 becomes 644 for a plain file.
  const { mode } = await lstat(file);
  const runs = (wanted.mode & 0o100) !== 0;
  if (runs !== ((mode & 0o100) !== 0)) await chmod(file, runs ? mode | 0o111 : mode & ~0o111);
}

async function assertReachable(root: string, path: string): Promise<void> {
  // Asks afresh for each file, because reachableIn remembers its answers and earlier changes may
  // have altered the folders.
  if (await reachableIn(root)(path)) return;
  throw new Error('A link stands where its folder was.');
}
