import { access, constants, rm } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import { specFileSlug } from '#shared/projects/file-slug';
import type { Project } from '#shared/records/project';

import { createTurns } from '../../core/turns';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { nearestExistingAncestor } from '../../security/path-guard';
import { prepareProjectFolder, removeFolder, uniqueWorkspaceRoot } from '../specs/project-folder';
import { numberedName } from '../specs/renumber-spec-files';
import { syncFromDisk } from '../specs/spec-sync';
import type { GeneratedProjectPlan } from '../texts/generated-plan';
import { SPECS_DIR } from '../texts/spec-files';
import { writeGeneratedSkills } from './generated-skills';

interface Place {
  /** The folder in which the project gets its own. */
  readonly location: string | undefined;
  readonly agent: Pick<Project, 'agentProviderId' | 'agentModel'>;
  readonly signal: AbortSignal;
}

/** Fails when no project can be made at a location. Who plans one for minutes wants to know before. */
export async function assertCreatable(location: string | undefined): Promise<void> {
  const parent = dirname(uniqueWorkspaceRoot('project', location));
  // Below a file there is no place for anything.
  const found = `${nearestExistingAncestor(parent) ?? parent}${sep}`;
  await access(found, constants.W_OK).catch(() => {
    throw new Error(`No folder can be created in "${parent}". Choose another location.`);
  });
}

/** Two plans of the same name get no folder together. */
const inFolderTurn = createTurns();

/**
 * Writes the files of a plan, and then makes the project: nobody sees half of one. When anything
 * fails, all of it goes again.
 */
export async function createPlannedProject(
  { name, description, rules, specs, skills }: GeneratedProjectPlan,
  { location, agent, signal }: Place,
): Promise<Project> {
  const { workspaceRoot, createdRoot } = await inFolderTurn('folders', async () => {
    const root = uniqueWorkspaceRoot(name, location);
    const prepared = await prepareProjectFolder(root, { adoptExisting: false });
    return { workspaceRoot: root, ...prepared };
  });
  let project: Project | undefined;
  try {
    for (const [place, { title, content }] of specs.entries()) {
      signal.throwIfAborted();
      const plainName = `${SPECS_DIR}/${specFileSlug(title, 'spec')}.md`;
      const fileName = numberedName(plainName, place + 1, specs.length);
      await replaceFile(join(workspaceRoot, fileName), `${content.trimEnd()}\n`);
    }
    signal.throwIfAborted();
    await writeGeneratedSkills(workspaceRoot, skills);
    signal.throwIfAborted();
    project = projectRepo.create({ name, description, workspaceRoot, aiRules: rules, ...agent });
    await syncFromDisk(project.id);
    if (projectSpecRepo.listByProject(project.id).length < specs.length) {
      throw new Error(`The specs could not be read from ${workspaceRoot}.`);
    }
    return project;
  } catch (error) {
    if (project) projectRepo.remove(project.id);
    if (createdRoot) await removeFolder(workspaceRoot);
    else await rm(join(workspaceRoot, SPECS_DIR), { recursive: true, force: true }).catch(() => {});
    throw error;
  }
}
