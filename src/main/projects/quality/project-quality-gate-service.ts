import type { ProjectQualityProfile, QualityGateEvidence } from '#shared/projects/quality-gates';

import { standIn } from '../../standin';

export const projectQualityGateService = standIn('The quality gate of projects', (missing) => ({
  /** The project's gates as they are now, detected anew where its files ask for it. */
  resolve: async (_projectId: string, _workspaceRoot: string): Promise<ProjectQualityProfile> =>
    missing(),
  review: async (_projectId: string, _workspaceRoot: string): Promise<ProjectQualityProfile> =>
    missing(),
  /** What the latest checks of the whole project found that has to pass and does not. */
  blockingProjectFailures: (_projectId: string): QualityGateEvidence[] => [],
  /** Newest first. */
  listEvidence: (_projectId: string, _limit?: number): QualityGateEvidence[] => [],
}));
