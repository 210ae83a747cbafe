import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

import {
  isAlwaysSkipped,
  isHiddenFolder,
  looksLikeToolFolder,
  mayBeSkipped,
} from '#shared/skipped-folders';

import { runGit } from '../git/run-git';

interface Place {
  /** Below the workspace, with "/" between its parts. */
  readonly path: string;
  /** The folder whose repository it belongs to, if there is one. */
  readonly repository: string;
}

/** Looking into more would take longer than a search itself. */
const MOST_FOLDERS = 10_000;

export interface ToolFolders {
  readonly paths: ReadonlySet<string>;
  /** False where a workspace has too many folders to look into all: of the others, names have to tell. */
  readonly isWhole: boolean;
}

/**
 * The folders of a workspace that tools fill although code has such names, too: those that git ignores,
 * and without a repository those that don't lie in "src". None lies below more than `deepest` levels.
 */
export async function toolFolders(root: string, deepest = Infinity): Promise<ToolFolders> {
  const found = new Set<string>();
  let room = MOST_FOLDERS;
  let isWhole = true;
  let open: Place[] = [{ path: '', repository: '' }];
  while (open.length > 0) {
    const doubtful: Place[] = [];
    while (open.length > 0) {
      const near = open.filter(({ path }) => levelOf(path) < deepest);
      const next = near.slice(0, room);
      room -= next.length;
      isWhole &&= next.length === near.length;
      const inner = (await Promise.all(next.map((place) => foldersIn(root, place)))).flat();
      doubtful.push(...inner.filter(({ path }) => mayBeSkipped(path)));
      open = inner.filter(({ path }) => !mayBeSkipped(path));
    }
    for (const [repository, places] of Map.groupBy(doubtful, (place) => place.repository)) {
      const paths = places.map(({ path }) => path);
      const tools = await toolFoldersAmong(join(root, repository), repository, paths);
      for (const path of tools) found.add(path);
      open.push(...places.filter(({ path }) => !tools.has(path)));
    }
  }
  return { paths: found, isWhole };
}

const levelOf = (path: string): number => (path ? path.split('/').length : 0);

async function foldersIn(root: string, { path, repository }: Place): Promise<Place[]> {
  const entries = await readdir(join(root, path), { withFileTypes: true }).catch(() => []);
  const own = entries.some(({ name }) => name === '.git') ? path : repository;
  return entries
    .filter((entry) => entry.isDirectory() && !isHiddenFolder(entry.name))
    .map(({ name }) => ({ path: path ? `${path}/${name}` : name, repository: own }))
    .filter((inner) => !isAlwaysSkipped(inner.path));
}

/**
 * Which of these folders tools fill. All of them lie in `folder`, whose place in the workspace their
 * paths begin with, and belong to its repository.
 */
export async function toolFoldersAmong(
  folder: string,
  place: string,
  paths: readonly string[],
): Promise<ReadonlySet<string>> {
  if (paths.length === 0) return new Set();
  const start = place ? place.length + 1 : 0;
  const names = new Map(paths.map((path) => [path.slice(start), path]));
  const ignored = await runGit(folder, ['check-ignore', '-z', '--stdin'], {
    // The workspace may be a folder of a larger repository.
    env: { GIT_CEILING_DIRECTORIES: '' },
    input: [...names.keys()].join('\0'),
  }).catch((error: unknown) => (Object(Object(error).cause).code === 1 ? '' : undefined));
  if (ignored === undefined) return new Set(paths.filter(looksLikeToolFolder));
  return new Set(ignored.split('\0').flatMap((name) => names.get(name) ?? []));
}
