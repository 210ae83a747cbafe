/*
 * Pulls a remote branch into the checkout and publishes which files that changed. The commit from
 * before the pull is kept, and the statistics compare it with HEAD afterwards, so the order of
 * these steps matters. The network part runs inside reachKnownRemote, while the statistics need
 * only the local repository.
 */
import { diffStatistics, EMPTY_TREE } from '#node/git/diff-statistics';
import { asOperand, currentBranch, headCommit, isShallow } from '#node/git/repository';
import { messageOf, NonRetryableError } from '#shared/errors';

import { stepResultKey } from '../../step-kit/result-keys';
import { failIfCancelled } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { reachKnownRemote } from '../../workspaces/git/kept-login';
import { isSetTo, openWorkflowRepository } from './workflow-git';

/** Brings the latest commits of a remote into the branch that is checked out. */
export const handler: StepHandler = {
  type: 'GIT_PULL',
  async execute(step, context) {
    const { bag, log } = context;
    const { inputs, git, remote, call } = openWorkflowRepository(step, context, 'Git pull');
    const current = await currentBranch(git);
    const branch = asOperand(
      inputs.textOr('branch', 'Branch', current || inputs.text('defaultBranch')),
    );
    const rebases = isSetTo(step, 'rebase', 'true');
    failIfCancelled(context);

    log.info(
      `Pulling ${remote}/${branch || '(current branch)'}${rebases ? ' with rebase' : ''}...`,
    );
    // Where there is no commit to read yet, the empty tree stands in, and every file that the pull
    // brings counts as a change.
    const before = await headCommit(git).catch(() => EMPTY_TREE);
    const pulled = reachKnownRemote(remote, call, async (there) => {
      if (branch !== current && (await isShallow(there))) {
        // Where two branches met lies further back than such a clone knows.
        await there.raw('fetch', '--unshallow', '--progress', remote);
      }
      // Said outright in both cases, so that a pull.rebase in the git configuration can't decide
      // instead of the step.
      const how = rebases ? '--rebase' : '--no-rebase';
      await there.raw('pull', how, '--progress', remote, ...(branch ? [branch] : []));
    });
    // A pull can fail for many reasons, and only the status tells whether it stopped in conflicts.
    // When even the status fails, the list is empty and the first error is passed on as it was.
    await pulled.catch(async (error: unknown) => {
      const { conflicted } = await git.status().catch(() => ({ conflicted: [] }));
      // Another attempt could only say that there are conflicts, and no longer why.
      throw conflicted.length > 0 ? new NonRetryableError(messageOf(error)) : error;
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
