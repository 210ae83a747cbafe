import { existsSync } from 'node:fs';

import type {
  ProjectQualityProfile,
  QualityGateEvidence,
  QualityGateRun,
} from '#shared/projects/quality-gates';

import { ProjectQualityGateError } from '../build-errors';
import { detectProjectQualityProfile } from './detect-quality-profile';
import { blockingProjectFailures, listEvidence } from './gate-evidence';
import { gateFailureMessage } from './gate-failures';
import { type QualityProfilePatch, reviewedProfile } from './review-quality-profile';
import { type QualityGateRunInput, runGates } from './run-gates';
import { selectGates } from './select-gates';
import { storedProfile, storeProfile } from './stored-profile';

/** The commands that prove a project: what they are, what they say, and what they said before. */
export const projectQualityGateService = {
  /**
   * The project's gates as they are now. A profile that the user has reviewed stays until the
   * project's files ask for other gates.
   */
  async resolve(projectId: string, workspaceRoot: string): Promise<ProjectQualityProfile> {
    const detected = await detectProjectQualityProfile(projectId, workspaceRoot);
    const stored = storedProfile(projectId);
    // A folder that is away says nothing about the project.
    if (stored && !existsSync(workspaceRoot)) return stored;
    const isCurrent = stored?.detectionFingerprint === detected.fingerprint;
    return storeProfile(
      stored && isCurrent
        ? stored
        : { ...detected, specOverrides: stored?.specOverrides ?? detected.specOverrides },
    );
  },

  /** Takes the gates as the user confirms them, with what the patch changes. */
  async review(
    projectId: string,
    workspaceRoot: string,
    patch?: QualityProfilePatch,
  ): Promise<ProjectQualityProfile> {
    const profile = await projectQualityGateService.resolve(projectId, workspaceRoot);
    return storeProfile(reviewedProfile(profile, workspaceRoot, patch));
  },

  /** Runs the gates of a stage. Fails with a `ProjectQualityGateError` unless all mandatory ones pass. */
  async run(input: QualityGateRunInput): Promise<QualityGateRun> {
    const { projectId, workspaceRoot } = input;
    const profile = await projectQualityGateService.resolve(projectId, workspaceRoot);
    const run = await runGates(selectGates(profile, input), input);
    if (!run.mandatoryPassed) throw new ProjectQualityGateError(gateFailureMessage(run), run);
    return run;
  },

  /** Newest first; 200 unless `limit` says otherwise. */
  listEvidence: (projectId: string, limit?: number): QualityGateEvidence[] =>
    listEvidence(projectId, limit),

  blockingProjectFailures,
  hasBlockingProjectFailure: (projectId: string): boolean =>
    blockingProjectFailures(projectId).length > 0,
};
