/*
 * Finds or creates the task that stands for a project folder. The folder is made absolute and
 * checked first, then compared with earlier project tasks by its canonical key, and only a folder
 * without a match gets a new task and an audit entry.
 */
import { statSync } from 'node:fs';
import { basename, resolve } from 'node:path';

import { IPC_EVENTS } from '#shared/channels';
import type { Task } from '#shared/records/task';

import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { Id } from '../core/ids';
import { canonicalPathKey } from '../core/paths';
import { taskRepo } from '../database/repos/task-repo';

/** The task that holds a folder open for its workspace window. The same folder keeps the same task. */
export function openProjectCode(folder: string): Task {
  const workspaceRoot = resolve(folder);
  // With `throwIfNoEntry` off, a missing path gives undefined, so it ends in the same message as a
  // path to a file.
  if (!statSync(workspaceRoot, { throwIfNoEntry: false })?.isDirectory()) {
    throw new Error('Choose an existing project folder.');
  }
  const task = taskOf(workspaceRoot) ?? createTask(workspaceRoot);
  // Published for a task that was found as well as for a new one.
  eventBus.publish(IPC_EVENTS.taskUpdated, task);
  return task;
}

function taskOf(workspaceRoot: string): Task | undefined {
  const key = canonicalPathKey(workspaceRoot);
  return taskRepo
    .listBySource('project')
    .sort((one, other) => (one.updatedAt < other.updatedAt ? 1 : -1))
    .find((task) => task.workspaceRoot && canonicalPathKey(task.workspaceRoot) === key);
}

function createTask(workspaceRoot: string): Task {
  const task = taskRepo.create({
    id: Id.task(),
    name: basename(workspaceRoot) || 'Project workspace',
    description: 'Standalone project opened with Orvane.',
    workflowId: 'standalone-project',
    status: 'COMPLETED',
    prompt: 'Standalone project workspace.',
    input: { standaloneProject: true },
    workspaceRoot,
    source: 'project',
  });
  recordAudit({
    action: 'Standalone Project Opened',
    newValue: { taskId: task.id, workspaceRoot },
  });
  return task;
}
