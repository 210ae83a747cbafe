import type { ProjectIntakeContract } from '#shared/projects/readiness';

import { standIn } from '../../standin';

export const readinessRepairs = standIn('The readiness check of projects', (missing) => ({
  /** Mends one finding, and answers what is left. */
  autoFixIntakeFinding: async (
    _projectId: string,
    _findingId: string,
    _findingFingerprint: string,
  ): Promise<ProjectIntakeContract> => missing(),
  /** Mends all that has one right answer. Answers the titles of the specs that it changed. */
  autoRepairIntake: async (_projectId: string): Promise<string[]> => missing(),
}));
