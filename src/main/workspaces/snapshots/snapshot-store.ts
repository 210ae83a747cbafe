import { hash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';

import type { SimpleGit } from 'simple-git';

import { holdsRepository, openRepository } from '#node/git/repository';
import { runGit } from '#node/git/run-git';
import { AGENT_AUTHOR } from '#shared/workflow/agent-author';

import { canonicalPathKey, getAppPaths } from '../../core/paths';

const UNUSED_MS = 60 * 24 * 60 * 60 * 1000;
const MOST_KEPT = 50;

const REFS = 'refs/orvane/snapshots';
const refOf = (id: string): string => `${REFS}/${id}`;

/** Files are kept byte for byte, whatever a repository says about line ends and filters. */
const ATTRIBUTES = '* -text -eol -filter -ident -working-tree-encoding\n';

/**
 * Git's view of one folder for snapshots, apart from that of the user: an index, settings and
 * attributes of its own. What it keeps lies in the folder's repository, under a private name; a
 * folder without one has it in the data folder.
 */
export interface SnapshotStore {
  readonly folder: string;
  readonly hasRepository: boolean;
  /** A folder for what is needed in between. */
  readonly scratch: string;
  /** Runs git with the index and the settings of the snapshots. */
  git(
    args: readonly string[],
    input?: string,
    env?: Readonly<Record<string, string>>,
  ): Promise<string>;
  /** For what needs the bytes of a file. */
  open(): SimpleGit;
  find(id: string): Promise<string | undefined>;
  keep(id: string, commit: string): Promise<void>;
}

export async function openStore(folder: string): Promise<SnapshotStore> {
  const all = join(getAppPaths().data, 'snapshots');
  const own = join(all, hash('sha256', canonicalPathKey(folder)).slice(0, 24));
  const hasRepository = holdsRepository(folder);
  const repository = hasRepository ? await lookAt(folder) : undefined;
  if (!existsSync(join(own, 'HEAD'))) {
    await mkdir(own, { recursive: true, mode: 0o700 });
    const format = `--object-format=${repository?.format ?? 'sha1'}`;
    await runGit(own, ['init', '--quiet', '--bare', '--template=', format, '.']);
    void removeUnused(all).catch(() => {});
  }
  await mkdir(join(own, 'info'), { recursive: true });
  await writeFile(join(own, 'info/attributes'), ATTRIBUTES);
  // Only one program works here, one step at a time: a lock is what a crash has left.
  await rm(join(own, 'index.lock'), { force: true });
  const now = new Date();
  await utimes(own, now, now);

  const env = {
    GIT_DIR: own,
    GIT_WORK_TREE: folder,
    GIT_INDEX_FILE: join(own, 'index'),
    ...(repository && {
      GIT_OBJECT_DIRECTORY: repository.objects,
      GIT_ALTERNATE_OBJECT_DIRECTORIES: join(own, 'objects'),
    }),
    GIT_AUTHOR_NAME: AGENT_AUTHOR.name,
    GIT_AUTHOR_EMAIL: AGENT_AUTHOR.email,
    GIT_COMMITTER_NAME: AGENT_AUTHOR.name,
    GIT_COMMITTER_EMAIL: AGENT_AUTHOR.email,
  };
  const git: SnapshotStore['git'] = (args, input, more) =>
    runGit(folder, args, { input, env: { ...env, ...more } });
  /** Names that keep what they name from being cleared away. */
  const names = (args: readonly string[], input?: string) =>
    repository ? runGit(folder, args, { input }) : git(args, input);
  const commitOf = (run: typeof names, id: string) =>
    run(['rev-parse', '--verify', '--quiet', refOf(id)]).then(
      (commit) => commit.trim(),
      () => undefined,
    );
  return {
    folder,
    hasRepository,
    scratch: all,
    git,
    open: () => openRepository(folder, undefined, { env }),
    // The folder may have become a repository since.
    find: async (id) => (await commitOf(names, id)) ?? (await commitOf(git, id)),
    async keep(id, commit) {
      await names(['update-ref', refOf(id), commit]);
      const kept = await names([
        'for-each-ref',
        '--sort=-creatordate',
        '--format=%(refname)',
        REFS,
      ]);
      // By its date, the new one may be the oldest: clocks are set back.
      const others = kept.split('\n').filter((ref) => ref && ref !== refOf(id));
      const old = others.slice(MOST_KEPT - 1);
      const deletions = old.map((ref) => `delete ${ref}\n`).join('');
      if (deletions) await names(['update-ref', '--stdin'], deletions);
    },
  };
}

async function lookAt(folder: string): Promise<{ objects: string; format: string }> {
  const told = await runGit(folder, ['rev-parse', '--show-object-format', '--git-path', 'objects']);
  const [format = 'sha1', objects = ''] = told.split('\n');
  return { format, objects: resolve(folder, objects) };
}

async function removeUnused(all: string): Promise<void> {
  for (const name of await readdir(all)) {
    const folder = join(all, name);
    const { mtimeMs } = await stat(folder);
    if (Date.now() - mtimeMs > UNUSED_MS) await rm(folder, { recursive: true, force: true });
  }
}
