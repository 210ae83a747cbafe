import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { profileService } from '../core/profiles';
import { taskRepo } from '../database/repos/task-repo';

/** Where a task works unless it was given a folder. It stays where it is when others move. */
export function taskWorkspaceDir(taskId: string): string {
  const name = `task-${taskId}`;
  const [current = '', ...earlier] = profileService
    .allWorkspacesDirs()
    .map((folder) => join(folder, name));
  if (earlier.length === 0 || existsSync(current)) return current;
  return earlier.find((folder) => existsSync(folder)) ?? current;
}

/** The folder that a task works in, which need not exist yet. */
export function effectiveWorkspaceDir(taskId: string): string {
  const chosen = taskRepo.get(taskId)?.workspaceRoot;
  return chosen?.trim() ? chosen : taskWorkspaceDir(taskId);
}
