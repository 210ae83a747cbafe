import { lstat } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';

import { holdsRepository } from '#node/git/repository';
import { runGit } from '#node/git/run-git';
import { isProtectedPath } from '#shared/agent/path-patterns';
import { IGNORED_FOLDERS } from '#shared/skipped-folders';

import { repositoriesIn } from '../git/repository';
import type { SnapshotStore } from './snapshot-store';

export interface Contents {
  /** What a snapshot keeps, below the folder. */
  readonly files: ReadonlySet<string>;
  /** Repositories inside the folder, which have snapshots of their own. */
  readonly repositories: readonly string[];
}

const ALL = ['ls-files', '-z', '-t', '--stage', '--cached', '--others', '--exclude-standard'];
const SUBMODULE = '160000';
/** Names no file, so that everything counts as new to git. */
const noIndex = ({ scratch }: SnapshotStore) => ({ GIT_INDEX_FILE: join(scratch, 'none') });

/**
 * What lies in a folder and is worth a snapshot: whatever its repository follows, and everything
 * else that is neither ignored there nor protected by the policy.
 */
export async function listContents(
  store: SnapshotStore,
  isProtected: (path: string) => boolean,
): Promise<Contents> {
  const { folder } = store;
  const output = await list(store, store.hasRepository ? {} : noIndex(store));
  const files = new Set<string>();
  // Some are ignored by the repository around them.
  const repositories = new Set(await repositoriesIn(folder));
  const isReached = reachableIn(folder);
  for (const entry of output.split('\0')) {
    const [, tag, mode, path = ''] = /^(\S) (?:(\d+) \w+ \d\t)?(.*)$/s.exec(entry) ?? [];
    if (!path) continue;
    if (mode === SUBMODULE || path.endsWith('/')) {
      const inner = path.replace(/\/$/, '');
      if (holdsRepository(join(folder, inner))) repositories.add(inner);
    } else if ((tag !== '?' || !isProtected(path)) && (await isReached(path))) {
      files.add(path);
    }
  }
  return { files, repositories: [...repositories] };
}

/** The files that no rule of the repository ignores, whether or not it follows them by now. */
export async function listUnignored(store: SnapshotStore): Promise<ReadonlySet<string>> {
  const output = await list(store, noIndex(store));
  return new Set(output.split('\0').map((entry) => entry.slice(2)));
}

const list = ({ folder, hasRepository, git }: SnapshotStore, env: Record<string, string>) =>
  hasRepository
    ? runGit(folder, ALL, { env })
    : git([...ALL, ...IGNORED_FOLDERS.map((rule) => `--exclude=${rule}`)], '', env);

/** Tests whether the folders above a path are folders, and no links to others. */
export function reachableIn(root: string): (path: string) => Promise<boolean> {
  const known = new Map<string, Promise<boolean>>([['.', Promise.resolve(true)]]);
  const isFolder = (folder: string): Promise<boolean> => {
    let answer = known.get(folder);
    if (!answer) {
      answer = isFolder(dirname(folder)).then(
        async (isIn) =>
          isIn &&
          ((await lstat(join(root, folder)).catch(() => undefined))?.isDirectory() ?? false),
      );
      known.set(folder, answer);
    }
    return answer;
  };
  return (path) => isFolder(dirname(path));
}

/** Patterns name files as the workspace sees them, and as a repository inside it does. */
export function protectionIn(workspace: string, folder: string, patterns: readonly string[]) {
  const place = relative(workspace, folder).replaceAll(sep, '/');
  return (path: string): boolean =>
    isProtectedPath(path, patterns) ||
    (place !== '' && isProtectedPath(`${place}/${path}`, patterns));
}
