/*
 * Exposes git work in a workspace along with the snapshots taken for tasks. Most calls pass the id
 * and an optional-looking repoPath on to the git service, whose argument order puts repoPath last
 * or nearly so. Snapshot calls go to a second service with its own argument order, so check both
 * before moving parameters.
 */
import * as channels from '#shared/channels/git';

import { gitSearchService as git } from '../../workspaces/git/git-search-service';
import { taskSnapshots as snapshots } from '../../workspaces/snapshots/task-snapshots';
import { routesFor } from '../handle';

export const gitRoutes = routesFor(channels, {
  repositories: ({ id }) => git.listRepositories(id),
  status: ({ id, repoPath }) => git.gitStatus(id, repoPath),
  // A given snapshot decides the case: the path is then compared with that snapshot, and repoPath
  // and sinceCommit are not used. Without one, git makes the diff, taking sinceCommit into
  // account.
  diff: ({ id, path, repoPath, sinceCommit, snapshot }) =>
    snapshot ? snapshots.compare(id, snapshot, path) : git.gitDiff(id, path, repoPath, sinceCommit),
  stage: ({ id, path, repoPath }) => git.gitStage(id, path, repoPath),
  unstage: ({ id, path, repoPath }) => git.gitUnstage(id, path, repoPath),
  commit: ({ id, message, repoPath }) => git.gitCommit(id, message, repoPath),
  snapshot: ({ id, repoPath, files }) => snapshots.take(id, { repoPath, files }),
  // The commit comes before repoPath here and the path comes last, unlike in the git calls around
  // it.
  restore: ({ id, repoPath, commit, path }) => snapshots.restore(id, commit, repoPath, path),
  commitsSince: ({ id, commit }) => snapshots.commitsSince(id, commit),
  init: ({ id, repoPath }) => git.gitInit(id, repoPath),
  pull: ({ id, repoPath }) => git.gitPull(id, repoPath),
  push: ({ id, repoPath }) => git.gitPush(id, repoPath),
  sync: ({ id, repoPath }) => git.gitSync(id, repoPath),
  fetch: ({ id, repoPath }) => git.gitFetch(id, repoPath),
  clone: ({ id, repoUrl, repoPath }) => git.gitClone(id, repoUrl, repoPath),
  merge: ({ id, branch, repoPath }) => git.gitMerge(id, branch, repoPath),
  history: ({ id, limit, skip, repoPath }) => git.gitHistory(id, limit, skip, repoPath),
  stageAll: ({ id, repoPath }) => git.gitStageAll(id, repoPath),
  unstageAll: ({ id, repoPath }) => git.gitUnstageAll(id, repoPath),
  discard: ({ id, path, repoPath }) => git.gitDiscard(id, path, repoPath),
  amend: ({ id, message, repoPath }) => git.gitAmend(id, message, repoPath),
  stash: ({ id, repoPath }) => git.gitStash(id, repoPath),
  stashPop: ({ id, repoPath }) => git.gitStashPop(id, repoPath),
  branches: ({ id, repoPath }) => git.gitBranches(id, repoPath),
  checkoutBranch: ({ id, branch, repoPath }) => git.gitCheckoutBranch(id, branch, repoPath),
  // The checkout value goes along with the name, so creating a branch and switching to it can be
  // one request.
  createBranch: ({ id, branch, checkout, repoPath }) =>
    git.gitCreateBranch(id, branch, checkout, repoPath),
});
