import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';

import { holdsRepository } from '#node/git/repository';
import type { GitRepository } from '#shared/records/git';
import { SKIPPED_FOLDERS } from '#shared/skipped-folders';

import { resolveInWorkspace } from '../../security/path-guard';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';

const SKIPPED: ReadonlySet<string> = new Set(SKIPPED_FOLDERS);

/** The folder that the user means by a repository's path in a workspace. */
export function repositoryFolder(taskId: string, repoPath = ''): string {
  const workspace = effectiveWorkspaceDir(taskId);
  if (repoPath) return resolveInWorkspace(workspace, repoPath);
  const cloned = join(workspace, 'repo');
  return existsSync(cloned) && !holdsRepository(workspace) ? cloned : workspace;
}

/** Whether a folder is a repository, or one lies right in it. */
export async function holdsRepositories(folder: string): Promise<boolean> {
  return holdsRepository(folder) || (await repositoriesIn(folder)).length > 0;
}

/** The repositories of a workspace; where there is none, the folder in which one would be made. */
export async function listRepositories(taskId: string): Promise<readonly GitRepository[]> {
  const workspace = effectiveWorkspaceDir(taskId);
  const name = basename(workspace) || 'workspace';
  const found = (await repositoriesIn(workspace)).map((folder) => ({ path: folder, name: folder }));
  if (holdsRepository(workspace)) return [{ path: '', name }, ...found];
  if (found.length > 0) return found;
  return [{ path: existsSync(join(workspace, 'repo')) ? 'repo' : '', name }];
}

/** The names of the folders right in this one that are repositories. */
export async function repositoriesIn(workspace: string): Promise<string[]> {
  const entries = await readdir(workspace, { withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isDirectory())
    .map((entry) => entry.name)
    .filter((folder) => !folder.startsWith('.') && !SKIPPED.has(folder))
    .filter((folder) => holdsRepository(join(workspace, folder)))
    .sort((one, other) => one.localeCompare(other));
}
