import { CONCURRENCY } from '#shared/engine-defaults';

import { canonicalPathKey } from '../../core/paths';
import { projectRepo } from '../../database/repos/project-repo';
import type { QueuedTask } from '../../database/repos/task-repo';
import { describeHolder } from '../../tasks/folder-holder';
import { taskWorkspaceDir } from '../../tasks/task-workspace';
import {
  foldersOverlap,
  lockOwner,
  workspaceLockService,
} from '../../tasks/workspace-lock-service';

/** Says what a queued task waits for. `dispatched` holds the folders of the tasks that run, by task. */
export function waitingReason(
  { id, workspaceRoot, projectId }: QueuedTask,
  dispatched: ReadonlyMap<string, string>,
  isFull: boolean,
): string {
  const project = projectId === null ? null : projectRepo.get(projectId);
  if (project && project.status !== 'running') {
    return `Waits until the project "${project.name}" runs.`;
  }
  const folder = workspaceRoot?.trim() ? workspaceRoot : taskWorkspaceDir(id);
  const key = canonicalPathKey(folder);
  const other = dispatched.entries().find(([, taken]) => foldersOverlap(taken, key))?.[0];
  const holder = other ? lockOwner.workflow(other) : workspaceLockService.holder(folder);
  if (holder) return `Waits for its folder: ${describeHolder(holder)} is using it.`;
  return isFull
    ? `Waits for a free place: ${CONCURRENCY.maxConcurrentTasks} tasks are at work.`
    : 'Waits for a worker that can run it.';
}
