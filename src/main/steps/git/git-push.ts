/*
 * Stages, commits and pushes what a run changed, and reports the files. Before staging, it works
 * out which commits the remote still lacks and refuses files with conflict markers. Staging takes
 * either the listed paths or everything except new files that look like secrets. It then commits
 * if something is staged, and pushes if there is a new commit or an older one waiting. A run with
 * neither publishes a skipped result and never reaches the remote.
 */
import type { SimpleGit } from 'simple-git';

import { pathTest } from '#shared/agent/path-patterns';
import { DEFAULT_PROTECTED_PATHS } from '#shared/agent/policy';
import { counted } from '#shared/text/counted';

import {
  asOperand,
  commitStaged,
  currentBranch,
  headCommit,
  openRepository,
  succeeds,
} from '#node/git/repository';

import { stepResultKey } from '../../step-kit/result-keys';
import { failIfCancelled, tellLeftOut } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { ownCommits } from '../../webhook/deliveries/own-commits';
import { reachKnownRemote } from '../../workspaces/git/kept-login';
import {
  isSetTo,
  openWorkflowRepository,
  pathInRepository,
  WORKFLOW_GIT_TIMEOUT_MS,
} from './workflow-git';

/**
 * Commits the changes of the run's repository and pushes them, with whatever earlier commits the
 * remote lacks: those of an attempt whose push failed, for one.
 */
export const handler: StepHandler = {
  type: 'GIT_PUSH',
  async execute(step, context) {
    const { bag, log, signal, task } = context;
    const { inputs, folder, git, remote, call } = openWorkflowRepository(
      step,
      context,
      'Git push',
      WORKFLOW_GIT_TIMEOUT_MS,
    );
    const sourceBranch = (await currentBranch(git)) || inputs.text('defaultBranch');
    const branch = asOperand(inputs.textOr('branch', 'Branch', sourceBranch));
    if (!branch) {
      throw new Error(
        "Git push could not resolve a branch. Configure this step's branch or default branch.",
      );
    }
    const key = stepResultKey(step, 'gitPush');

    // Asked before the commit below, which would itself count as one that the remote lacks. The
    // conflict check also has to come before any staging, since adding a file takes it off git's
    // list of conflicts.
    const waiting = await waitingFiles(git, remote);
    await failOnConflictMarkers(git);
    if (isSetTo(step, 'stageAll', 'false')) {
      const paths = inputs.list('paths').map((path) => pathInRepository(folder, path));
      if (paths.length === 0) {
        throw new Error('Git push requires at least one path when "Stage all changes" is false.');
      }
      log.info(`Staging ${paths.length} configured path(s)...`);
      await stagePaths(git, paths, waiting !== undefined);
    } else {
      log.info('Staging all repository changes, including new and deleted files...');
      const secret = await newProtectedFiles(git);
      // With "literal", a name that contains * or [ stands for that one file only. The exclusions
      // are taken from the "." that is passed with them.
      const but = secret.map((path) => `:(exclude,literal)${path}`);
      // Here, patterns are meant.
      const selective = openRepository(folder, WORKFLOW_GIT_TIMEOUT_MS, { signal });
      await selective.raw('add', '--all', ...(but.length > 0 ? ['--', '.', ...but] : []));
      if (secret.length > 0) {
        const names = `${counted(secret.length, 'new file')}: ${secret.slice(0, 10).join(', ')}`;
        tellLeftOut(
          context,
          `Not committed, because such files hold keys and passwords: ${names}. Commit what belongs to the project yourself.`,
        );
      }
    }
    const staged = await stagedFiles(git);
    // Files staged now are reported ahead of waiting ones, though the push carries both. An empty
    // waiting list still counts as something to push: a merge commit lists no names here, yet the
    // remote lacks it.
    const files = staged.length > 0 ? staged : waiting;
    if (!files) {
      const reason = 'No changes to commit';
      bag.results[key] = { pushed: false, skipped: true, reason, remote, branch, files: [] };
      log.info('Git push skipped: no changes to commit.');
      return;
    }
    // After a refused push nothing may be left to stage. The commit of the earlier attempt is then
    // pushed as it is, with no second one on top.
    if (staged.length > 0) {
      const message = inputs.text('commitMessage') || `chore: apply Orvane task ${task.id}`;
      log.info(`Committing ${staged.length} file(s) before push...`);
      await commitStaged(git, message);
    }
    const commit = await headCommit(git);
    log.info(`Pushing commit ${commit} to ${remote}/${branch}...`);
    failIfCancelled(context);
    // Noted before the push, because the server may report the commit before the push command
    // returns.
    ownCommits.remember(task.workflowId, commit);
    // The full name on the right lets HEAD go to a branch other than the one checked out, and
    // creates it when the remote has none. Nothing is forced, so a remote that has moved on
    // refuses it.
    await reachKnownRemote(remote, { ...call, pushes: true }, (there) =>
      there.raw('push', '--progress', remote, `HEAD:refs/heads/${branch}`),
    );
    // A clone of one branch does not note by itself what it pushed to another.
    await succeeds(git.raw('update-ref', `refs/remotes/${remote}/${branch}`, commit));

    bag.results[key] = {
      pushed: true,
      skipped: false,
      remote,
      branch,
      sourceBranch: sourceBranch || null,
      commit,
      files,
    };
    log.info(`Git push complete: ${files.length} file(s) pushed to ${remote}/${branch}.`);
  },
  // The default message is also written out in execute. Change both together, or the summary shows
  // a message that isn't used.
  summary: (settings) => ({
    remote: settings.shown('remote', 'origin'),
    branch: settings.shown('branch', 'current/default'),
    commitMessage: settings.shown(
      'commitMessage',
      `chore: apply Orvane task ${settings.context.task.id}`,
    ),
  }),
};

