import { MINUTE, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type { Task } from '#shared/records/task';
import type {
  TerminalRunResult,
  WorkspaceFileIndex,
  WorkspaceFileView,
  WorkspaceListing,
} from '#shared/records/workspace';

export const events = eventGroup({
  /** A workspace folder is to be shown in the task view. */
  openWorkspace: carries<unknown>(),
  /** The workspace watcher saw files change in a task workspace. */
  workspaceChanged: carries<{ readonly taskId: string }>(),
});

/** The files of the workspace that each task has. */
export const commands = commandGroup('task', {
  openWorkspace: {},
  openFileExternal: {},
  openProjectCode: {},
  tree: { timeLimit: MINUTE },
  treeChildren: {},
  fileIndex: {},
  readFile: {},
  writeFile: {},
  createDirectory: {},
  deleteFile: { timeLimit: 10 * MINUTE },
  renameFile: {},
  copyEntry: { timeLimit: 10 * MINUTE },
  moveEntry: { timeLimit: 10 * MINUTE },
  terminalRun: { timeLimit: 3 * MINUTE },
});

/** An entry of the workspace folder. */
const entrySchema = () => z.object({ id: z.string(), path: z.string() });

const pasteSchema = () => entrySchema().extend({ targetDir: z.string() });

export const contracts = () => ({
  /** Shows the folder in the system's file manager. */
  openWorkspace: takes(idSchema).answers<{ readonly path: string }>(),
  openFileExternal: takes(() =>
    entrySchema().extend({ mode: z.enum(['open', 'reveal']).default('open') }),
  ).answers<{ readonly ok: true }>(),
  /** The task that holds a folder open for its workspace window. */
  openProjectCode: takes(() => z.object({ path: z.string().min(1) })).answers<Task>(),
  tree: takes(idSchema).answers<WorkspaceListing>(),
  treeChildren: takes(entrySchema).answers<WorkspaceListing>(),
  fileIndex: takes(idSchema).answers<WorkspaceFileIndex>(),
  readFile: takes(() =>
    entrySchema().extend({ encoding: z.string().optional() }),
  ).answers<WorkspaceFileView>(),
  /** The file keeps its encoding and its line endings. */
  writeFile: takes(() =>
    entrySchema().extend({
      content: z.string(),
      /** What the text was read with, where the user chose another encoding than the file tells. */
      encoding: z.string().optional(),
      /** Refuses to replace a file. */
      isNew: z.boolean().optional(),
    }),
  ).answers<{ readonly path: string }>(),
  createDirectory: takes(entrySchema).answers<{ readonly path: string }>(),
  /** Deletes for good, or fails where the trash does not take the entry. */
  deleteFile: takes(() => entrySchema().extend({ toTrash: z.boolean().optional() })).answers<{
    readonly path: string;
  }>(),
  renameFile: takes(() =>
    z.object({ id: z.string(), oldPath: z.string(), newPath: z.string() }),
  ).answers<{ readonly oldPath: string; readonly newPath: string }>(),
  copyEntry: takes(pasteSchema).answers<{ readonly path: string }>(),
  moveEntry: takes(pasteSchema).answers<{
    readonly oldPath: string;
    readonly newPath: string;
  }>(),
  terminalRun: takes(() =>
    z.object({ id: z.string(), command: z.string().max(2000) }),
  ).answers<TerminalRunResult>(),
});
