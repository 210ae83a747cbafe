import type {
  CheckpointDirection,
  CheckpointRestoreResult,
} from '#shared/projects/checkpoint-direction';
import type { ProjectSpec } from '#shared/records/project';

import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { standIn } from '../../standin';

export const specDocuments = standIn('Working with specs', (missing) => ({
  /** In the order of building. */
  list: async (projectId: string, kind: ProjectSpec['kind'] = 'spec'): Promise<ProjectSpec[]> =>
    projectSpecRepo.listByProject(projectId, kind),
  create: async (
    _projectId: string,
    _name: string,
    _kind: ProjectSpec['kind'] = 'spec',
  ): Promise<ProjectSpec> => missing(),
  /** Null when the spec waits for no decision. */
  checkpointDirection: async (_specId: string): Promise<CheckpointDirection | null> => null,
  restoreCheckpoint: async (_specId: string): Promise<CheckpointRestoreResult> => missing(),
}));
