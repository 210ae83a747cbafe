import { hash, randomUUID } from 'node:crypto';
import { mkdir, rename, rm, stat, writeFile as writeNewFile } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';

import { hasCode, replaceFile } from '#node/files/replace-file';
import { DEFAULT_PROTECTED_PATHS } from '#shared/agent/policy';
import { messageOf } from '#shared/errors';
import type { FileChangeRecord } from '#shared/records/task';

import { createLogger } from '../../core/logger';
import { fileChangeRepo } from '../../database/repos/file-change-repo';
import { resolveInWorkspace } from '../../security/path-guard';
import { exists } from './entry-operations';
import { hashFile } from './read-file';
import { takesProtected } from './protection';

/** What a model wants a file to hold, or that it wants the file gone. */
export interface FileEdit {
  /** Relative to the workspace, or absolute inside it. */
  readonly path: string;
  /** All of the file. A text is written as UTF-8. */
  readonly contents: string | Uint8Array;
  /** Everything but "delete" writes. */
  readonly action: 'create' | 'modify' | 'delete';
}

export interface AppliedEdit extends FileChangeRecord {
  readonly action: FileEdit['action'];
}

const logger = createLogger('file-applier');

/**
 * Writes and deletes the files that a model proposed, and keeps each change in the task's history.
 * An edit that fails is told to `warn` and stops no other; one that changes nothing is passed over.
 */
export async function applyEdits(
  taskId: string,
  workspaceDir: string,
  edits: readonly FileEdit[],
  warn = (message: string) => logger.warn(message, { taskId }),
  protectedPaths: readonly string[] = DEFAULT_PROTECTED_PATHS,
): Promise<AppliedEdit[]> {
  const applied: AppliedEdit[] = [];
  for (const edit of edits) {
    try {
      const change = await applyEdit(resolve(workspaceDir), edit, protectedPaths);
      if (!change) continue;
      fileChangeRepo.record(taskId, change);
      applied.push(change);
    } catch (error) {
      warn(`Skipped file edit "${edit.path}": ${messageOf(error)}`);
    }
  }
  return applied;
}

async function applyEdit(
  root: string,
  { path, contents, action }: FileEdit,
  protectedPaths: readonly string[],
): Promise<AppliedEdit | undefined> {
  const file = resolveInWorkspace(root, path);
  const beforeHash = await hashFile(file);
  const isDeletion = action === 'delete';
  const afterHash = isDeletion ? '' : hash('sha256', contents);
  if (isDeletion ? !(await exists(file)) : afterHash === beforeHash) return undefined;
  if (await takesProtected(root, file, protectedPaths)) {
    throw new Error(`"${path}" is protected from changes.`);
  }

  if (isDeletion) await remove(file);
  else await writeFile(file, contents);
  return {
    file: relative(root, file).replaceAll(sep, '/'),
    beforeHash,
    afterHash,
    timestamp: new Date().toISOString(),
    action,
  };
}

async function remove(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true });
  if (await exists(path)) throw new Error(`Filesystem verification failed after deleting ${path}`);
}

/** Writes a whole file, in place of whatever stands at its path or where its folders belong. */
export async function writeFile(path: string, contents: string | Uint8Array): Promise<void> {
  const bytes = Buffer.from(contents);
  const current = await stat(path).catch(() => undefined);
  if (current?.isFile()) await replaceFile(path, bytes);
  else await createFile(path, bytes);
  if ((await hashFile(path)) !== hash('sha256', bytes)) {
    throw new Error(`Filesystem verification failed after writing ${path}`);
  }
}

/** Nothing is removed before the new file is safe on the disk. */
async function createFile(path: string, bytes: Uint8Array): Promise<void> {
  const name = `.${basename(path)}.${process.pid}.${randomUUID()}.tmp`;
  const draft = join(await nearestFolder(dirname(path)), name);
  try {
    await writeNewFile(draft, bytes, { flag: 'wx', flush: true });
    await ensureDir(dirname(path));
    await rm(path, { recursive: true, force: true });
    await rename(draft, path);
  } finally {
    await rm(draft, { force: true });
  }
}

const isFolder = async (path: string): Promise<boolean> =>
  (await stat(path).catch(() => undefined))?.isDirectory() ?? false;

async function nearestFolder(path: string): Promise<string> {
  return (await isFolder(path)) || path === dirname(path) ? path : nearestFolder(dirname(path));
}

/** Makes sure that a folder exists. A file in its way is removed. */
export async function ensureDir(folder: string): Promise<void> {
  try {
    await mkdir(folder, { recursive: true });
  } catch (error) {
    if (!hasCode(error, ['EEXIST', 'ENOTDIR'])) throw error;
    await removeFileAbove(folder);
    await mkdir(folder, { recursive: true });
  }
}

async function removeFileAbove(path: string): Promise<void> {
  if (path === dirname(path) || (await isFolder(path))) return;
  if (await exists(path)) await rm(path);
  else await removeFileAbove(dirname(path));
}
