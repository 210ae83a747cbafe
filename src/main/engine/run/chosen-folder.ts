import { projectRepo } from '../../database/repos/project-repo';
import { isWithinWorkspaces, resolveInWorkspace } from '../../security/path-guard';
import { folderService } from '../../tasks/folder-service';

/**
 * Fails for a folder that the user never chose to work in. Its name may come from data that somebody
 * else wrote, and agents are going to change what is in it.
 */
export function assertChosenFolder(folder: string, workspaceDir: string): void {
  const isChosen =
    isWithinWorkspaces(folder) ||
    isWithin(workspaceDir, folder) ||
    folderService.recent().some(({ path }) => isWithin(path, folder)) ||
    projectRepo.list().some(({ workspaceRoot }) => isWithin(workspaceRoot, folder));
  if (isChosen) return;
  throw new Error(
    `This step may not work in "${folder}", since you never opened that folder in Orvane. Open it once, then run the task again.`,
  );
}

function isWithin(root: string, folder: string): boolean {
  try {
    resolveInWorkspace(root, folder);
    return true;
  } catch {
    return false;
  }
}
