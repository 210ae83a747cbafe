import { existsSync } from 'node:fs';
import { join } from 'node:path';

import type { SimpleGit } from 'simple-git';

import { openRepository, succeeds } from '#node/git/repository';
import type { GitUnderWay } from '#shared/records/git';

import { standInAuthor } from './commits';
import { readStatus, STATUS } from './git-output';

/** What git has begun and waits for the user to finish. */
export async function findUnderWay(git: SimpleGit): Promise<GitUnderWay | undefined> {
  const folder = (await git.raw('rev-parse', '--absolute-git-dir')).trim();
  const has = (name: string) => existsSync(join(folder, name));
  if (has('rebase-merge') || has('rebase-apply/rebasing')) return 'rebase';
  return has('MERGE_HEAD') ? 'merge' : undefined;
}

/** For what would end a merge or a rebase in passing, and lose what was solved. */
export async function refuseWhileUnderWay(git: SimpleGit): Promise<void> {
  const underWay = await findUnderWay(git);
  if (!underWay) return;
  throw new Error(
    `A ${underWay} is under way. Commit to finish it, or give it up with "git ${underWay} --abort" in the terminal.`,
  );
}

/** Whoever stages a file says that its conflict is solved. Its marks say otherwise. */
export async function refuseConflictMarks(git: SimpleGit): Promise<void> {
  const files = readStatus(await git.raw(...STATUS));
  const open = files.filter(({ status }) => status === 'conflicted').map(({ path }) => path);
  if (open.length > 0) throw conflictIn(open, 'Solve it, then stage the file with "+".');
  const staged = new Set(
    files.filter(({ indexCode }) => !' ?'.includes(indexCode)).map(({ path }) => path),
  );
  const solved = (await git.raw('ls-files', '-z', '--full-name', '--resolve-undo'))
    .split('\0')
    .map((entry) => entry.slice(entry.indexOf('\t') + 1))
    .filter((path) => staged.has(path));
  if (solved.length === 0) return;
  const marks = ['--all-match', '-e', '^<<<<<<< ', '-e', '^>>>>>>> '];
  const marked = await git
    .raw('--literal-pathspecs', 'grep', '--cached', '-lz', ...marks, '--', ...new Set(solved))
    .catch(() => '');
  const paths = marked.split('\0').filter(Boolean);
  if (paths.length === 0) return;
  throw conflictIn(paths, 'Its marks are still there. Remove them, then stage the file again.');
}

const conflictIn = (paths: readonly string[], advice: string): Error =>
  new Error(`There is a conflict in ${paths.join(', ')}. ${advice}`);

/**
 * Goes on with a rebase. What is staged becomes the commit that it stopped at, with the message that
 * the user gave, or else its own. Where nothing is left of that commit, it is left out.
 */
export async function continueRebase(
  git: SimpleGit,
  folder: string,
  message: string,
): Promise<void> {
  const isEmpty = await succeeds(git.raw('diff', '--cached', '--quiet'));
  if (message && !isEmpty) await git.raw('commit', ...(await formerAuthor(git)), '-m', message);
  // An editor that leaves the message as it is.
  const unasked = openRepository(folder, undefined, {
    settings: await standInAuthor(folder),
    env: { GIT_EDITOR: ':' },
  });
  try {
    await unasked.raw('rebase', '--continue');
  } catch (error) {
    // The next commit can meet a conflict as well. The status shows it.
    const files = readStatus(await git.raw(...STATUS));
    if (!files.some(({ status }) => status === 'conflicted')) throw error;
  }
}

/** A commit keeps its author, whoever moves it. */
async function formerAuthor(git: SimpleGit): Promise<string[]> {
  const former = git.raw('log', '-1', '--format=%an <%ae>%n%aI', 'REBASE_HEAD').catch(() => '');
  const [author, date] = (await former).trim().split('\n');
  return author && date ? [`--author=${author}`, `--date=${date}`] : [];
}
