/*
 * Compares the spec files in a project's workspace with its spec records and changes the records
 * to match. Each sync waits for the project's turn, looks at the files, and looks a second time if
 * something seems removed or edited. The plan is then applied as one change of the project, and
 * the same files go on to have their declared dependencies applied. Nothing is written while a
 * build of the project runs.
 */
import { setTimeout as wait } from 'node:timers/promises';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { isRunning } from '../build-registry';
import { readSpecFiles, type SpecFile } from '../texts/spec-files';
import { isEmptyPlan, planSpecSync, type SpecSyncPlan } from '../texts/spec-sync-plan';
import { changeProject } from './change-project';
import { applyDeclaredDependencies } from './declared-dependencies';
import { clearAssurance, invalidateSpecsFrom, REBUILD, reopenProject } from './invalidation';
import { inProjectTurn } from './project-turns';
import { removeSpecMemoryEntries } from './project-memory';
import { reconcileProjectStatus } from './reconcile-status';
import { finishRenumbering } from './renumber-spec-files';

const log = createLogger('projects');

/** An editor that saves a file may take it away first, or empty it. */
const EDITOR_SAVES_MS = 250;

/**
 * Brings the records of a project's specs in line with its files, and answers whether that changed
 * anything. A folder that cannot be read changes nothing.
 */
export const syncFromDisk = (projectId: string): Promise<boolean> =>
  inProjectTurn(projectId, async () => {
    let look = await lookAtFiles(projectId);
    // A half-finished save looks like a removal or an edit, and these drop a record or queue it
    // again, so they alone wait. The second look replaces the first entirely.
    if (look && look.plan.remove.length + look.plan.edited.length > 0) {
      await wait(EDITOR_SAVES_MS);
      look = await lookAtFiles(projectId);
    }
    // Null from either look ends the sync before anything is written.
    if (!look) return false;
    const { plan, files } = look;
    if (!isEmptyPlan(plan)) applyPlan(projectId, plan);
    // Runs for an empty plan too, and after the plan, so that new files have their records by
    // then. The answer below counts the plan alone.
    await applyDeclaredDependencies(projectId, files);
    return !isEmptyPlan(plan);
  });

async function lookAtFiles(
  projectId: string,
): Promise<{ readonly plan: SpecSyncPlan; readonly files: readonly SpecFile[] } | null> {
  const root = projectRepo.get(projectId)?.workspaceRoot;
  if (root === undefined || isRunning(projectId)) return null;
  // The files are read only after a renumbering that was cut short is finished. This handler
  // covers a failure of that step, not one of the reading.
  const files = await finishRenumbering(root).then(
    () => readSpecFiles(root),
    (error: unknown) => {
      log.error('A spec still has the name that it had while it was renumbered', { root, error });
      return null;
    },
  );
  // Meanwhile a build may have begun, or the project may be gone or elsewhere.
  const isCurrent = projectRepo.get(projectId)?.workspaceRoot === root && !isRunning(projectId);
  if (!files || !isCurrent) return null;
  return { plan: planSpecSync(projectSpecRepo.listByProject(projectId), files), files };
}

function applyPlan(projectId: string, plan: SpecSyncPlan): void {
  changeProject(projectId, () => {
    // The lowest place from which later specs must be built again; Infinity means there is none.
    // Removing the spec at 3 and moving another from 5 to 2 gives 2.
    let earliest = Infinity;
    for (const { id, title, specOrder } of plan.remove) {
      projectSpecRepo.remove(id);
      removeSpecMemoryEntries(projectId, [title]);
      earliest = Math.min(earliest, specOrder);
    }
    // Both ends count, because the specs between the old and the new place now have a different
    // one before them.
    for (const { id, from, to } of plan.reorder) {
      projectSpecRepo.update(id, { specOrder: to });
      earliest = Math.min(earliest, from, to);
    }
    for (const { id, fileName } of plan.rename) projectSpecRepo.update(id, { fileName });
    for (const { id, title } of plan.retitle) projectSpecRepo.update(id, { title });
    // Takes the hash as the built one without queueing anything, so `earliest` stays as it is.
    for (const { id, hash } of plan.baseline) projectSpecRepo.update(id, { builtHash: hash });
    for (const file of plan.create) projectSpecRepo.create({ projectId, ...file });
    for (const { id, title } of plan.edited) {
      const staleReason = REBUILD.ownEdit;
      const spec = projectSpecRepo.update(id, {
        status: 'queued',
        errorMessage: null,
        staleReason,
      });
      clearAssurance(id);
      removeSpecMemoryEntries(projectId, [title]);
      // An edited spec at 4 gives 5: it is already queued with its own reason, and those behind it
      // get the dependency one.
      earliest = Math.min(earliest, (spec?.specOrder ?? Infinity) + 1);
    }
    // New files do not lower `earliest`; if nothing else calls for a rebuild, they just reopen the
    // project.
    if (earliest < Infinity) invalidateSpecsFrom(projectId, earliest, REBUILD.dependency);
    else if (plan.create.length > 0) reopenProject(projectId);
    // Comes last, since the steps above change the specs that the project's status has to agree
    // with.
    reconcileProjectStatus(projectId);
  });
  recordAudit({
    action: 'Project Specs Synced From Files',
    newValue: {
      projectId,
      added: plan.create.length,
      removed: plan.remove.length,
      edited: plan.edited.length,
      reordered: plan.reorder.length,
    },
  });
}
