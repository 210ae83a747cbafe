import { existsSync, statSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';

import { createLogger } from '../core/logger';
import { profileService } from '../core/profiles';
import { auditRepo } from '../database/repos/audit-repo';
import { metricsRepo } from '../database/repos/metrics-repo';
import { taskRepo } from '../database/repos/task-repo';
import { getSettings } from '../settings/settings';
import { workspaceLockService } from '../tasks/workspace-lock-service';
import { hasFileNewerThan } from './files/folder-scans';
import { guestTasks, isInUse, isLongOver } from './workspace-use';

const DAY_MS = 86_400_000;
const INTERVAL_MS = DAY_MS;
const FOLDER_PREFIX = 'task-';
/** People may keep the workspaces among their own folders, where `task-manager` is no task's. */
const TASK_ID = /^TK\d{12}$/;

const logger = createLogger('workspace-cleanup');

let timer: NodeJS.Timeout | undefined;
let isRunning = false;

/**
 * Removes what nobody needs any longer, once at start and then every day: old figures and audit
 * records, and the workspaces of tasks that ended long ago. Folders of the user's own choice and
 * task records stay.
 */
export const workspaceCleanupService = {
  start(): void {
    run().catch(warn('Workspace cleanup failed on startup'));
    clearInterval(timer);
    timer = setInterval(() => run().catch(warn('Workspace cleanup failed')), INTERVAL_MS).unref();
  },

  /** Lets a cleanup that has begun come to its end. */
  stop(): void {
    clearInterval(timer);
    timer = undefined;
  },
};

const warn = (message: string) => (error: unknown) => logger.warn(message, { error });

/** Exported for its tests. */
export async function run(): Promise<void> {
  if (isRunning) {
    logger.debug('Workspace cleanup skipped because a previous run is still active.');
    return;
  }
  isRunning = true;
  try {
    const { logRetentionDays, workspaceRetentionDays } = getSettings();
    pruneRecords(logRetentionDays || 90);
    for (const workspaces of profileService.allWorkspacesDirs()) {
      await removeOldWorkspaces(workspaces, (workspaceRetentionDays || 30) * DAY_MS);
    }
  } finally {
    isRunning = false;
  }
}

function pruneRecords(days: number): void {
  try {
    const metrics = metricsRepo.pruneOlderThan(days);
    const audit = auditRepo.pruneOlderThan(days);
    if (metrics + audit === 0) return;
    logger.info(
      `DB cleanup: pruned ${metrics} metric rows and ${audit} audit rows older than ${days} days.`,
    );
  } catch (error) {
    logger.warn('DB cleanup failed', { error });
  }
}

async function removeOldWorkspaces(workspaces: string, retentionMs: number): Promise<void> {
  if (!existsSync(workspaces)) return;
  const cutOff = Date.now() - retentionMs;
  const knowsOldTasks = databaseBirth() < cutOff;
  const guests = guestTasks();
  let removed = 0;
  let kept = 0;
  let entries;
  try {
    entries = await readdir(workspaces, { withFileTypes: true });
  } catch (error) {
    logger.warn('Workspace cleanup: could not read workspaces dir', { error });
    return;
  }
  for (const entry of entries) {
    if (!entry.isDirectory() || !entry.name.startsWith(FOLDER_PREFIX)) continue;
    const folder = join(workspaces, entry.name);
    const changedAt = statSync(folder, { throwIfNoEntry: false })?.mtimeMs;
    if (changedAt === undefined) continue;
    const taskId = entry.name.slice(FOLDER_PREFIX.length);
    const task = taskRepo.get(taskId);
    const seemsOld =
      changedAt < cutOff &&
      (task !== null || (knowsOldTasks && TASK_ID.test(taskId))) &&
      isLongOver(folder, task, guests, cutOff);
    // People go on in an editor or a terminal of their own. Whether somebody works there is asked last.
    const isOld = seemsOld && !(await hasFileNewerThan(folder, cutOff).catch(() => true));
    if (!isOld || isInUse(folder, taskId)) {
      kept++;
    } else if (await remove(folder, entry.name, task?.status ?? 'orphaned')) {
      removed++;
    }
  }
  if (removed + kept > 0) {
    logger.info(`Workspace cleanup complete: ${removed} removed, ${kept} kept.`);
  }
}

/**
 * When the open database came to be. A new one, after a damaged one or from a backup, knows nothing
 * of the tasks whose folders it finds: they are no orphans.
 */
function databaseBirth(): number {
  const file = statSync(profileService.databaseFile(), { throwIfNoEntry: false });
  // Some file systems do not tell.
  return file?.birthtimeMs || Infinity;
}

async function remove(folder: string, name: string, status: string): Promise<boolean> {
  // Nobody may begin to work in it now.
  const release = workspaceLockService.acquire(folder, `cleanup:${name}`);
  try {
    await rm(folder, { recursive: true, force: true, maxRetries: 3 });
    logger.info(`Workspace cleanup: removed "${name}" (${status})`);
    return true;
  } catch (error) {
    logger.warn(`Workspace cleanup: failed to remove "${name}"`, { error });
    return false;
  } finally {
    release();
  }
}
