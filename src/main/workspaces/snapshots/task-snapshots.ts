import { mkdir } from 'node:fs/promises';

import { openRepository } from '#node/git/repository';
import { splitPolicyList } from '#shared/agent/policy';
import { messageOf } from '#shared/errors';
import type { GitDiff, GitRestoreOutcome, GitSnapshotOutcome } from '#shared/records/git';

import { recordAudit } from '../../audit/audit';
import { taskRepo } from '../../database/repos/task-repo';
import { getAgenticPolicyForProvider } from '../../policy/stored-policies';
import { resolveInWorkspace } from '../../security/path-guard';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import { vibeMemoryService } from '../../tasks/vibe-memory-service';
import { lockOwner, workspaceLockService } from '../../tasks/workspace-lock-service';
import { refuseMissingFolder } from '../files/missing-folder';
import { initRepository } from '../git/commits';
import { holdsRepositories } from '../git/repository';
import {
  compareWithSnapshot,
  countCommitsSince,
  restoreSnapshot,
  takeSnapshot,
} from './workspace-snapshots';

interface SnapshotRequest {
  /** A folder below the workspace, in place of all of it. */
  readonly repoPath?: string;
  /** Files that have to be in it. */
  readonly files?: readonly string[];
  /** The agent whose policy tells what is protected. Without one it is that of the task. */
  readonly providerId?: string;
}

/** The way back from what agents and replacements do in the workspace of a task. */
export const taskSnapshots = {
  /** Answers, and never fails: what comes next may go on without a way back, once that is told. */
  async take(
    taskId: string,
    { repoPath, files = [], providerId }: SnapshotRequest = {},
  ): Promise<GitSnapshotOutcome> {
    const folder = folderOf(taskId, repoPath);
    try {
      await refuseMissingFolder(taskId);
      await mkdir(folder, { recursive: true });
      if (!(await holdsRepositories(folder))) await initRepository(openRepository(folder), folder);
      const { id, files: kept } = await takeSnapshot(folder, protectedPaths(taskId, providerId));
      const missing = files.filter((file) => !kept.has(file));
      return { success: true, commit: id, ...(missing.length > 0 && { missing }) };
    } catch (error) {
      return { success: false, error: messageOf(error) };
    }
  },

  /** What has changed since in a file, whose path is that in the workspace. */
  compare(taskId: string, commit: string, path: string): Promise<GitDiff> {
    const folder = folderOf(taskId);
    resolveInWorkspace(folder, path);
    return compareWithSnapshot(folder, commit, path);
  },

  commitsSince: (taskId: string, commit: string): Promise<number> =>
    countCommitsSince(folderOf(taskId), commit),

  /** With a path, that file alone. */
  async restore(
    taskId: string,
    commit: string,
    repoPath?: string,
    path?: string,
  ): Promise<GitRestoreOutcome> {
    const folder = folderOf(taskId, repoPath);
    let unlock = () => {};
    try {
      unlock = workspaceLockService.acquire(folder, lockOwner.vibe(taskId));
      await refuseMissingFolder(taskId);
      const { takenAt, ...restored } = await restoreSnapshot(
        folder,
        commit,
        protectedPaths(taskId),
        path,
      );
      if (path === undefined)
        vibeMemoryService.recordUndo(taskId, takenAt, commit, restored.before);
      recordAudit({ action: 'Workspace Snapshot Restored', newValue: { taskId, commit, path } });
      return { success: true, ...restored };
    } catch (error) {
      return { success: false, error: messageOf(error) };
    } finally {
      unlock();
    }
  },
};

function folderOf(taskId: string, repoPath?: string): string {
  const workspace = effectiveWorkspaceDir(taskId);
  return repoPath ? resolveInWorkspace(workspace, repoPath) : workspace;
}

const protectedPaths = (taskId: string, providerId?: string): string[] =>
  splitPolicyList(
    getAgenticPolicyForProvider(providerId ?? taskRepo.get(taskId)?.providerId ?? undefined)
      .protectedPaths,
  );
