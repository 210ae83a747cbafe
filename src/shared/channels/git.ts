import { MINUTE, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type {
  GitBranches,
  GitCommitOutcome,
  GitDiff,
  GitHistory,
  GitOutcome,
  GitRepository,
  GitRestoreOutcome,
  GitSnapshotOutcome,
  GitStatus,
} from '#shared/records/git';

export const events = eventGroup({});

/** Hooks run as long as they like, and large repositories take their time. */
const LONG = { timeLimit: 10 * MINUTE };

/** Git in the workspaces of tasks. What git refuses is told in the answer. */
export const commands = commandGroup('git', {
  repositories: {},
  status: {},
  diff: {},
  stage: LONG,
  unstage: {},
  commit: LONG,
  snapshot: LONG,
  restore: LONG,
  commitsSince: {},
  init: {},
  pull: LONG,
  push: LONG,
  sync: LONG,
  fetch: LONG,
  clone: LONG,
  merge: LONG,
  history: {},
  stageAll: LONG,
  unstageAll: {},
  discard: {},
  amend: LONG,
  stash: LONG,
  stashPop: LONG,
  branches: {},
  checkoutBranch: LONG,
  createBranch: LONG,
});

/** `id` names the task in whose workspace the repository lies. */
const repositorySchema = () =>
  z.object({ id: z.string(), repoPath: z.string().max(300).optional() });

const fileSchema = () => repositorySchema().extend({ path: z.string() });

const messageSchema = () => repositorySchema().extend({ message: z.string() });

const branchSchema = () => repositorySchema().extend({ branch: z.string() });

export const contracts = () => ({
  repositories: takes(() => z.object({ id: z.string() })).answers<readonly GitRepository[]>(),
  status: takes(repositorySchema).answers<GitStatus>(),
  /**
   * From what is staged to the file as it is now, or from the last commit. With a snapshot, the path
   * is that in the workspace.
   */
  diff: takes(() =>
    fileSchema().extend({ sinceCommit: z.boolean().optional(), snapshot: z.string().optional() }),
  ).answers<GitDiff>(),
  stage: takes(fileSchema).answers<GitOutcome>(),
  unstage: takes(fileSchema).answers<GitOutcome>(),
  commit: takes(messageSchema).answers<GitCommitOutcome>(),
  /** Keeps all files as they are, so that what comes next can be undone. `files` have to be kept. */
  snapshot: takes(() =>
    repositorySchema().extend({ files: z.array(z.string()).optional() }),
  ).answers<GitSnapshotOutcome>(),
  /** Brings all files back to a snapshot, or one, and keeps another one of what is there now. */
  restore: takes(() =>
    repositorySchema().extend({ commit: z.string(), path: z.string().optional() }),
  ).answers<GitRestoreOutcome>(),
  /** By how many commits the checked out branches differ from those of a snapshot. */
  commitsSince: takes(() => z.object({ id: z.string(), commit: z.string() })).answers<number>(),
  init: takes(repositorySchema).answers<GitOutcome>(),
  pull: takes(repositorySchema).answers<GitOutcome>(),
  push: takes(repositorySchema).answers<GitOutcome>(),
  sync: takes(repositorySchema).answers<GitOutcome>(),
  fetch: takes(repositorySchema).answers<GitOutcome>(),
  clone: takes(() => repositorySchema().extend({ repoUrl: z.string() })).answers<GitOutcome>(),
  merge: takes(branchSchema).answers<GitOutcome>(),
  history: takes(() =>
    repositorySchema().extend({ limit: z.number().optional(), skip: z.number().optional() }),
  ).answers<GitHistory>(),
  stageAll: takes(repositorySchema).answers<GitOutcome>(),
  unstageAll: takes(repositorySchema).answers<GitOutcome>(),
  discard: takes(fileSchema).answers<GitOutcome>(),
  amend: takes(messageSchema).answers<GitOutcome>(),
  stash: takes(repositorySchema).answers<GitOutcome>(),
  stashPop: takes(repositorySchema).answers<GitOutcome>(),
  branches: takes(repositorySchema).answers<GitBranches>(),
  checkoutBranch: takes(branchSchema).answers<GitOutcome>(),
  createBranch: takes(() => branchSchema().extend({ checkout: z.boolean() })).answers<GitOutcome>(),
});
