/*
 * Runs git for the panels of a task, in the folder that a task id and a repository path name. Most
 * methods pass their work to `attempt`, which opens the repository and turns an error into an
 * answer with its message. What differs is how it is opened: for reading, for one plain command,
 * or with an author for work that may commit. Methods that would disturb an open merge or rebase
 * refuse before they touch anything, while staging and committing stay possible, as they are the
 * way out of it.
 */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';

import type { SimpleGit } from 'simple-git';

import {
  asOperand,
  commitStaged,
  currentBranch,
  headCommit,
  holdsRepository,
  openRepository,
  succeeds,
} from '#node/git/repository';
import { readRepository } from '#node/git/read-repository';
import { messageOf } from '#shared/errors';
import type { GitBranches, GitHistory, GitOutcome, GitStatus } from '#shared/records/git';

import { resolveInWorkspace } from '../../security/path-guard';
import { refuseMissingFolder } from '../files/missing-folder';
import { initRepository, standInAuthor } from './commits';
import { COMMITTED, compareFile, STAGED } from './compare-file';
import { HISTORY, readHistory, readStatus, STATUS } from './git-output';
import { fetchRemote, pullBranch, pullFrom, pushBranch, syncBranch } from './remotes';
import { listRepositories, repositoryFolder } from './repository';
import {
  continueRebase,
  findUnderWay,
  refuseConflictMarks,
  refuseWhileUnderWay,
} from './under-way';

/** Paths are names, never patterns. */
const LITERAL = '--literal-pathspecs';

/**
 * Git in the repositories of a task's workspace. What git refuses is told in the answer; only a path
 * that leads out of the workspace fails the call. `repoPath` names the repository's folder.
 */
