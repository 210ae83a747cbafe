import { mkdir, rm, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute } from 'node:path';

import { checkFileName } from '#node/files/check-file-name';
import { hasCode, replaceFile } from '#node/files/replace-file';
import type {
  TerminalRunResult,
  WorkspaceFileIndex,
  WorkspaceFileView,
  WorkspaceListing,
} from '#shared/records/workspace';

import { desktop } from '../../../desktop/desktop';
import { recordAudit } from '../../audit/audit';
import { sha256 } from '../../core/crypto';
import { createTurns } from '../../core/turns';
import { fileChangeRepo } from '../../database/repos/file-change-repo';
import { scheduleRepo } from '../../database/repos/schedule-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { resolveInWorkspace } from '../../security/path-guard';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import {
  copyWorkspaceEntry,
  exists,
  isSameOrInside,
  moveWorkspaceEntry,
  renameWorkspaceEntry,
} from './entry-operations';
import { indexFiles } from './file-index';
import { listFolder } from './list-folder';
import { missingFolder, refuseMissingFolder } from './missing-folder';
import { hashFile, readStart, readWorkspaceFile } from './read-file';
import { runCommand } from './run-command';
import { encodeLike } from './save-text';

/** More of a file than this is not compared with what replaces it. */
const MAX_COMPARED_BYTES = 4_000_000;

export interface SaveOptions {
  /** The encoding that the text was read with, where the user chose one. */
  readonly encoding?: string;
  /** The file is a new one: nothing may have its name yet. */
  readonly isNew?: boolean;
}

/**
 * What the user does with the files of a task's workspace. Paths are relative to its folder, and
 * none leads out of it. Every change leaves its trace in the task's files and in the audit trail.
 */
