import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { access, constants } from 'node:fs/promises';
import { join, relative, resolve, sep } from 'node:path';

import { runGit } from '#node/git/run-git';
import type { GitDiff } from '#shared/records/git';

import { canonicalPathKey } from '../../core/paths';
import { createTurns } from '../../core/turns';
import { compareFile } from '../git/compare-file';
import { listContents, protectionIn } from './kept-files';
import { restoreFiles } from './restore-files';
import { openStore, type SnapshotStore } from './snapshot-store';

export interface Snapshot {
  /** Names the snapshot in every repository of the workspace. */
  readonly id: string;
  /** What it keeps, below the workspace. */
  readonly files: ReadonlySet<string>;
}

export interface Restored {
  /** Of the files as they were before: the way back from this way back. */
  readonly before: string;
  /** When the snapshot was taken. */
  readonly takenAt: Date;
  /** Files that are as they were again, below the workspace. */
  readonly changed: readonly string[];
  /** What stayed, each with the reason. */
  readonly left: readonly string[];
}

/**
 * Keeps all files of a workspace as they are, also those of repositories inside it. It changes no
 * file, no branch and no index, and runs nothing that a repository names. What git ignores and new
 * files that the patterns protect stay out.
 */
export const takeSnapshot = (
  workspace: string,
  protectedPaths: readonly string[],
): Promise<Snapshot> => inTurn(workspace, () => take(workspace, protectedPaths));

/**
 * Brings back the files of a snapshot and removes what was made since, after a snapshot of what is
 * there now. Branches, commits and what is staged stay as they are.
 */
export const restoreSnapshot = (
  workspace: string,
  id: string,
  protectedPaths: readonly string[],
  /** The only file to bring back. */
  only?: string,
): Promise<Restored> =>
  inTurn(workspace, async () => {
    const wanted = /^[0-9a-f]{40,64}$/.test(id) ? await findAll(workspace, id) : [];
    if (wanted.length === 0) {
      throw new Error('This snapshot does not exist any more. No file was changed.');
    }
    const patterns = [...protectedPaths, ...wanted.flatMap((each) => each.patterns)];
    const before = await take(workspace, patterns, id);
    const changed: string[] = [];
    const left: string[] = [];
    for (const { store, commit } of wanted) {
      const now = await store.find(before.id);
      if (!now)
        throw new Error('The files as they are now could not be kept. No file was changed.');
      const isProtected = protectionIn(workspace, store.folder, patterns);
      const place = placeOf(workspace, store.folder);
      const isWanted = (path: string) => only === undefined || place + path === only;
      const result = await restoreFiles(store, now, commit, isProtected, isWanted);
      changed.push(...result.changed.map((path) => place + path));
      left.push(...result.left.map((path) => place + path));
    }
    const takenAt = wanted[0]?.takenAt ?? new Date();
    return { before: before.id, takenAt, changed, left };
  });

/** What has changed in a file since a snapshot. */
export async function compareWithSnapshot(
  workspace: string,
  id: string,
  path: string,
): Promise<GitDiff> {
  const parts = (await findAll(workspace, id)).map((part) => ({
    ...part,
    place: placeOf(workspace, part.store.folder),
  }));
  // The innermost repository has it.
  const part = parts
    .filter(({ place }) => path.startsWith(place))
    .toSorted((one, other) => other.place.length - one.place.length)[0];
  if (!part) throw new Error('This snapshot does not exist any more.');
  const inside = path.slice(part.place.length);
  return compareFile(part.store.open(), inside, join(workspace, path), [`${part.commit}:`]);
}

/** By how many commits what is checked out differs from what was when a snapshot was taken. */
export async function countCommitsSince(workspace: string, id: string): Promise<number> {
  const counts = (await findAll(workspace, id)).map(async ({ store, takenAt }) => {
    if (!store.hasRepository) return 0;
    const range = `HEAD@{${takenAt.toISOString()}}...HEAD`;
    return runGit(store.folder, ['rev-list', '--count', range]).then(Number, () => 0);
  });
  return (await Promise.all(counts)).reduce((sum, count) => sum + count, 0);
}