export const gitService = {
  listRepositories,

  async gitStatus(taskId: string, repoPath?: string): Promise<GitStatus> {
    const {
      success,
      files = [],
      underWay,
    } = await look(taskId, repoPath, async (git) => ({
      files: readStatus(await git.raw(...STATUS)),
      underWay: await findUnderWay(git),
    }));
    // A file can be in both lists. `MM` is staged and changed again since; `M ` is only staged, `
    // M` and `??` are only changes. A conflict such as `UU` is left out of the staged ones,
    // although its first code is not blank.
    return {
      hasGit: success,
      changes: files.filter((file) => file.workingDirCode !== ' '),
      staged: files.filter(
        (file) => !' ?'.includes(file.indexCode) && file.status !== 'conflicted',
      ),
      ...(underWay && { underWay }),
    };
  },

  async gitInit(taskId: string, repoPath?: string): Promise<GitOutcome> {
    // This comes before `mkdir`, which with `recursive` makes missing parent folders too.
    await refuseMissingFolder(taskId);
    await mkdir(repositoryFolder(taskId, repoPath), { recursive: true });
    return attempt(taskId, repoPath, initRepository);
  },

  // The dashes end the options, so that a file called `-f` can be staged.
  gitStage: (taskId: string, path: string, repoPath?: string) =>
    run(taskId, repoPath, LITERAL, 'add', '--', path),
  gitUnstage: (taskId: string, path: string, repoPath?: string) =>
    attempt(taskId, repoPath, async (git) => {
      // Resetting a conflicted file would replace its sides in the index with HEAD's version, and
      // git would no longer know of the conflict.
      await refuseWhileUnderWay(git);
      await git.raw(LITERAL, 'reset', '--', path);
    }),
  gitStageAll: (taskId: string, repoPath?: string) => run(taskId, repoPath, 'add', '.'),
  gitUnstageAll: (taskId: string, repoPath?: string) =>
    attempt(taskId, repoPath, async (git) => {
      // A reset without paths makes git forget the merge, and the next commit would lose its
      // second parent.
      await refuseWhileUnderWay(git);
      await git.raw('reset');
    }),

  /** Finishes a merge too, and goes on with a rebase. Both have a message of their own. */
  gitCommit: (taskId: string, message: string, repoPath?: string) =>
    attempt(taskId, repoPath, async (git, folder) => {
      // Once a file is staged, git takes its conflict as solved, even with the marks still in it.
      await refuseConflictMarks(git);
      const underWay = await findUnderWay(git);
      if (underWay === 'rebase') {
        await continueRebase(git, folder, message);
      } else if (underWay && !message) {
        // Git has prepared a message for the merge. Without an editor it would keep the comment
        // lines in there, so `strip` removes them.
        await git.raw('commit', '--no-edit', '--cleanup=strip');
      } else {
        // This also finishes a merge for which the user wrote a message.
        await commitStaged(git, message);
      }
      return { commit: await headCommit(git) };
    }),
  gitAmend: (taskId: string, message: string, repoPath?: string) =>
    attempt(taskId, repoPath, async (git) => {
      // In the middle of a rebase, HEAD is not the commit that the user means to amend.
      await refuseWhileUnderWay(git);
      await refuseConflictMarks(git);
      await commitStaged(git, message, '--amend');
    }),

  async gitDiff(taskId: string, path: string, repoPath?: string, sinceCommit = false) {
    const folder = repositoryFolder(taskId, repoPath);
    // Nothing here goes through `attempt`, so a path that leads out and a file too large to
    // compare both reject the call.
    const file = resolveInWorkspace(folder, path);
    return compareFile(await readRepository(folder), path, file, sinceCommit ? COMMITTED : STAGED);
  },

  /** Brings a file back to what is staged of it. One that git does not know is deleted. */
  gitDiscard: (taskId: string, path: string, repoPath?: string) =>
    attempt(taskId, repoPath, async (git, folder) => {
      // The status decides which command fits, since `checkout` cannot restore a file that the
      // index does not have.
      const files = readStatus(await git.raw(LITERAL, ...STATUS, '--', path));
      if (files.find((file) => file.path === path)?.status !== 'untracked') {
        // This takes the file from the index, so what is staged stays staged.
        await git.raw(LITERAL, 'checkout', '--', path);
        return;
      }
      await git.raw(LITERAL, 'clean', '-f', '--', path);
      // `clean` can succeed and still leave something, such as a folder with a repository of its
      // own. Without this look, that would count as discarded.
      if (existsSync(join(folder, path))) throw new Error(`Git does not delete ${path}.`);
    }),

  gitPull: (taskId: string, repoPath?: string) =>
    attempt(taskId, repoPath, (_git, folder) => pullBranch(folder)),
  gitPush: (taskId: string, repoPath?: string) =>
    attempt(taskId, repoPath, (_git, folder) => pushBranch(folder)),
  gitSync: (taskId: string, repoPath?: string) =>
    attempt(taskId, repoPath, (_git, folder) => syncBranch(folder)),
  gitFetch: (taskId: string, repoPath?: string) =>
    attempt(taskId, repoPath, (_git, folder) => fetchRemote(folder)),

  /** Pulls a remote repository into a folder, which may hold files already. */
  gitClone: (taskId: string, repoUrl: string, repoPath?: string) =>
    attempt(taskId, repoPath, async (git, folder) => {
      // If the address is refused, this throws before `init` and leaves no empty repository
      // behind.
      const address = asOperand(repoUrl);
      if (!holdsRepository(folder)) await git.raw('init');
      await pullFrom(git, folder, address);
    }),

  gitMerge: (taskId: string, branch: string, repoPath?: string) =>
    attempt(taskId, repoPath, async (git) => {
      // A conflict makes this fail and leaves the merge open. The user then solves it, stages the
      // files and calls `gitCommit`.
      await git.raw('merge', asOperand(branch));
    }),
  gitStash: (taskId: string, repoPath?: string) =>
    attempt(taskId, repoPath, async (git) => {
      await refuseWhileUnderWay(git);
      // New files are put away too; by default, git would leave them in the folder.
      await git.raw('stash', 'push', '--include-untracked');
    }),
  gitStashPop: (taskId: string, repoPath?: string) => run(taskId, repoPath, 'stash', 'pop'),

  async gitHistory(taskId: string, limit = 20, skip = 0, repoPath?: string): Promise<GitHistory> {
    const most = Math.max(0, Math.trunc(limit));
    // One commit more than asked for tells whether others follow. With a limit of 20, 21 are
    // requested; if 21 arrive, 20 are returned and `hasMore` is true.
    const range = [`--max-count=${most + 1}`, `--skip=${Math.max(0, Math.trunc(skip))}`];
    // A repository without commits makes `git log` fail, which gives an empty history here.
    const { commits = [] } = await look(taskId, repoPath, async (git) => ({
      commits: readHistory(await git.raw('log', ...HISTORY, ...range)),
    }));
    return { commits: commits.slice(0, most), hasMore: commits.length > most };
  },

  async gitBranches(taskId: string, repoPath?: string): Promise<GitBranches> {
    const none = { current: '', branches: [], hasOrigin: false };
    // A missing repository is an ordinary state and gives no error, unlike a failure further down.
    if (!holdsRepository(repositoryFolder(taskId, repoPath))) return none;
    const {
      success: _,
      error,
      ...found
    } = await look(taskId, repoPath, async (git) => {
      // Two leading parts are cut off, so `refs/heads/side` becomes `side`, and a slash within a
      // branch name stays.
      const names = await git.raw('for-each-ref', '--format=%(refname:lstrip=2)', 'refs/heads');
      return {
        current: await currentBranch(git),
        branches: names.split('\n').filter(Boolean),
        hasOrigin: await succeeds(git.raw('remote', 'get-url', 'origin')),
      };
    });
    // Later parts win: what was found replaces the empty defaults, which remain when reading
    // fails.
    return { ...none, ...found, ...(error && { error }) };
  },

  gitCheckoutBranch: (taskId: string, branch: string, repoPath?: string) =>
    attempt(taskId, repoPath, async (git) => {
      await refuseWhileUnderWay(git);
      // The dashes say that it is no file.
      await git.raw('checkout', asOperand(branch), '--');
    }),
  gitCreateBranch: (taskId: string, branch: string, checkout: boolean, repoPath?: string) =>
    attempt(taskId, repoPath, async (git) => {
      // Making a branch without switching to it leaves HEAD and the files alone, so it may happen
      // during a merge.
      if (checkout) await refuseWhileUnderWay(git);
      await git.raw(...(checkout ? ['checkout', '-b'] : ['branch']), asOperand(branch));
    }),
};

