import type { Task } from '#shared/records/task';

import { taskQueue } from './task-queue';
import {
  lockOwner,
  WORKSPACE_HOLDING_STATUSES,
  workspaceLockService,
} from '../tasks/workspace-lock-service';

/** Whether a task waits, runs or is paused. */
export function isActive({ status }: Task): boolean {
  return WORKSPACE_HOLDING_STATUSES.includes(status);
}

/**
 * Fails when something still works on the task. That would end later than a new run begins, and
 * write its own result over it.
 */
export function assertNotLive(task: Task): void {
  if (isActive(task)) throw new Error('This task is already running or queued.');
  if (taskQueue.isRunning(task.id)) {
    throw new Error('The last run of this task is still stopping. Try again in a moment.');
  }
  if (workspaceLockService.isHolding(lockOwner.refine(task.id))) {
    throw new Error('This task is being refined. Wait until that is done, then try again.');
  }
}

/** Fails for what only holds a folder open. `purpose` says what the user wanted to do. */
export function assertRunsWorkflows({ source }: Task, purpose: 'continue' | 'retry'): void {
  if (source !== 'project') return;
  throw new Error(
    `IDE workspaces do not run workflows. Create or select a workflow task to ${purpose}.`,
  );
}
