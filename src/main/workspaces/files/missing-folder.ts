import { stat } from 'node:fs/promises';

import { effectiveWorkspaceDir, taskWorkspaceDir } from '../../tasks/task-workspace';

/**
 * The folder that the user chose for a task, if it is not there: moved, say, or its disk taken out.
 * A folder of the task's own is made when it is needed, and never missing.
 */
export async function missingFolder(taskId: string): Promise<string | undefined> {
  const folder = effectiveWorkspaceDir(taskId);
  const found = await stat(folder).catch(() => undefined);
  return found?.isDirectory() || folder === taskWorkspaceDir(taskId) ? undefined : folder;
}

/** Made anew, the folder would take what is saved away from where the user looks for it. */
export async function refuseMissingFolder(taskId: string): Promise<void> {
  const folder = await missingFolder(taskId);
  if (folder === undefined) return;
  throw new Error(`The folder "${folder}" is not there any more. Put it back, then try again.`);
}
