/*
 * Declares what a window may ask of a task's workspace beyond its records, as a map from channel
 * to contract. Each contract pairs a function that makes the input schema with an answer that
 * exists as a type only, so loading the module builds no schema. Search and replace grow from one
 * shared schema. Some answers need care from the caller: `runStatus` may give one state, null or a
 * list, and the folder picker and the exports use null for a cancelled dialog. An `id` does not
 * name the same thing everywhere: `vibeMemoryDelete` puts the task in `taskId`, while
 * `vibeMemoryUpdate` nests the memory's own id inside `memory`.
 */
import { z } from 'zod';

import { IPC } from '#shared/channels';
import { answers, takes } from '#shared/commands/declare';
import { approvalModeSchema } from '#shared/commands/inputs/agent-policy';
import { attachmentSchema } from '#shared/commands/inputs/attachment';
import { idSchema } from '#shared/commands/inputs/record-id';
import {
  MEMORY_KINDS,
  type TaskRefineState,
  type VibeMemory,
  type VibeMessage,
} from '#shared/records/chat-coding';
import { TASK_OUTPUT_FORMATS, type TaskRunState } from '#shared/records/task';
import type { RecentFolder, WorkspaceSearchHit } from '#shared/records/workspace';

/** A request to the agent that works on a workspace. */
const requestSchema = () =>
  z.object({
    id: z.string(),
    providerId: z.string().nullish(),
    model: z.string().nullish(),
    attachments: z.array(attachmentSchema).optional(),
    approvalMode: approvalModeSchema.nullish(),
  });

const searchSchema = () =>
  z.object({
    id: z.string(),
    query: z.string(),
    caseSensitive: z.boolean().optional(),
    isRegex: z.boolean().optional(),
    wholeWord: z.boolean().optional(),
    /** Globs, separated by commas. */
    include: z.string().max(500).optional(),
    exclude: z.string().max(500).optional(),
  });

/** What else happens in a workspace: chats with the agent, runs of its output, search and exports. */
export const taskWorkspaceCommands = {
  [IPC.task.vibeHistory]: takes(() => idSchema).answers<readonly VibeMessage[]>(),
  [IPC.task.vibeSave]: takes(() =>
    z.object({ id: z.string(), role: z.enum(['user', 'assistant']), content: z.string() }),
  ).answers<VibeMessage>(),
  [IPC.task.vibeClear]: takes(() => idSchema).answers<{ readonly id: string }>(),
  [IPC.task.vibeMemory]: takes(() => idSchema).answers<readonly VibeMemory[]>(),
  [IPC.task.vibeMemoryUpdate]: takes(() =>
    z.object({
      id: z.string(),
      memory: z.object({
        id: z.string().optional(),
        kind: z.enum(MEMORY_KINDS).optional(),
        title: z.string().min(1).max(160),
        content: z.string().min(1).max(6000),
        pinned: z.boolean().optional(),
      }),
    }),
  ).answers<VibeMemory>(),
  /** `id` names the memory. */
  [IPC.task.vibeMemoryDelete]: takes(() =>
    z.object({ id: z.string(), taskId: z.string() }),
  ).answers<{ readonly id: string }>(),
  [IPC.task.vibeCancel]: takes(() => idSchema).answers<{ readonly ok: true }>(),
  /** Answers at once; the work goes on and is told as events. */
  [IPC.task.vibeAgentic]: takes(() =>
    requestSchema().extend({ instruction: z.string().max(50_000).default('') }),
  ).answers<TaskRefineState>(),
  /** Answers when the work is done. */
  [IPC.task.refine]: takes(() =>
    requestSchema().extend({ instruction: z.string().min(1).max(50_000) }),
  ).answers<TaskRefineState>(),

  [IPC.task.run]: takes(() => idSchema).answers<TaskRunState>(),
  [IPC.task.stopRun]: takes(() => idSchema).answers<void>(),
  /** Of one task, or of all that run. */
  [IPC.task.runStatus]: takes(() => z.object({ id: z.string().optional() })).answers<
    TaskRunState | null | readonly TaskRunState[]
  >(),

  /** Null when the user cancelled. */
  [IPC.task.selectFolder]: answers<{ readonly path: string } | null>(),
  [IPC.task.recentFolders]: answers<readonly RecentFolder[]>(),
  [IPC.task.removeRecentFolder]: takes(() => z.object({ path: z.string() })).answers<
    readonly RecentFolder[]
  >(),
  [IPC.task.clearRecentFolders]: answers<readonly RecentFolder[]>(),

  /** Both exports answer null when the user cancelled. */
  [IPC.task.exportOutput]: takes(() =>
    z.object({
      id: z.string(),
      target: z.enum(['pdf', 'docx', 'xlsx', 'pptx']),
      previewFormat: z.enum(TASK_OUTPUT_FORMATS).optional(),
      outputPath: z.string().optional(),
    }),
  ).answers<{ readonly path: string } | null>(),
  [IPC.task.exportSnapshot]: takes(() =>
    z.object({ id: z.string(), format: z.enum(['json', 'markdown']).optional() }),
  ).answers<{ readonly path: string } | null>(),

  [IPC.task.search]: takes(searchSchema).answers<readonly WorkspaceSearchHit[]>(),
  [IPC.task.replaceAll]: takes(() => searchSchema().extend({ replacement: z.string() })).answers<{
    /**
     * The paths of the changed files, not a count of replacements. The schema lets an empty
     * `replacement` through, which amounts to deleting the matches. Nothing checks this shape at
     * run time, because `takes` returns only the input function, so the handler and this type have
     * to be changed together.
     */
    readonly modifiedFiles: readonly string[];
  }>(),
};
