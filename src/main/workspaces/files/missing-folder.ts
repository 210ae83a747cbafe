import { stat } from 'node:fs/promises';

import { effectiveWorkspaceDir, taskWorkspaceDir } from '../../tasks/task-workspace';

/**
 * A folder that the user chose may have been moved, or its disk taken out. Made anew, it would take
 * what is saved away from where the user looks for it.
 */
export async function refuseMissingFolder(taskId: string): Promise<void> {
  const folder = effectiveWorkspaceDir(taskId);
  const found = await stat(folder).catch(() => undefined);
  if (found?.isDirectory() || folder === taskWorkspaceDir(taskId)) return;
  throw new Error(`The folder "${folder}" is not there any more. Put it back, then try again.`);
}
