/*
 * Writes the state of specs and projects to the database and tells the windows about it. The store
 * functions only write and hand back the record, and the publish functions only send. The
 * remaining functions join the two, so what goes out is the record that the write returned. A
 * caller that uses a store function by itself has to publish the result itself.
 */
import { IPC_EVENTS } from '#shared/channels';
import type { Project, ProjectSpec, ProjectStatusReason } from '#shared/records/project';

import { eventBus } from '../../core/event-bus';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo, type SpecAssurancePatch } from '../../database/repos/project-spec-repo';

/** Tells all windows. A record that is gone tells nothing. */
export function publishSpec(spec: ProjectSpec | null): void {
  if (spec) eventBus.publish(IPC_EVENTS.projectSpecUpdated, spec);
}

export function publishProject(project: Project | null): void {
  if (project) eventBus.publish(IPC_EVENTS.projectUpdated, project);
}

/** Stores where a spec stands. `builtHash` is that of the text which was built. */
export function storeSpecStatus(
  specId: string,
  status: ProjectSpec['status'],
  errorMessage: string | null,
  builtHash?: string,
): ProjectSpec | null {
  // Spreading `false` adds nothing, so a status other than `done` leaves the build time, the stale
  // reason and the hash out of the patch. A `done` without a hash leaves out just the hash.
  return projectSpecRepo.update(specId, {
    status,
    errorMessage,
    ...(status === 'done' && {
      builtAt: new Date().toISOString(),
      staleReason: null,
      ...(builtHash && { builtHash }),
    }),
  });
}

export const markSpec = (...status: Parameters<typeof storeSpecStatus>): void =>
  publishSpec(storeSpecStatus(...status));

export const updateSpecAssurance = (specId: string, patch: SpecAssurancePatch): void =>
  publishSpec(projectSpecRepo.updateAssurance(specId, patch));

/** Stores where a project stands. Only some ways to stand need an explanation. */
export function storeProjectStatus(
  projectId: string,
  status: Project['status'],
  reason: ProjectStatusReason | null = null,
  detail: string | null = null,
): Project | null {
  // `completed` with `known_failures` keeps its reason and detail; `completed` with another reason
  // stores null for both.
  const isExplained =
    status === 'paused' ||
    status === 'failed' ||
    (status === 'completed' && reason === 'known_failures');
  // Null is written rather than left out, so that the explanation of an earlier pause or failure
  // does not outlast it.
  return projectRepo.update(projectId, {
    status,
    statusReason: isExplained ? reason : null,
    statusDetail: isExplained ? detail : null,
  });
}

export const setProjectStatus = (...status: Parameters<typeof storeProjectStatus>): void =>
  publishProject(storeProjectStatus(...status));
