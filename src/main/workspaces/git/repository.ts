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
  return existsSync(cloned) ? cloned : workspace;
}

/** The repositories of a workspace; where there is none, the folder in which one would be made. */
export async function listRepositories(taskId: string): Promise<readonly GitRepository[]> {
  const workspace = effectiveWorkspaceDir(taskId);
  const name = basename(workspace) || 'workspace';
  const entries = await readdir(workspace, { withFileTypes: true }).catch(() => []);
  const folders = entries.filter((entry) => entry.isDirectory()).map((entry) => entry.name);
  const found = folders
    .filter((folder) => !folder.startsWith('.') && !SKIPPED.has(folder))
    .filter((folder) => holdsRepository(join(workspace, folder)))
    .sort((one, other) => one.localeCompare(other))
    .map((folder) => ({ path: folder, name: folder }));
  if (holdsRepository(workspace)) return [{ path: '', name }, ...found];
  if (found.length > 0) return found;
  return [{ path: folders.includes('repo') ? 'repo' : '', name }];
}
