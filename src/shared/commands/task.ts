/*
 * Pairs each task command's channel with a zod schema for what the caller sends and a type for
 * what it gets back. The schemas go to `takes` as functions, and the small factories below are
 * shared by the commands whose inputs overlap. The answer is a type argument alone, so no schema
 * here describes its shape. In the patch of an update an unknown key fails the parse, while the
 * plain objects written here drop it. A patch may also leave a field out, or send null where the
 * field is nullable, and the two stay distinct after parsing.
 */
import { z } from 'zod';

import { IPC } from '#shared/channels';
import { takes } from '#shared/commands/declare';
import { attachmentSchema } from '#shared/commands/inputs/attachment';
import { idSchema } from '#shared/commands/inputs/record-id';
import {
  TASK_OUTPUT_FORMATS,
  TASK_RETRY_MODES,
  type FileChangeRecord,
  type RecoveryPlan,
  type Task,
  type TaskOutputDocument,
  type TaskStepRecord,
} from '#shared/records/task';
import type {
  TerminalRunResult,
  WorkspaceFileIndex,
  WorkspaceFileView,
  WorkspaceListing,
} from '#shared/records/workspace';
import { TASK_STATUSES } from '#shared/task-status';

/**
 * Keys are strings and the values are left unknown, so whoever reads a parameter must narrow it
 * first. An empty object passes; an array in its place fails.
 */
const parametersSchema = () => z.record(z.string(), z.unknown());
/**
 * The upper bound is shared, but the lower one is not: an empty prompt passes for create and
 * update, while continue chains `min(1)` onto this schema. That counts characters, so a prompt of
 * one space still passes there.
 */
const promptSchema = () => z.string().max(50_000);
/**
 * Both commands that use this make it optional and set no default, so an omitted source is still
 * undefined after parsing.
 */
const sourceSchema = () => z.enum(['user', 'assistant']);
/**
 * Serves both the single output and the list of outputs. A format outside the list fails the
 * parse, and an omitted one stays undefined instead of being filled in.
 */
const outputSchema = () =>
  z.object({ id: z.string(), format: z.enum(TASK_OUTPUT_FORMATS).optional() });
/** An entry of the workspace folder. */
const entrySchema = () => z.object({ id: z.string(), path: z.string() });
/**
 * One `id` covers both ends of a paste, so a command cannot name a second task as its target. With
 * path "a/b.txt" and targetDir "c", the caller names the entry and the folder to put it in, but
 * not the resulting path.
 */
const pasteSchema = () => entrySchema().extend({ targetDir: z.string() });

