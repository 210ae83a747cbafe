import { statSync } from 'node:fs';
import { basename, resolve } from 'node:path';

import { IPC_EVENTS } from '#shared/channels';
import { OPENED_FOLDER_WORKFLOW_ID, type Task } from '#shared/records/task';

import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { Id } from '../core/ids';
import { canonicalPathKey } from '../core/paths';
import { taskRepo } from '../database/repos/task-repo';
import { rememberFolder } from '../tasks/folder-service';

/** The project that a folder is opened for. */
interface ProjectLink {
  readonly projectId: string;
  readonly name?: string;
}

/**
 * The task that holds a folder open for its workspace window. The same folder keeps the same task,
 * and so does the same project when its folder moves.
 */
export function openProjectCode(folder: string, link?: ProjectLink): Task {
  const workspaceRoot = resolve(folder);
  if (!statSync(workspaceRoot, { throwIfNoEntry: false })?.isDirectory()) {
    throw new Error('Choose an existing project folder.');
  }
  rememberFolder(workspaceRoot);
  const found = findTask(workspaceRoot, link);
  const task = found ? relink(found, workspaceRoot, link) : createTask(workspaceRoot, link);
  eventBus.publish(IPC_EVENTS.taskUpdated, task);
  return task;
}

function findTask(workspaceRoot: string, link: ProjectLink | undefined): Task | undefined {
  const tasks = taskRepo
    .listBySource('project')
    .sort((one, other) => (one.updatedAt < other.updatedAt ? 1 : -1));
  const key = canonicalPathKey(workspaceRoot);
  return (
    (link && tasks.find(({ projectId }) => projectId === link.projectId)) ??
    tasks.find(
      (task) =>
        task.workspaceRoot &&
        canonicalPathKey(task.workspaceRoot) === key &&
        (!link || !task.projectId),
    )
  );
}

function relink(task: Task, workspaceRoot: string, link: ProjectLink | undefined): Task {
  if (!link) return task;
  const { projectId, name = task.name } = link;
  const isCurrent =
    task.projectId === projectId && task.workspaceRoot === workspaceRoot && task.name === name;
  return isCurrent ? task : (taskRepo.update(task.id, { projectId, workspaceRoot, name }) ?? task);
}

function createTask(workspaceRoot: string, link: ProjectLink | undefined): Task {
  const task = taskRepo.create({
    id: Id.task(),
    name: link?.name ?? (basename(workspaceRoot) || 'Project workspace'),
    description: 'Standalone project opened with Orvane.',
    workflowId: OPENED_FOLDER_WORKFLOW_ID,
    status: 'COMPLETED',
    prompt: 'Standalone project workspace.',
    input: { standaloneProject: true },
    workspaceRoot,
    source: 'project',
    projectId: link?.projectId,
  });
  recordAudit({
    action: 'Standalone Project Opened',
    newValue: { taskId: task.id, workspaceRoot },
  });
  return task;
}
