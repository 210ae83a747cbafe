/*
 * Finds and deletes the folders made for tasks. The two halves run at different times: the names
 * are read while the task rows still exist, and the folders are removed after those rows are gone.
 * Trouble with one folder is logged and counted, and does not stop the rest.
 */
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename } from 'node:path';

import { counted } from '#shared/text/counted';

import { createLogger } from '../core/logger';
import { profileService } from '../core/profiles';
import { getRawDb } from '../database/client';
import { projectRepo } from '../database/repos/project-repo';
import { scheduleRepo } from '../database/repos/schedule-repo';
import { resolveWithin } from '../security/path-guard';
import { isSameOrInside } from '../workspaces/files/entry-operations';

const log = createLogger('data-clearing');

/** The names of the folders that Orvane made for tasks which were given none. */
export function managedWorkspaces(): string[] {
  try {
    // A null, empty or blank workspace_root means that the task was given no folder. Id 7 yields
    // the name task-7.
    return getRawDb()
      .prepare(`SELECT id FROM tasks WHERE trim(coalesce(workspace_root, '')) = ''`)
      .all()
      .map((row) => `task-${String(row['id'])}`);
  } catch (error) {
    log.warn('Could not list Orvane-managed task workspaces; none will be removed.', { error });
    return [];
  }
}

/** A folder in which a project or a schedule works stays: the user chose it for them. */
export async function removeWorkspaces(names: readonly string[]) {
  const roots = profileService.allWorkspacesDirs();
  // Read at the time of removal: if projects were cleared in the same run, their rows are gone and
  // no longer hold a folder.
  const chosen = [...projectRepo.list(), ...scheduleRepo.list()].map(
    ({ workspaceRoot }) => workspaceRoot,
  );
  let removed = 0;
  let failed = 0;
  let kept = 0;
  // Every name is tried under every root, as a name does not tell where its folder lies: 2 roots
  // and 3 names make 6 checks, and those without a folder are skipped.
  for (const [root, name] of roots.flatMap((each) => names.map((one) => [each, one] as const))) {
    const folder = resolveInside(root, name);
    if (!folder || !existsSync(folder)) continue;
    if (chosen.some((path) => path && isSameOrInside(folder, path))) {
      kept++;
      continue;
    }
    try {
      // Without `force`, a folder that vanishes after the check counts as failed. The retries help
      // with files that are briefly locked.
      await rm(folder, { recursive: true, maxRetries: 3 });
      removed++;
    } catch (error) {
      failed++;
      log.warn('Could not remove a task workspace.', { folder, error });
    }
  }
  const failures: string[] = [];
  if (failed > 0) {
    failures.push(`${count(failed)} could not be deleted — they may be open in another program.`);
  }
  if (kept > 0) failures.push(`${count(kept)} stayed, because a project or a schedule uses them.`);
  return { removed, failures };
}

const count = (folders: number): string => counted(folders, 'task workspace folder');

function resolveInside(root: string, name: string): string | undefined {
  try {
    const folder = resolveWithin(root, name);
    // The name must be one plain folder directly in the root. An id of a/b would give task-a/b,
    // whose last part is b, so it is refused.
    if (basename(folder) === name) return folder;
  } catch {
    // Told below.
  }
  log.warn('Refusing to remove a workspace path outside the workspaces root.', { name });
  return undefined;
}
