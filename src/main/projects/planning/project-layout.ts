/*
 * Gathers a project's name, Java base package and file paths. The folder is read and the package
 * detected side by side, and paths below `specs/` are left out, so that specs do not count as
 * files of the application.
 */
import type { Project } from '#shared/records/project';

import { folderReader } from '../../workers/folder-reader';
import type { ProjectLayout } from '../texts/implementation-files';
import { detectJavaBasePackage } from '../texts/java-package';

/** What new specs have to know of the files that a project has. */
export async function readProjectLayout({
  name,
  workspaceRoot: root,
}: Project): Promise<ProjectLayout & { readonly files: readonly string[] }> {
  const [state, javaPackage] = await Promise.all([
    folderReader(root).call('outputState', { root }),
    detectJavaBasePackage(root),
  ]);
  const files = [...state.keys()].filter((path) => !path.startsWith('specs/'));
  return { projectName: name, javaPackage, files };
}
