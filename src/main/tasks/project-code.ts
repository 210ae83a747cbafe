import { statSync } from 'node:fs';
import { basename, resolve } from 'node:path';

import { IPC_EVENTS } from '#shared/channels';

import { recordAudit } from '../core/audit';
import { eventBus } from '../core/event-bus';
import { Id } from '../core/ids';
import { canonicalPathKey } from '../core/paths';
import { getDb, now } from '../database/client';
import { tasks } from '../database/schema/tasks';
import type { RecordOf } from '../database/table';

/** The task that holds a folder open for its workspace window. The same folder keeps the same task. */
export function openProjectCode(folder: string): RecordOf<typeof tasks> {
  const workspaceRoot = resolve(folder);
  if (!statSync(workspaceRoot, { throwIfNoEntry: false })?.isDirectory()) {
    throw new Error('Choose an existing project folder.');
  }
  const task = taskOf(workspaceRoot) ?? createTask(workspaceRoot);
  eventBus.publish(IPC_EVENTS.taskUpdated, task);
  return task;
}

function taskOf(workspaceRoot: string): RecordOf<typeof tasks> | undefined {
  const key = canonicalPathKey(workspaceRoot);
  return getDb()
    .list(tasks, { where: { source: 'project' }, order: ['updatedAt desc'] })
    .find((task) => task.workspaceRoot && canonicalPathKey(task.workspaceRoot) === key);
}

function createTask(workspaceRoot: string): RecordOf<typeof tasks> {
  const createdAt = now();
  const task = getDb().insert(tasks, {
    id: Id.task(),
    name: basename(workspaceRoot) || 'Project workspace',
    description: 'Standalone project opened with Orvane.',
    workflowId: 'standalone-project',
    status: 'COMPLETED',
    prompt: 'Standalone project workspace.',
    inputJson: JSON.stringify({ standaloneProject: true }),
    workspaceRoot,
    source: 'project',
    createdAt,
    updatedAt: createdAt,
  });
  recordAudit({
    action: 'Standalone Project Opened',
    newValue: { taskId: task.id, workspaceRoot },
  });
  return task;
}
