import { commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { ProjectQualityProfile, QualityGateEvidence } from '#shared/projects/quality-gates';

export const events = eventGroup({});

/** Quality gates of a project. */
export const commands = commandGroup('project', {
  qualityProfile: {},
  qualityReview: {},
  qualityEvidence: {},
});

const ofProject = () => z.object({ projectId: z.string() });

export const contracts = () => ({
  qualityProfile: takes(ofProject).answers<ProjectQualityProfile>(),
  /** The user has seen the gates and agrees with them. */
  qualityReview: takes(ofProject).answers<ProjectQualityProfile>(),
  /** Newest first; 200 unless `limit` says otherwise. */
  qualityEvidence: takes(() =>
    z.object({ projectId: z.string(), limit: z.int().min(1).max(1000).optional() }),
  ).answers<readonly QualityGateEvidence[]>(),
});
