/*
 * Declares the input and answer of the git commands, keyed by channel name. Four small schema
 * functions cover nearly all inputs: one names the repository, and the others extend it with a
 * path, a message or a branch. `takes` only stores these functions, so loading the module builds
 * no schema. Each call to `extend` returns a new schema, so one command's additional fields do not
 * leak into another's input.
 */
import { z } from 'zod';

import { IPC } from '#shared/channels';
import { takes } from '#shared/commands/declare';
import type {
  GitBranches,
  GitCommitOutcome,
  GitDiff,
  GitHistory,
  GitOutcome,
  GitRepository,
  GitStatus,
} from '#shared/records/git';

/** `id` names the task in whose workspace the repository lies. */
const repositorySchema = () =>
  z.object({ id: z.string(), repoPath: z.string().max(300).optional() });
/**
 * One required path: stage, unstage, diff and discard each work on a single file, while `stageAll`
 * and `unstageAll` take the plain repository input.
 */
const fileSchema = () => repositorySchema().extend({ path: z.string() });
/**
 * Shared by commit and amend, so a rule added here binds both. `z.string()` sets no minimum, so an
 * empty message gets past the schema.
 */
const messageSchema = () => repositorySchema().extend({ message: z.string() });
/**
 * Merge and `checkoutBranch` use this as it stands. `createBranch` adds a required `checkout`
 * flag, so its caller has to say yes or no.
 */
const branchSchema = () => repositorySchema().extend({ branch: z.string() });

/** Git in the workspaces of tasks. What git refuses is told in the answer. */
export const gitCommands = {
  [IPC.git.repositories]: takes(() => z.object({ id: z.string() })).answers<
    readonly GitRepository[]
  >(),
  [IPC.git.status]: takes(repositorySchema).answers<GitStatus>(),
  [IPC.git.init]: takes(repositorySchema).answers<GitOutcome>(),
  [IPC.git.stage]: takes(fileSchema).answers<GitOutcome>(),
  [IPC.git.unstage]: takes(fileSchema).answers<GitOutcome>(),
  [IPC.git.commit]: takes(messageSchema).answers<GitCommitOutcome>(),
  /** Commits everything, so that what comes next can be undone. */
  [IPC.git.snapshot]: takes(repositorySchema).answers<GitCommitOutcome>(),
  [IPC.git.diff]: takes(fileSchema).answers<GitDiff>(),
  [IPC.git.pull]: takes(repositorySchema).answers<GitOutcome>(),
  [IPC.git.push]: takes(repositorySchema).answers<GitOutcome>(),
  [IPC.git.sync]: takes(repositorySchema).answers<GitOutcome>(),
  [IPC.git.fetch]: takes(repositorySchema).answers<GitOutcome>(),
  [IPC.git.clone]: takes(() =>
    repositorySchema().extend({ repoUrl: z.string() }),
  ).answers<GitOutcome>(),
  [IPC.git.merge]: takes(branchSchema).answers<GitOutcome>(),
  [IPC.git.history]: takes(() =>
    repositorySchema().extend({ limit: z.number().optional(), skip: z.number().optional() }),
  ).answers<GitHistory>(),
  [IPC.git.stageAll]: takes(repositorySchema).answers<GitOutcome>(),
  [IPC.git.unstageAll]: takes(repositorySchema).answers<GitOutcome>(),
  [IPC.git.discard]: takes(fileSchema).answers<GitOutcome>(),
  [IPC.git.amend]: takes(messageSchema).answers<GitOutcome>(),
  [IPC.git.stash]: takes(repositorySchema).answers<GitOutcome>(),
  [IPC.git.stashPop]: takes(repositorySchema).answers<GitOutcome>(),
  [IPC.git.branches]: takes(repositorySchema).answers<GitBranches>(),
  [IPC.git.checkoutBranch]: takes(branchSchema).answers<GitOutcome>(),
  [IPC.git.createBranch]: takes(() =>
    branchSchema().extend({ checkout: z.boolean() }),
  ).answers<GitOutcome>(),
};
