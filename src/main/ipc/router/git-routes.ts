/*
 * Maps the Git channels one to one onto the Git service. A handler takes the named fields of its
 * input apart and passes them by position, so the order of the arguments is the thing to get right
 * here. The `id` always goes first, and `repoPath`, where there is one, goes last.
 */
import { IPC } from '#shared/channels';

import { gitSearchService as git } from '../../tasks/git-search-service';
import { handle } from '../handle';

/** Git in the workspaces of tasks. */
export function registerGitRoutes(): void {
  // The only call here without a `repoPath`: it asks about the whole workspace of `id`, while the
  // others also pass on which repository they mean.
  handle(IPC.git.repositories, ({ id }) => git.listRepositories(id));
  handle(IPC.git.status, ({ id, repoPath }) => git.gitStatus(id, repoPath));
  handle(IPC.git.init, ({ id, repoPath }) => git.gitInit(id, repoPath));
  // Two paths travel side by side: the entry to stage comes before the repository.
  handle(IPC.git.stage, ({ id, path, repoPath }) => git.gitStage(id, path, repoPath));
  handle(IPC.git.unstage, ({ id, path, repoPath }) => git.gitUnstage(id, path, repoPath));
  handle(IPC.git.commit, ({ id, message, repoPath }) => git.gitCommit(id, message, repoPath));
  handle(IPC.git.snapshot, ({ id, repoPath }) => git.gitSnapshot(id, repoPath));
  handle(IPC.git.diff, ({ id, path, repoPath }) => git.gitDiff(id, path, repoPath));
  handle(IPC.git.pull, ({ id, repoPath }) => git.gitPull(id, repoPath));
  handle(IPC.git.push, ({ id, repoPath }) => git.gitPush(id, repoPath));
  handle(IPC.git.sync, ({ id, repoPath }) => git.gitSync(id, repoPath));
  handle(IPC.git.fetch, ({ id, repoPath }) => git.gitFetch(id, repoPath));
  handle(IPC.git.clone, ({ id, repoUrl, repoPath }) => git.gitClone(id, repoUrl, repoPath));
  handle(IPC.git.merge, ({ id, branch, repoPath }) => git.gitMerge(id, branch, repoPath));
  // The limit goes before the skip, though callers name them and may send them in either order.
  handle(IPC.git.history, ({ id, limit, skip, repoPath }) =>
    git.gitHistory(id, limit, skip, repoPath),
  );
  handle(IPC.git.stageAll, ({ id, repoPath }) => git.gitStageAll(id, repoPath));
  handle(IPC.git.unstageAll, ({ id, repoPath }) => git.gitUnstageAll(id, repoPath));
  handle(IPC.git.discard, ({ id, path, repoPath }) => git.gitDiscard(id, path, repoPath));
  handle(IPC.git.amend, ({ id, message, repoPath }) => git.gitAmend(id, message, repoPath));
  handle(IPC.git.stash, ({ id, repoPath }) => git.gitStash(id, repoPath));
  handle(IPC.git.stashPop, ({ id, repoPath }) => git.gitStashPop(id, repoPath));
  handle(IPC.git.branches, ({ id, repoPath }) => git.gitBranches(id, repoPath));
  handle(IPC.git.checkoutBranch, ({ id, branch, repoPath }) =>
    git.gitCheckoutBranch(id, branch, repoPath),
  );
  // `checkout` sits between the branch and the repository, unlike in the call above, which has no
  // such argument.
  handle(IPC.git.createBranch, ({ id, branch, checkout, repoPath }) =>
    git.gitCreateBranch(id, branch, checkout, repoPath),
  );
}
