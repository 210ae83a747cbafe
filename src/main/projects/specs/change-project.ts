import { isDeepStrictEqual } from 'node:util';

import { IPC_EVENTS } from '#shared/channels';
import type { Project, ProjectSpec } from '#shared/records/project';

import { eventBus } from '../../core/event-bus';
import { withTransaction } from '../../database/client';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { publishProject, publishSpec } from './spec-status';

/** Projects whose records are being changed right now. */
const changing = new Set<string>();

/**
 * Changes the records of a project and its specs, all of it or nothing, and then tells the windows
 * once what became of each. Within another change of the project, that one tells it.
 */
export function changeProject<Result>(projectId: string, change: () => Result): Result {
  if (changing.has(projectId)) return change();
  changing.add(projectId);
  const before = readRecords(projectId);
  let result: Result;
  try {
    result = withTransaction(change);
  } finally {
    changing.delete(projectId);
  }
  publishDifference(before, readRecords(projectId));
  return result;
}

interface ProjectRecords {
  readonly project: Project | null;
  readonly specs: ReadonlyMap<string, ProjectSpec>;
}

function readRecords(projectId: string): ProjectRecords {
  const specs = [
    ...projectSpecRepo.listByProject(projectId, 'spec'),
    ...projectSpecRepo.listByProject(projectId, 'skill'),
  ];
  return {
    project: projectRepo.get(projectId),
    specs: new Map(specs.map((spec) => [spec.id, spec])),
  };
}

function publishDifference(before: ProjectRecords, after: ProjectRecords): void {
  for (const [id, spec] of before.specs) {
    if (after.specs.has(id)) continue;
    eventBus.publish(IPC_EVENTS.projectSpecUpdated, { ...spec, status: 'removed' });
  }
  for (const [id, spec] of after.specs) {
    if (!isDeepStrictEqual(spec, before.specs.get(id))) publishSpec(spec);
  }
  if (!isDeepStrictEqual(before.project, after.project)) publishProject(after.project);
}
