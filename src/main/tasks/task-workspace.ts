import { join } from 'node:path';

import { profileService } from '../core/profiles';
import { taskRepo } from '../database/repos/task-repo';

/** Where a task works unless it was given a folder. */
export function taskWorkspaceDir(taskId: string): string {
  return join(profileService.workspacesDir(), `task-${taskId}`);
}

/** The folder that a task works in, which need not exist yet. */
export function effectiveWorkspaceDir(taskId: string): string {
  const chosen = taskRepo.get(taskId)?.workspaceRoot;
  return chosen?.trim() ? chosen : taskWorkspaceDir(taskId);
}
