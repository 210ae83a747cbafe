import { canonicalPathKey } from '../../core/paths';
import { projectRepo } from '../../database/repos/project-repo';
import { type QueuedTask, taskRepo } from '../../database/repos/task-repo';
import { taskWorkspaceDir } from '../../tasks/task-workspace';
import { foldersOverlap, workspaceLockService } from '../../tasks/workspace-lock-service';
import { workerFleetService } from '../../worker-fleet/worker-fleet-service';
import { capabilitiesForWorkflowSnapshot } from '../../worker-fleet/workflow-capabilities';

/** A queued task that can start now. */
export interface ReadyTask {
  readonly id: string;
  readonly workspaceKey: string;
  readonly capabilities: readonly string[];
}

/**
 * The queued tasks that can start, the oldest first. Each is judged when it is asked for, so that it
 * counts what started before it. `dispatched` holds the folders of the tasks that run, by task.
 */
export function* readyTasks(dispatched: ReadonlyMap<string, string>): Generator<ReadyTask> {
  for (const { id, workspaceRoot, projectId } of taskRepo.listQueued()) {
    if (dispatched.has(id) || !isProjectRunning(projectId)) continue;
    const folder = workspaceRoot?.trim() ? workspaceRoot : taskWorkspaceDir(id);
    const workspaceKey = canonicalPathKey(folder);
    if (dispatched.values().some((key) => foldersOverlap(key, workspaceKey))) continue;
    if (workspaceLockService.isLocked(folder)) continue;
    // Without a worker for anything there is none for the others either.
    if (!workerFleetService.canRun([])) return;
    const snapshot = taskRepo.get(id)?.workflowSnapshot ?? '';
    const capabilities = capabilitiesForWorkflowSnapshot(snapshot);
    if (workerFleetService.canRun(capabilities)) yield { id, workspaceKey, capabilities };
  }
}

/** A task of a project that is gone runs as any other. */
function isProjectRunning(projectId: QueuedTask['projectId']): boolean {
  const project = projectId === null ? null : projectRepo.get(projectId);
  return !project || project.status === 'running';
}
