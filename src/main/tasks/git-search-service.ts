/*
 * Gives all search and git operations one shared async function that ignores its arguments and
 * ends in whatever `missing` does. As it is async, an error thrown there reaches the caller as a
 * rejected promise, not as a direct throw.
 */
import { standIn } from '../standin';

export const gitSearchService = standIn('Search and git in workspaces', (missing) => {
  const later = async (..._request: unknown[]) => missing();
  return {
    search: later,
    replaceAll: later,
    listRepositories: later,
    gitStatus: later,
    gitInit: later,
    gitStage: later,
    gitUnstage: later,
    gitCommit: later,
    gitSnapshot: later,
    gitDiff: later,
    gitPull: later,
    gitPush: later,
    gitSync: later,
    gitFetch: later,
    gitClone: later,
    gitMerge: later,
    gitHistory: later,
    gitStageAll: later,
    gitUnstageAll: later,
    gitDiscard: later,
    gitAmend: later,
    gitStash: later,
    gitStashPop: later,
    gitBranches: later,
    gitCheckoutBranch: later,
    gitCreateBranch: later,
  };
});
