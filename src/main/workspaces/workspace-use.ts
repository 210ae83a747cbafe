import type { Task } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';

import { profileService } from '../core/profiles';
import { fileChangeRepo } from '../database/repos/file-change-repo';
import { projectRepo } from '../database/repos/project-repo';
import { scheduleRepo } from '../database/repos/schedule-repo';
import { taskRepo } from '../database/repos/task-repo';
import { vibeRepo } from '../database/repos/vibe-repo';
import { effectiveWorkspaceDir } from '../tasks/task-workspace';
import { workspaceLockService } from '../tasks/workspace-lock-service';
import { isSameOrInside } from './files/entry-operations';
import { runService } from './run/run-service';
import { terminalService } from './terminal/terminal-service';
import { workspaceWatcher } from './workspace-watcher';

const FINISHED: readonly TaskStatus[] = ['COMPLETED', 'FAILED', 'CANCELLED'];

/** Whether somebody works in a folder now, or will. */
export function isInUse(folder: string, taskId: string): boolean {
  if (workspaceLockService.isLocked(folder) || workspaceWatcher.isWatching(taskId)) return true;
  const used = [
    ...terminalService.folders(),
    ...runService
      .list()
      .filter(({ status }) => status === 'starting' || status === 'running')
      .map((state) => effectiveWorkspaceDir(state.taskId)),
    ...scheduleRepo.listEnabled().map(({ workspaceRoot }) => workspaceRoot),
    ...projectRepo.list().map(({ workspaceRoot }) => workspaceRoot),
  ];
  return used.some((path) => path && isSameOrInside(folder, path));
}

/** All tasks that were given a folder inside the managed ones, such as one of another task. */
export function guestTasks(): Task[] {
  return profileService
    .allWorkspacesDirs()
    .flatMap((folder) => taskRepo.listByWorkspaceRoot(folder));
}

/** Whether all tasks of a folder, its own and its guests, ended before that time and rest since. */
export function isLongOver(
  folder: string,
  task: Task | null,
  guests: readonly Task[],
  cutOff: number,
): boolean {
  const visiting = guests.filter(({ workspaceRoot }) =>
    isSameOrInside(folder, workspaceRoot ?? ''),
  );
  return [...(task ? [task] : []), ...visiting].every(
    ({ id, status, updatedAt }) =>
      FINISHED.includes(status) &&
      // The folder's own time tells nothing of changes further down, or of a chat about them.
      [updatedAt, vibeRepo.list(id).at(-1)?.createdAt, fileChangeRepo.listByTask(id)[0]?.timestamp]
        .filter((time) => time !== undefined)
        .every((time) => Date.parse(time) < cutOff),
  );
}
