/*
 * Finds specs marked as done for which no written file is on record, and queues them again if the
 * folder of their project holds at most one counted file. Projects are handled one after the
 * other. The records are checked before and after the folder scan, and the changes to specs,
 * memory and project status are then made together.
 */
import { existsSync } from 'node:fs';

import { createLogger } from '../../core/logger';
import { fileChangeRepo } from '../../database/repos/file-change-repo';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { captureWorkspaceOutputState } from '../../workspaces/output-state';
import { isRunning } from '../build-registry';
import { changeProject } from './change-project';
import { removeSpecMemoryEntries } from './project-memory';
import { storeProjectStatus } from './spec-status';

const log = createLogger('projects');

const NO_OUTPUT =
  'Its previous build left no implementation files in the workspace, so it has to run again.';

/**
 * Has specs built again that count as built and left nothing. Looks into the folders, so it runs
 * beside the start; a folder that is away says nothing.
 */
export async function reconcileFalsePositiveCompletions(): Promise<void> {
  // Each project has its own try, so one that fails does not keep the rest from being looked at.
  for (const { id, workspaceRoot } of projectRepo.list()) {
    try {
      await reconcileProject(id, workspaceRoot);
    } catch (error) {
      log.warn('A project could not be compared with its folder', { projectId: id, error });
    }
  }
}

async function reconcileProject(projectId: string, workspaceRoot: string): Promise<void> {
  // A function, because the answer is needed twice and may change during the scan.
  const suspects = () =>
    projectSpecRepo
      .listByProject(projectId)
      .filter(({ id, status }) => status === 'done' && !hasWritten(id));
  // The records are asked first, so a folder is scanned only when there is a suspect.
  if (suspects().length === 0 || !existsSync(workspaceRoot)) return;
  const files = await captureWorkspaceOutputState(workspaceRoot);
  const project = projectRepo.get(projectId);
  // The scan takes time in which a build may start or the project or folder may go, so all of that
  // is asked again. Two counted files are enough to leave everything as it is.
  if (files.size > 1 || !project || isRunning(projectId) || !existsSync(workspaceRoot)) return;
  const emptied = suspects();
  if (emptied.length === 0) return;
  changeProject(projectId, () => {
    for (const { id } of emptied) {
      projectSpecRepo.update(id, { status: 'queued', errorMessage: null, staleReason: NO_OUTPUT });
    }
    // Their summaries go too, or later specs would be told of work that has to be redone.
    removeSpecMemoryEntries(
      projectId,
      emptied.map(({ title }) => title),
    );
    if (project.status === 'completed') storeProjectStatus(projectId, 'draft');
  });
  log.warn('Requeued specs with no persisted implementation output', {
    projectId,
    specs: emptied.length,
    implementationFiles: files.size,
  });
}

/**
 * The changes of a build are recorded under the id of its spec. Files in the top folders specs and
 * skills do not count, in any letter case: "Specs/a.md" is ignored, "src/specs/a.ts" counts.
 */
const hasWritten = (specId: string): boolean =>
  fileChangeRepo.listByTask(specId).some(({ file }) => !/^(?:specs|skills)\//i.test(file));
