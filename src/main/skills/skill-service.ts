/*
 * Carries out the skill actions that need the desktop: the trash, the file manager, and the
 * dialogs for import and export. Each action first turns the caller's location into a workspace
 * folder, or null, with `skillWorkspace`, and passes that on to `skillRegistry`. Since this comes
 * before any dialog, a project or task that is gone fails before the user is asked for a file.
 */
import { join } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import { SKILL_FILE } from '#shared/skills/skill-file';
import type { SkillImport, SkillScope } from '#shared/skills/skill-summary';

import { desktop } from '../../desktop/desktop';
import { dialogParent } from '../core/dialog-parent';
import { projectRepo } from '../database/repos/project-repo';
import { taskRepo } from '../database/repos/task-repo';
import { effectiveWorkspaceDir } from '../tasks/task-workspace';
import { SkillError } from './skill-error';
import { skillRegistry } from './skill-registry';

/** Where a screen looks at skills from. Without either, it sees those that are there for all. */
export interface SkillLocation {
  readonly projectId?: string | undefined;
  readonly taskId?: string | undefined;
}

/** What people do with skills that needs the desktop. */
export const skillService = {
  // The registry settles which folder goes, and gets the move to the trash as a callback. An error
  // from `skillWorkspace` is thrown at the call itself, not through the promise, as this method is
  // not async.
  remove: (id: string, location: SkillLocation): Promise<void> =>
    skillRegistry.remove(id, skillWorkspace(location), (folder) =>
      desktop().system.moveToTrash(folder),
    ),

  reveal(id: string, location: SkillLocation): Promise<void> {
    const { dir } = skillRegistry.detail(id, skillWorkspace(location));
    return desktop().system.revealFile(join(dir, SKILL_FILE));
  },

  async importWithDialog(
    kind: 'folder' | 'archive',
    scope: SkillScope,
    location: SkillLocation,
  ): Promise<SkillImport & { readonly canceled: boolean }> {
    const workspaceRoot = skillWorkspace(location);
    const [source] = await desktop().dialogs.open(
      kind === 'folder'
        ? { title: 'Import skills from a folder', choose: 'folder' }
        : {
            title: 'Import a skill archive',
            choose: 'files',
            filters: [{ name: 'Skill archive', extensions: ['zip', 'skill'] }],
          },
      dialogParent(),
    );
    // An empty answer from the dialog counts as cancelled. The empty lists give callers the same
    // shape as a finished import.
    if (!source) return { imported: [], skipped: [], canceled: true };
    const result = await skillRegistry.importFrom(source, scope, workspaceRoot);
    return { ...result, canceled: false };
  },

  /** Makes a skill that can be edited of one that cannot, or that belongs elsewhere. */
  copyTo(id: string, scope: SkillScope, location: SkillLocation): Promise<SkillImport> {
    const workspaceRoot = skillWorkspace(location);
    // A copy is an import from the skill's own folder. The same workspace serves to find the skill
    // and to import it.
    const { dir } = skillRegistry.detail(id, workspaceRoot);
    return skillRegistry.importFrom(dir, scope, workspaceRoot);
  },

  /** The path of the archive; null when the user cancelled. */
  async exportWithDialog(id: string, location: SkillLocation): Promise<string | null> {
    const workspaceRoot = skillWorkspace(location);
    const { name } = skillRegistry.detail(id, workspaceRoot);
    const path = await desktop().dialogs.save(
      {
        title: 'Export skill',
        proposedPath: `${name}.zip`,
        filters: [{ name: 'Skill archive', extensions: ['zip'] }],
      },
      dialogParent(),
    );
    if (!path) return null;
    // The archive is built only once a path is chosen, and before `replaceFile` is called: if
    // building it fails, a file already at that path is not touched.
    await replaceFile(path, await skillRegistry.exportZip(id, workspaceRoot));
    return path;
  },
};

/** The folder whose skills are meant, if any. */
export function skillWorkspace({ projectId, taskId }: SkillLocation): string | null {
  // A project wins when both ids are given. An empty id counts as none.
  if (projectId) {
    const project = projectRepo.get(projectId);
    if (!project) throw new SkillError('That project no longer exists.');
    return project.workspaceRoot;
  }
  if (!taskId) return null;
  if (!taskRepo.get(taskId)) throw new SkillError('That workspace no longer exists.');
  return effectiveWorkspaceDir(taskId);
}
