import { join } from 'node:path';

import { profileService } from '../core/profiles';
import { taskService } from './task-service';

/** The folder that a task works in. */
export function effectiveWorkspaceDir(taskId: string): string {
  const chosen = taskService.get(taskId)?.workspaceRoot;
  return chosen?.trim() ? chosen : join(profileService.workspacesDir(), `task-${taskId}`);
}