/** What only reads runs nothing that the repository names. */
const look = <Answer extends object>(
  taskId: string,
  repoPath: string | undefined,
  work: (git: SimpleGit) => Promise<Answer>,
) => attempt(taskId, repoPath, work, readRepository);

/**
 * The fields of the answer are optional to callers, because a failure carries only its message.
 */
function attempt<Answer extends object>(
  taskId: string,
  repoPath: string | undefined,
  work: (git: SimpleGit, folder: string) => Promise<Answer | void>,
  open?: (folder: string) => SimpleGit | Promise<SimpleGit>,
): Promise<GitOutcome & Partial<Answer>>;
async function attempt(
  taskId: string,
  repoPath: string | undefined,
  work: (git: SimpleGit, folder: string) => Promise<object | void>,
  open: (folder: string) => SimpleGit | Promise<SimpleGit> = openToChange,
): Promise<GitOutcome> {
  // This stands outside the `try` on purpose: a path that leads out of the workspace rejects the
  // call instead of becoming an answer.
  const folder = repositoryFolder(taskId, repoPath);
  try {
    // Opening and working are both awaited inside the `try`, so that their rejections are caught.
    // Work that returns nothing adds nothing to the answer.
    return { success: true, ...(await work(await open(folder), folder)) };
  } catch (error) {
    return { success: false, error: messageOf(error) };
  }
}

/** Merging, pulling and committing all need somebody who signs. */
const openToChange = async (folder: string): Promise<SimpleGit> =>
  openRepository(folder, undefined, { settings: await standInAuthor(folder) });

/** One command that commits nothing. */
const run = (taskId: string, repoPath: string | undefined, ...command: string[]) =>
  attempt(taskId, repoPath, async (git) => void (await git.raw(...command)), openRepository);