export const taskFiles = {
  async tree(taskId: string): Promise<WorkspaceListing> {
    const missing = await missingFolder(taskId);
    if (missing !== undefined) return { nodes: [], truncated: false, missingFolder: missing };
    return listFolder(effectiveWorkspaceDir(taskId), '');
  },

  treeChildren: async (taskId: string, path: string): Promise<WorkspaceListing> =>
    listFolder(locate(taskId, path), path.replaceAll('\\', '/')),

  /** The paths of all files, whatever folders are open in the tree. */
  fileIndex: (taskId: string): Promise<WorkspaceFileIndex> =>
    indexFiles(effectiveWorkspaceDir(taskId)),

  readFile: async (taskId: string, path: string, encoding?: string): Promise<WorkspaceFileView> =>
    readWorkspaceFile(locate(taskId, path), path, encoding),

  /** Saves a text in the encoding and with the line endings that its file has. */
  async writeFile(
    taskId: string,
    path: string,
    content: string,
    { encoding, isNew = false }: SaveOptions = {},
  ): Promise<{ path: string }> {
    const file = locate(taskId, path);
    if (isNew) checkFileName(basename(file));
    await inTurn(file, async () => {
      await refuseMissingFolder(taskId);
      const isThere = await exists(file);
      if (isThere && isNew) {
        throw new Error(`"${basename(file)}" already exists. Choose a different name.`);
      }
      const beforeHash = await hashFile(file);
      const original = isThere ? await readStart(file, MAX_COMPARED_BYTES) : Buffer.alloc(0);
      const { bytes } = encodeLike(original, content, encoding);
      await makeFolder(dirname(file));
      await replaceFile(file, bytes);
      recordChanges(taskId, [path, beforeHash, sha256(bytes)]);
    });
    recordAudit({ action: 'Workspace File Saved', newValue: { taskId, path } });
    return { path };
  },

  async createDirectory(taskId: string, path: string): Promise<{ path: string }> {
    await refuseMissingFolder(taskId);
    const folder = locate(taskId, path);
    checkFileName(basename(folder));
    await makeFolder(folder);
    recordAudit({ action: 'Workspace Dir Created', newValue: { taskId, path } });
    return { path };
  },

  /** Deletes a file, or a folder with all that it holds: for good, or to the system's trash. */
  async deleteFile(taskId: string, path: string, toTrash = false): Promise<{ path: string }> {
    const entry = locate(taskId, path);
    refuseRoot(taskId, entry);
    if (!(await exists(entry))) throw new Error('File not found.');
    const beforeHash = await hashFile(entry);
    if (toTrash) await desktop().system.moveToTrash(entry);
    else await rm(entry, { recursive: true, maxRetries: 3 });
    recordChanges(taskId, [path, beforeHash, '']);
    recordAudit({ action: 'Workspace File Deleted', newValue: { taskId, path } });
    return { path };
  },

  async renameFile(
    taskId: string,
    oldPath: string,
    newPath: string,
  ): Promise<{ oldPath: string; newPath: string }> {
    const from = locate(taskId, oldPath);
    const to = locate(taskId, newPath);
    refuseRoot(taskId, from);
    checkFileName(basename(to));
    if (!(await exists(from))) throw new Error('Source file not found.');
    const hash = await hashFile(from);
    // A save that is under way would make the old file again.
    await inTurn(from, () => renameWorkspaceEntry(from, to));
    recordChanges(taskId, [oldPath, hash, ''], [newPath, '', hash]);
    recordAudit({ action: 'Workspace File Renamed', newValue: { taskId, oldPath, newPath } });
    return { oldPath, newPath };
  },

  async copyEntry(taskId: string, from: string, targetDir: string): Promise<{ path: string }> {
    const { path } = await copyWorkspaceEntry(effectiveWorkspaceDir(taskId), from, targetDir);
    recordAudit({ action: 'Workspace Entry Copied', newValue: { taskId, from, to: path } });
    return { path };
  },

  async moveEntry(
    taskId: string,
    from: string,
    targetDir: string,
  ): Promise<{ oldPath: string; newPath: string }> {
    const hash = await hashFile(locate(taskId, from));
    const { path: to } = await moveWorkspaceEntry(effectiveWorkspaceDir(taskId), from, targetDir);
    if (locate(taskId, to) !== locate(taskId, from)) {
      recordChanges(taskId, [from, hash, ''], [to, '', hash]);
      recordAudit({ action: 'Workspace Entry Moved', newValue: { taskId, from, to } });
    }
    return { oldPath: from, newPath: to };
  },

  /** Opens an entry in the program that the system has for it, or shows it in the file manager. */
  async openFileExternal(
    taskId: string,
    path: string,
    mode: 'open' | 'reveal',
  ): Promise<{ ok: true }> {
    const entry = locate(taskId, path);
    if (!(await exists(entry))) throw new Error('File not found.');
    const { system } = desktop();
    await (mode === 'reveal' ? system.revealFile(entry) : system.openPath(entry));
    recordAudit({
      action: 'Workspace File Opened Externally',
      newValue: { taskId, path, mode },
    });
    return { ok: true };
  },

  /** Shows the folder of a task, or of a schedule, or a folder itself, in the file manager. */
  async openWorkspace(id: string): Promise<{ path: string }> {
    const path = taskRepo.get(id)
      ? effectiveWorkspaceDir(id)
      : scheduleRepo.get(id)?.workspaceRoot || (isAbsolute(id) && (await isFolder(id)) ? id : '');
    if (!path) throw new Error('This task or project has no workspace folder yet.');
    if (!(await isFolder(path))) throw new Error('This workspace folder does not exist.');
    await desktop().system.openPath(path);
    recordAudit({ action: 'Workspace Opened', newValue: { taskId: id } });
    return { path };
  },

  async terminalRun(taskId: string, command: string): Promise<TerminalRunResult> {
    await refuseMissingFolder(taskId);
    const folder = effectiveWorkspaceDir(taskId);
    await mkdir(folder, { recursive: true });
    return runCommand(folder, command);
  },
};

function locate(taskId: string, path: string): string {
  return resolveInWorkspace(effectiveWorkspaceDir(taskId), path);
}

/** Creates a folder with those above it, unless it is there. */
async function makeFolder(folder: string): Promise<void> {
  try {
    await mkdir(folder, { recursive: true });
  } catch (cause) {
    if (!hasCode(cause, ['EEXIST', 'ENOTDIR'])) throw cause;
    throw new Error(`"${basename(folder)}" cannot be a folder: a file has this name.`, { cause });
  }
}

function refuseRoot(taskId: string, entry: string): void {
  if (!isSameOrInside(entry, effectiveWorkspaceDir(taskId))) return;
  throw new Error('The workspace folder itself cannot be deleted or renamed here.');
}

async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => undefined))?.isDirectory() ?? false;
}

type Change = readonly [file: string, beforeHash: string, afterHash: string];

function recordChanges(taskId: string, ...changes: Change[]): void {
  const timestamp = new Date().toISOString();
  for (const [file, beforeHash, afterHash] of changes) {
    fileChangeRepo.record(taskId, { file, beforeHash, afterHash, timestamp });
  }
}

/** Saves of one file end in the order in which they began. */
const inTurn = createTurns();
