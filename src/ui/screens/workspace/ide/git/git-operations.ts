/*
 * Describes each git operation as data: the words for its progress and its end, the call to
 * TaskStore, and the question to ask beforehand, if any. SourceControlWork looks an entry up by
 * name and takes the steps in order, so an entry holds no state. One `answer`, typed by the user
 * or given by the caller, goes to both `busy` and `run`.
 */
import type { GitOutcome } from '#shared/records/git';

import type { TaskStore } from '../../../../services/task-store';

/**
 * These names are the keys of `OPERATIONS`, so a name without an entry does not compile, nor does
 * an entry without a name.
 */
export type OperationName =
  | 'pull'
  | 'push'
  | 'sync'
  | 'fetch'
  | 'stash'
  | 'stashPop'
  | 'amend'
  | 'merge'
  | 'clone'
  | 'commit';

interface Operation {
  /**
   * SourceControlWork also compares this text to tell whose progress is showing, so two operations
   * should not share one.
   */
  readonly busy: (answer: string) => string;
  /**
   * `answer` is a commit message, an address or a branch, depending on the entry; the entries that
   * need none leave the parameter out.
   */
  readonly run: (
    tasks: TaskStore,
    taskId: string,
    repoPath: string | undefined,
    answer: string,
  ) => Promise<GitOutcome>;
  /**
   * Shown when the repository has a remote, or when `doneLocally` is missing.
   */
  readonly done: string;
  /** The same where there is no remote repository. */
  readonly doneLocally?: string;
  /**
   * The title of the alert. For an operation that asks, it also gives the confirm button its text
   * by losing " Failed": "Merge Failed" becomes "Merge".
   */
  readonly failed: string;
  /**
   * With this, `run` of SourceControlWork asks the user and ignores the text it was given.
   */
  readonly asks?: { readonly title: string; readonly message: string };
  /** The remote repository has everything afterwards, as far as the user can tell. */
  readonly clearsPendingSync?: true;
}

export const OPERATIONS: Readonly<Record<OperationName, Operation>> = {
  commit: {
    busy: () => 'Committing…',
    // Has no question: the message comes from the panel, and may be empty when a merge is being
    // finished.
    run: (tasks, id, repoPath, message) => tasks.gitCommit(id, message, repoPath),
    done: 'Committed. Sync to push to remote.',
    doneLocally: 'Committed.',
    failed: 'Commit Failed',
  },
  sync: {
    busy: () => 'Syncing — pull & push…',
    run: (tasks, id, repoPath) => tasks.gitSync(id, repoPath),
    done: 'Synced — pulled and pushed successfully.',
    failed: 'Sync Failed',
    clearsPendingSync: true,
  },
  pull: {
    busy: () => 'Pulling…',
    run: (tasks, id, repoPath) => tasks.gitPull(id, repoPath),
    done: 'Pulled successfully.',
    failed: 'Pull Failed',
  },
  push: {
    busy: () => 'Pushing…',
    run: (tasks, id, repoPath) => tasks.gitPush(id, repoPath),
    done: 'Pushed successfully.',
    failed: 'Push Failed',
    clearsPendingSync: true,
  },
  fetch: {
    busy: () => 'Fetching…',
    run: (tasks, id, repoPath) => tasks.gitFetch(id, repoPath),
    done: 'Fetched successfully.',
    failed: 'Fetch Failed',
  },
  clone: {
    busy: () => 'Cloning repository…',
    run: (tasks, id, repoPath, address) => tasks.gitClone(id, address, repoPath),
    done: 'Repository cloned successfully.',
    failed: 'Clone Failed',
    asks: { title: 'Clone Repository', message: 'Enter Git repository URL:' },
  },
  merge: {
    busy: (branch) => `Merging ${branch}…`,
    run: (tasks, id, repoPath, branch) => tasks.gitMerge(id, branch, repoPath),
    done: 'Merged successfully.',
    failed: 'Merge Failed',
    asks: { title: 'Merge Branch', message: 'Enter branch or commit to merge:' },
  },
  amend: {
    busy: () => 'Amending commit…',
    run: (tasks, id, repoPath, message) => tasks.gitAmend(id, message, repoPath),
    done: 'Commit amended.',
    failed: 'Amend Failed',
    asks: { title: 'Amend Last Commit', message: 'Edit the commit message:' },
  },
  stash: {
    busy: () => 'Stashing changes…',
    run: (tasks, id, repoPath) => tasks.gitStash(id, repoPath),
    done: 'Changes stashed.',
    failed: 'Stash Failed',
  },
  stashPop: {
    busy: () => 'Popping stash…',
    run: (tasks, id, repoPath) => tasks.gitStashPop(id, repoPath),
    done: 'Stash applied.',
    failed: 'Stash Pop Failed',
  },
};
