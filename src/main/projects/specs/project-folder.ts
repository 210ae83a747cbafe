import { existsSync } from 'node:fs';
import { mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join, resolve } from 'node:path';

import { hasCode } from '#node/files/replace-file';
import { projectFolderSlug } from '#shared/projects/file-slug';
import type { ProjectFolderInspection } from '#shared/projects/project-folder';
import type { Project } from '#shared/records/project';

import { canonicalPathKey } from '../../core/paths';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { SPECS_DIR, SPECS_README, SPECS_README_CONTENT } from '../texts/spec-files';

/** The path that somebody wrote. One that isn't whole would lie wherever Orvane was started. */
export function wholePath(written: string): string {
  const path = written.trim().replace(/^~(?=$|[\\/])/, () => homedir());
  if (isAbsolute(path)) return resolve(path);
  throw new Error(`"${written}" is not a whole path. Begin it with "~" or "${resolve('/')}".`);
}

/** Looks at a folder that somebody wants to make a project of. `forProjectId` is no other project. */
export async function inspectProjectFolder(
  folder: string,
  forProjectId?: string,
): Promise<ProjectFolderInspection> {
  const path = wholePath(folder);
  const projectName = ownerOf(path, forProjectId);
  const found = await stat(path).catch((error: unknown) => {
    if (!hasCode(error, ['ENOENT', 'ENOTDIR'])) throw error;
  });
  const isDirectory = found?.isDirectory() ?? false;
  const names = isDirectory ? await readdir(path) : [];
  return {
    path,
    exists: found !== undefined,
    isDirectory,
    empty: names.every((name) => name === '.DS_Store'),
    hasSpecs: names.includes(SPECS_DIR),
    projectName,
  };
}

export const missingFolder = (path: string): string => `The project folder is missing: ${path}`;

/** A disk may be unplugged: whoever made the folder anew would lose what was built in the real one. */
export function refuseMissing(path: string): void {
  if (existsSync(path)) return;
  throw new Error(`${missingFolder(path)}. Restore or reconnect it, then try again.`);
}

/** The same for the specs, which may lie on another branch. */
export function refuseMissingSpecs({ id, workspaceRoot }: Project): void {
  refuseMissing(workspaceRoot);
  const path = join(workspaceRoot, SPECS_DIR);
  if (existsSync(path) || projectSpecRepo.listByProject(id).length === 0) return;
  throw new Error(
    `The folder of the specs is missing: ${path}. Restore it or switch to a branch that has it. To start afresh, add a new spec.`,
  );
}

function ownerOf(path: string, forProjectId: string | undefined): string | null {
  const key = canonicalPathKey(path);
  const owner = projectRepo
    .list()
    .find(
      ({ id, workspaceRoot }) => id !== forProjectId && canonicalPathKey(workspaceRoot) === key,
    );
  return owner?.name ?? null;
}

export function refuseOwned({ path, projectName }: ProjectFolderInspection): void {
  if (projectName === null) return;
  throw new Error(`"${path}" already belongs to the project "${projectName}".`);
}

/** Gives a folder what every project has. A folder that it made and cannot complete goes again. */
export async function prepareProjectFolder(
  root: string,
  { adoptExisting, forProjectId }: { adoptExisting: boolean; forProjectId?: string },
): Promise<{ readonly createdRoot: boolean }> {
  const folder = await inspectProjectFolder(root, forProjectId);
  const { path, exists, isDirectory, empty } = folder;
  if (exists && !isDirectory) {
    throw new Error(`"${path}" is a file, not a folder. Choose another location.`);
  }
  refuseOwned(folder);
  if (!empty && !adoptExisting) {
    throw new Error(
      `"${path}" already contains files. Choose "Use this existing folder" to turn it into a project, or pick another location.`,
    );
  }
  try {
    await mkdir(join(path, SPECS_DIR), { recursive: true });
    await writeFile(join(path, SPECS_DIR, SPECS_README), SPECS_README_CONTENT, {
      flag: 'wx',
    }).catch((error: unknown) => {
      if (!hasCode(error, ['EEXIST'])) throw error;
    });
  } catch (error) {
    if (!exists) await removeFolder(path);
    throw error;
  }
  return { createdRoot: !exists };
}

export const removeFolder = (path: string): Promise<void> =>
  rm(path, { recursive: true, force: true }).catch(() => {});

/** A folder for a new project that nothing has the name of yet. */
export function uniqueWorkspaceRoot(name: string, location?: string): string {
  const base = location?.trim() ? wholePath(location) : join(homedir(), 'projects');
  const slug = projectFolderSlug(name);
  let candidate = join(base, slug);
  for (let number = 2; existsSync(candidate); number++) candidate = join(base, `${slug}-${number}`);
  return candidate;
}
