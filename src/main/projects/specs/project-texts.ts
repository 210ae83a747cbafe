import { readFile } from 'node:fs/promises';

import type { Project, ProjectSpec } from '#shared/records/project';

import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { resolveInWorkspace } from '../../security/path-guard';
import type { SkillDocument } from '../texts/completion-contract';

type Root = Pick<Project, 'workspaceRoot'>;

export const specPath = ({ workspaceRoot }: Root, fileName: string): string =>
  resolveInWorkspace(workspaceRoot, fileName);

/** The text of a spec or skill, or null when its file is missing. */
export async function readDocument(project: Root, fileName: string): Promise<string | null> {
  return readFile(specPath(project, fileName), 'utf8').catch((error: unknown) => {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return null;
    throw error;
  });
}

/** What every build of the project is given. A file that cannot be read has no text. */
export async function readSkillDocuments(project: Project): Promise<SkillDocument[]> {
  const skills = projectSpecRepo.listByProject(project.id, 'skill');
  return Promise.all(
    skills.map(async ({ title, fileName }: ProjectSpec) => ({
      title,
      fileName,
      content: (await readDocument(project, fileName).catch(() => null)) ?? '',
    })),
  );
}
