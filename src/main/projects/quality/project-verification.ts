/*
 * Turns the evidence of a run into the verdict stored with a project, publishes it, and decides
 * whether that verdict still proves the project complete. A new verdict starts with `changedAt`
 * null; once that is set, the project no longer counts as verified, even if its checks passed. A
 * project without checks can count as complete too.
 */
import type { QualityGateEvidence, QualityGateRun } from '#shared/projects/quality-gates';
import type { Project, ProjectVerification } from '#shared/records/project';

import { projectRepo } from '../../database/repos/project-repo';
import { publishProject } from '../specs/spec-status';
import { failureHighlights } from './gate-output';

/** The verdict on a whole project, as it is kept with it. */
export const verificationFromRun = (
  { evidence }: Pick<QualityGateRun, 'evidence'>,
  status: ProjectVerification['status'],
): ProjectVerification => ({
  status,
  at: new Date().toISOString(),
  checks: evidence.map(checkFromEvidence),
  changedAt: null,
});

/**
 * A check that passed needs no explanation; any other carries up to six telling lines of its
 * output.
 */
const checkFromEvidence = ({
  gate,
  status,
  exitCode,
  outputSummary,
}: QualityGateEvidence): ProjectVerification['checks'][number] => ({
  label: gate.label,
  command: gate.command,
  status,
  exitCode,
  summary: status === 'passed' ? '' : failureHighlights(outputSummary).join('\n'),
});

/**
 * Publishes what the update returns, so the verdict is saved before it is announced.
 */
export const recordVerification = (projectId: string, verification: ProjectVerification): void =>
  publishProject(projectRepo.update(projectId, { verification }));

/** Whether all of a project was proved, and nothing has changed since. */
export const isVerifiedComplete = ({
  status,
  statusReason,
  verification,
}: Pick<Project, 'status' | 'statusReason' | 'verification'>): boolean =>
  status === 'completed' &&
  statusReason !== 'known_failures' &&
  (verification?.status === 'passed' || verification?.status === 'no_checks') &&
  !verification.changedAt;
