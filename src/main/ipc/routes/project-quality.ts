/*
 * Resolves, reviews and reports on a project's quality gates. Resolving and reviewing first load
 * the project for its workspace root, and a review is also audited.
 */
import * as channels from '#shared/channels/project-quality';
import type { Project } from '#shared/records/project';

import { recordAudit } from '../../audit/audit';
import { projectRepo } from '../../database/repos/project-repo';
import { projectQualityGateService } from '../../projects/quality/project-quality-gate-service';
import { routesFor } from '../handle';

export const projectQualityRoutes = routesFor(channels, {
  qualityProfile: ({ projectId }) => {
    const { id, workspaceRoot } = findProject(projectId);
    return projectQualityGateService.resolve(id, workspaceRoot);
  },
  qualityReview: async ({ projectId }) => {
    const { id, workspaceRoot } = findProject(projectId);
    const profile = await projectQualityGateService.review(id, workspaceRoot);
    // Written once the review has succeeded. It stores the number of gates, not the gates
    // themselves: a profile with four gates is logged as 4.
    recordAudit({
      action: 'Project Quality Profile Reviewed',
      newValue: { projectId, fingerprint: profile.fingerprint, gates: profile.gates.length },
    });
    return profile;
  },
  qualityEvidence: ({ projectId, limit }) =>
    projectQualityGateService.listEvidence(projectId, limit),
});

/**
 * Turns a missing project into an error, so callers can use the id and workspaceRoot without a
 * check.
 */
function findProject(id: string): Project {
  const project = projectRepo.get(id);
  if (!project) throw new Error('Project not found.');
  return project;
}
