/*
 * Pulls from a remote into the workflow's repository and records what changed. The step's inputs
 * choose remote, branch and rebase or merge; the commit noted before the pull is then compared
 * with HEAD, and the counts and file names go into the bag's results for later steps.
 */
import { diffStatistics, EMPTY_TREE } from '#node/git/diff-statistics';
import { asOperand, currentBranch, headCommit, isShallow } from '#node/git/repository';
import type { StepHandler } from '#shared/workflow/step-context';

import { reachKnownRemote } from '../../../workspaces/git/kept-login';
import { stepResultKey } from '../support/result-keys';
import { failIfCancelled } from '../support/run-turn';
import { StepInputs } from '../support/step-inputs';
import {
  applyGitAuthor,
  isSetTo,
  requireWorkflowRepoDir,
  resolveGitCredentials,
  workflowGit,
} from './workflow-git';

/** Brings the latest commits of a remote into the branch that is checked out. */
export const handler: StepHandler = {
  type: 'GIT_PULL',
  async execute(step, context) {
    const { bag, log, signal } = context;
    const inputs = new StepInputs(step.inputs, context);
    const folder = requireWorkflowRepoDir(context, 'Git pull');
    const git = workflowGit(folder, context);
    await applyGitAuthor(git, inputs);
    const remote = asOperand(inputs.text('remote') || 'origin');
    const current = await currentBranch(git);
    // The step's own branch wins, then the one checked out, then `defaultBranch`. If all are
    // empty, `pull` gets no branch argument and git's own configuration decides.
    const branch = asOperand(inputs.text('branch') || current || inputs.text('defaultBranch'));
    const rebases = isSetTo(step, 'rebase', 'true');
    failIfCancelled(context);

    log.info(
      `Pulling ${remote}/${branch || '(current branch)'}${rebases ? ' with rebase' : ''}...`,
    );
    // Has to be read before the pull moves HEAD. If there is no commit to read, the diff starts
    // from the empty tree and counts every file as new.
    const before = await headCommit(git).catch(() => EMPTY_TREE);
    const call = { folder, signal, credentials: resolveGitCredentials(inputs) };
    await reachKnownRemote(remote, call, async (there) => {
      if (branch !== current && (await isShallow(there))) {
        // Where two branches met lies further back than such a clone knows.
        await there.raw('fetch', '--unshallow', '--progress', remote);
      }
      // One of the flags is always passed, so that a `pull.rebase` setting of the user cannot
      // change the outcome.
      const how = rebases ? '--rebase' : '--no-rebase';
      await there.raw('pull', how, '--progress', remote, ...(branch ? [branch] : []));
    });

    const { files, insertions, deletions } = await diffStatistics(git, before, 'HEAD');
    bag.results[stepResultKey(step, 'gitPull')] = {
      remote,
      branch: branch || null,
      changes: files.length,
      insertions,
      deletions,
      files: files.map(({ file }) => file),
    };
    log.info(`Git pull complete: ${files.length} file(s) changed.`);
  },
};