/** The files of commits that no branch of the remote holds. Undefined when it holds them all. */
async function waitingFiles(git: SimpleGit, remote: string): Promise<string[] | undefined> {
  // In a repository without commits, HEAD names nothing and the commands below would fail.
  const hasCommits = await succeeds(git.raw('rev-parse', '--verify', '--quiet', 'HEAD'));
  if (!hasCommits) return undefined;
  const known = `refs/remotes/${remote}/`;
  // One remote branch that contains HEAD is enough, since it then holds all earlier commits too.
  const holding = await git.raw('for-each-ref', '--count=1', '--contains=HEAD', known);
  if (holding.trim()) return undefined;
  const range = ['HEAD', '--not', `--glob=${known}`];
  const names = await git.raw('log', '--format=', '--name-only', '-z', ...range);
  // Two waiting commits may touch the same file, which is to be named once.
  return [...new Set(names.split('\0').filter(Boolean))];
}

/** Examples of settings are made to be shared. */
const IS_EXAMPLE = /\.(?:example|sample|template|dist)$/i;

/** Files under protected paths that the repository doesn't follow, and that nobody told it to ignore. */
async function newProtectedFiles(git: SimpleGit): Promise<string[]> {
  // With -z, git gives names as they are, where it would otherwise put one like "ä/server.key" in
  // quotes with escapes. Tracked files are not among the others, so changes to them are still
  // committed.
  const output = await git.raw('ls-files', '--others', '--exclude-standard', '-z');
  const isProtected = pathTest(DEFAULT_PROTECTED_PATHS);
  return output.split('\0').filter((path) => isProtected(path) && !IS_EXAMPLE.test(path));
}

/** Stages the paths. One that an earlier attempt committed as deleted is unknown by now. */
async function stagePaths(
  git: SimpleGit,
  paths: readonly string[],
  hasWaiting: boolean,
): Promise<void> {
  // git add fails on a path that it doesn't know. That failure is wanted for a mistyped path, but
  // not when a waiting commit may already hold the deletion, so the add is skipped only if commits
  // wait and the status shows nothing for the paths.
  const { files } = await git.status(['--', ...paths]);
  if (files.length > 0 || !hasWaiting) await git.raw('add', '--', ...paths);
}

/** Whoever stages a file in conflict says that it is solved. */
async function failOnConflictMarkers(git: SimpleGit): Promise<void> {
  const { conflicted } = await git.status();
  if (conflicted.length === 0) return;
  // The check may end with an error when it finds something, so a rejection is turned into text
  // and searched like normal output. Other findings, such as trailing spaces, don't stop the push.
  // A conflicted file without markers counts as solved and can be staged.
  const faults = await git.raw('diff', '--check', 'HEAD', '--', ...conflicted).catch(String);
  if (!faults.includes('leftover conflict marker')) return;
  throw new Error(
    `Git push found conflicts that nobody has solved yet, in ${conflicted.join(', ')}.`,
  );
}

/**
 * The index column is a space for a change that isn't staged and "?" for an untracked file. Of
 * README.md with " " and ü.bin with "A", only ü.bin is kept.
 */
const stagedFiles = async (git: SimpleGit): Promise<string[]> =>
  (await git.status()).files.filter(({ index }) => !' ?'.includes(index)).map(({ path }) => path);
