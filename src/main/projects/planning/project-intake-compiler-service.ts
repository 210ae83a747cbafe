import type { ProjectIntakeContract } from '#shared/projects/readiness';

import { standIn } from '../../standin';

export const projectIntakeCompilerService = standIn(
  'The readiness check of projects',
  (missing) => ({
    compile: async (_projectId: string): Promise<ProjectIntakeContract> => missing(),
    waive: async (
      _projectId: string,
      _findingId: string,
      _findingFingerprint: string,
      _reason: string,
    ): Promise<ProjectIntakeContract> => missing(),
    revokeWaiver: async (_projectId: string, _findingId: string): Promise<ProjectIntakeContract> =>
      missing(),
    /** Fails with a `ProjectIntakeBlockedError` while a blocker is left that nobody waived. */
    async assertReady(_projectId: string): Promise<void> {},
    /** Forgets the waivers of a project that is being deleted. */
    remove(_projectId: string): void {},
  }),
);
