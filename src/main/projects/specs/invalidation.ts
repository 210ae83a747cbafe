import type { ProjectSpec } from '#shared/records/project';

import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { isRunning } from '../build-registry';
import { changeProject } from './change-project';
import { removeSpecMemoryEntries } from './project-memory';
import { reconcileProjectStatus } from './reconcile-status';
import { storeProjectStatus } from './spec-status';

/** Why specs that were built are built again. */
export const REBUILD = {
  requirements: 'Requirements changed; rebuild required.',
  removal: 'An earlier specification was removed; rebuild required.',
  order: 'Build order changed; rebuild this spec and its dependents.',
  description: 'Project description changed; rebuild required.',
  rules: 'Project rules changed; rebuild required.',
  skills: 'Project skills changed; rebuild required.',
  guidance: 'Project guidance changed; rebuild required.',
  dependency: 'Depends on a spec that changed; rebuild required.',
  ownEdit: 'Edited after it was built; rebuild required.',
} as const;

export function assertProjectNotBuilding(projectId: string): void {
  if (!isRunning(projectId)) return;
  throw new Error('Stop the project build before editing specs or skills.');
}

/** Has the specs from a place in the order on built again. */
export function invalidateSpecsFrom(projectId: string, minimumOrder: number, reason: string): void {
  const affected = projectSpecRepo
    .listByProject(projectId)
    .filter(({ specOrder }) => specOrder >= minimumOrder);
  changeProject(projectId, () => {
    if (affected.length === 0) return reconcileProjectStatus(projectId);
    const changed = affected.filter((spec) => requeue(spec, reason));
    removeSpecMemoryEntries(
      projectId,
      affected.map(({ title }) => title),
    );
    if (changed.length > 0) storeProjectStatus(projectId, 'draft');
    else reopenProject(projectId);
  });
}

/** Answers whether that changed anything. A spec that never was built is not "changed since". */
function requeue(spec: ProjectSpec, reason: string): boolean {
  const wasBuilt = spec.status === 'done' || spec.builtAt !== null || spec.staleReason !== null;
  const staleReason = wasBuilt ? (spec.staleReason ?? reason) : null;
  if (spec.assuranceStatus !== 'not_started' || spec.completionContract || spec.assuranceResult) {
    clearAssurance(spec.id);
  }
  if (spec.status === 'queued' && !spec.errorMessage && spec.staleReason === staleReason) {
    return false;
  }
  projectSpecRepo.update(spec.id, { status: 'queued', errorMessage: null, staleReason });
  return true;
}

/** What was found out about the last build of a spec says nothing any more. */
export const clearAssurance = (specId: string): void =>
  void projectSpecRepo.updateAssurance(specId, {
    assuranceStatus: 'not_started',
    completionContract: null,
    assuranceResult: null,
  });

/** A project with something new in it is not finished, whatever came of its last build. */
export function reopenProject(projectId: string): void {
  const status = projectRepo.get(projectId)?.status;
  if (status !== 'completed' && status !== 'failed') return;
  changeProject(projectId, () => storeProjectStatus(projectId, 'draft'));
}

export function invalidateAll(projectId: string, reason: string = REBUILD.guidance): void {
  assertProjectNotBuilding(projectId);
  invalidateSpecsFrom(projectId, -Infinity, reason);
}

/** Every build is given the skills. */
export function resetSpecsForSkillChange({
  kind,
  projectId,
}: Pick<ProjectSpec, 'kind' | 'projectId'>): void {
  if (kind === 'skill') invalidateSpecsFrom(projectId, -Infinity, REBUILD.skills);
}