async function take(
  workspace: string,
  patterns: readonly string[],
  /** What this snapshot has goes into the new one too, whatever git ignores by now. */
  earlier?: string,
): Promise<Snapshot> {
  const files = new Set<string>();
  let id: string | undefined;
  for (const folders = [resolve(workspace)], seen = new Set(folders); folders.length > 0;) {
    const store = await openStore(folders.shift() ?? workspace);
    const { folder } = store;
    const contents = await listContents(store, protectionIn(workspace, folder, patterns));
    const names = new Set(contents.files);
    const known = earlier && (await store.find(earlier));
    for (const path of known ? await filesOf(store, known) : []) {
      if (existsSync(join(folder, path))) names.add(path);
    }
    const commit = await commitFiles(store, names, patterns);
    id ??= commit;
    await store.keep(id, commit);
    const place = placeOf(workspace, folder);
    for (const path of names) files.add(place + path);
    for (const inner of contents.repositories.map((path) => join(folder, path))) {
      if (!seen.has(inner)) folders.push(inner);
      seen.add(inner);
    }
  }
  return { id: id ?? '', files };
}

const placeOf = (workspace: string, folder: string): string => {
  const place = relative(workspace, folder).replaceAll(sep, '/');
  return place && `${place}/`;
};

const filesOf = async ({ git }: SnapshotStore, commit: string): Promise<string[]> =>
  (await git(['ls-tree', '-r', '-z', '--name-only', '--full-tree', commit]))
    .split('\0')
    .filter(Boolean);

/** Git compares with what the last snapshot saw, and reads only the files that are newer. */
async function commitFiles(
  store: SnapshotStore,
  names: ReadonlySet<string>,
  patterns: readonly string[],
): Promise<string> {
  const { git, folder } = store;
  const known = (await git(['ls-files', '-z'])).split('\0').filter(Boolean);
  const gone = known.filter((path) => !names.has(path));
  const update = (option: string, paths: readonly string[]) =>
    git(['update-index', option, '--add', '--replace', '-z', '--stdin'], toList(paths));
  if (gone.length > 0) await update('--force-remove', gone);
  await update('--remove', [...names]).catch(async (error: unknown) => {
    const readable = await keepReadable(folder, names);
    if (readable.length === names.size) throw error;
    await update('--remove', readable);
  });
  const tree = (await git(['write-tree'])).trim();
  const message = `Snapshot by Orvane ${randomUUID()}\n\n${JSON.stringify(patterns)}\n`;
  return (await git(['commit-tree', tree], message)).trim();
}

const toList = (paths: readonly string[]): string => paths.map((path) => `${path}\0`).join('');

async function keepReadable(folder: string, names: ReadonlySet<string>): Promise<string[]> {
  const readable: string[] = [];
  for (const path of names) {
    const isReadable = await access(join(folder, path), constants.R_OK).then(
      () => true,
      () => false,
    );
    if (isReadable) readable.push(path);
  }
  return readable;
}

interface Found {
  readonly store: SnapshotStore;
  readonly commit: string;
  readonly takenAt: Date;
  /** What was protected at that time, and so stayed out. */
  readonly patterns: readonly string[];
}

/** The parts of a snapshot: the workspace's own, and those of the repositories inside it. */
async function findAll(workspace: string, id: string): Promise<Found[]> {
  const found: Found[] = [];
  for (const folders = [resolve(workspace)], seen = new Set(folders); folders.length > 0;) {
    const store = await openStore(folders.shift() ?? workspace);
    const commit = await store.find(id);
    if (commit) {
      const text = await store.git(['log', '-1', '--format=%cI%n%b', commit]);
      const [takenAt = '', ...patterns] = text.split('\n');
      found.push({
        store,
        commit,
        takenAt: new Date(takenAt),
        patterns: readPatterns(patterns.join('\n')),
      });
    }
    const { repositories } = await listContents(store, () => false);
    for (const inner of repositories.map((path) => join(store.folder, path))) {
      if (!seen.has(inner)) folders.push(inner);
      seen.add(inner);
    }
  }
  return found;
}

function readPatterns(text: string): string[] {
  const patterns: unknown = JSON.parse(text);
  return Array.isArray(patterns) ? patterns.filter((each) => typeof each === 'string') : [];
}

const turns = createTurns();

/** Each workspace has one index for its snapshots. */
const inTurn = <Result>(workspace: string, work: () => Promise<Result>): Promise<Result> =>
  turns(canonicalPathKey(workspace), work);