/** Tasks, and the files of the workspace that each of them has. */
export const taskCommands = {
  [IPC.task.create]: takes(() =>
    z.object({
      name: z.string().min(1),
      description: z.string().optional(),
      workflowId: z.string().optional(),
      repositoryUrl: z.url().optional(),
      prompt: promptSchema().optional(),
      providerId: z.string().optional(),
      model: z.string().optional(),
      attachments: z.array(attachmentSchema).optional(),
      input: parametersSchema().optional(),
      workspaceRoot: z.string().optional(),
      source: sourceSchema().optional(),
    }),
  ).answers<Task>(),
  [IPC.task.update]: takes(() =>
    z.object({
      id: z.string(),
      patch: z
        .strictObject({
          name: z.string().max(500),
          description: z.string().nullable(),
          workflowId: z.string(),
          repositoryUrl: z.url().nullable(),
          prompt: promptSchema().nullable(),
          input: parametersSchema().nullable(),
          providerId: z.string().nullable(),
          model: z.string().nullable(),
        })
        .partial(),
    }),
  ).answers<Task | null>(),
  /** Runs the task again in the same workspace, with the next instruction. */
  [IPC.task.continue]: takes(() =>
    z.object({
      id: z.string().min(1),
      prompt: promptSchema().min(1),
      name: z.string().max(500).optional(),
      workflowId: z.string().optional(),
      repositoryUrl: z.url().nullish(),
      providerId: z.string().nullish(),
      model: z.string().nullish(),
      attachments: z.array(attachmentSchema).optional(),
      input: parametersSchema().optional(),
      source: sourceSchema().optional(),
    }),
  ).answers<Task | null>(),
  [IPC.task.cancel]: takes(() => idSchema).answers<{ readonly id: string }>(),
  [IPC.task.forceStop]: takes(() => idSchema).answers<{ readonly id: string }>(),
  [IPC.task.pause]: takes(() => idSchema).answers<{ readonly id: string }>(),
  [IPC.task.resume]: takes(() => idSchema).answers<{ readonly id: string }>(),
  [IPC.task.delete]: takes(() => idSchema).answers<{ readonly id: string }>(),
  [IPC.task.recoveryPlan]: takes(() => idSchema).answers<RecoveryPlan | null>(),
  /** Without a mode, the one that the recovery plan recommends. */
  [IPC.task.retry]: takes(() =>
    z.object({ id: z.string(), mode: z.enum(TASK_RETRY_MODES).optional() }),
  ).answers<Task | null>(),
  [IPC.task.get]: takes(() => idSchema).answers<Task | null>(),
  /** Newest first; 500 unless `limit` says otherwise. */
  [IPC.task.list]: takes(() =>
    z.object({
      status: z.enum(TASK_STATUSES).optional(),
      limit: z.int().min(1).max(2000).optional(),
      offset: z.int().min(0).optional(),
    }),
  ).answers<readonly Task[]>(),
  [IPC.task.steps]: takes(() => idSchema).answers<readonly TaskStepRecord[]>(),
  [IPC.task.files]: takes(() => idSchema).answers<{
    /**
     * Not nullable, so an answer carries the folder even when the list of files is empty.
     */
    readonly workspaceDir: string;
    /** The latest change of each file, the latest of all first. */
    readonly files: readonly FileChangeRecord[];
  }>(),
  [IPC.task.output]: takes(outputSchema).answers<TaskOutputDocument | null>(),
  [IPC.task.outputs]: takes(outputSchema).answers<readonly TaskOutputDocument[]>(),

  /** Shows the folder in the system's file manager. */
  [IPC.task.openWorkspace]: takes(() => idSchema).answers<{ readonly path: string }>(),
  /** The task that holds a folder open for its workspace window. */
  [IPC.task.openProjectCode]: takes(() => z.object({ path: z.string().min(1) })).answers<Task>(),
  [IPC.task.tree]: takes(() => idSchema).answers<WorkspaceListing>(),
  [IPC.task.treeChildren]: takes(entrySchema).answers<WorkspaceListing>(),
  [IPC.task.fileIndex]: takes(() => idSchema).answers<WorkspaceFileIndex>(),
  [IPC.task.readFile]: takes(() =>
    entrySchema().extend({ encoding: z.string().optional() }),
  ).answers<WorkspaceFileView>(),
  [IPC.task.openFileExternal]: takes(() =>
    entrySchema().extend({ mode: z.enum(['open', 'reveal']).default('open') }),
  ).answers<{ readonly ok: true }>(),
  [IPC.task.writeFile]: takes(() => entrySchema().extend({ content: z.string() })).answers<{
    /**
     * The content is not sent back. It is required in the request, though an empty string passes,
     * which is how a file is written empty.
     */
    readonly path: string;
  }>(),
  [IPC.task.createDirectory]: takes(entrySchema).answers<{ readonly path: string }>(),
  [IPC.task.deleteFile]: takes(entrySchema).answers<{ readonly path: string }>(),
  [IPC.task.renameFile]: takes(() =>
    z.object({ id: z.string(), oldPath: z.string(), newPath: z.string() }),
  ).answers<{ readonly oldPath: string; readonly newPath: string }>(),
  [IPC.task.copyEntry]: takes(pasteSchema).answers<{ readonly path: string }>(),
  [IPC.task.moveEntry]: takes(pasteSchema).answers<{
    /**
     * The same pair of fields that a rename answers, so a caller can handle both results alike.
     */
    readonly oldPath: string;
    /**
     * The request holds only a target folder, so the caller learns the full new path from here.
     */
    readonly newPath: string;
  }>(),
  [IPC.task.terminalRun]: takes(() =>
    z.object({ id: z.string(), command: z.string().max(2000) }),
  ).answers<TerminalRunResult>(),
};
