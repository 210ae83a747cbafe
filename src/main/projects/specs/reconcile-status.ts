/*
 * Compares a project's stored status with its specs and its final checks, and lowers the status
 * when they disagree. The specs come first: only when all of them are done are the checks read.
 * Both corrections are stored through changeProject, and a status is never raised here.
 */
import type { ProjectVerification } from '#shared/records/project';

import { createLogger } from '../../core/logger';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { isRunning } from '../build-registry';
import { blockingProjectFailures } from '../quality/gate-evidence';
import { describeGateFailure } from '../quality/gate-output';
import { changeProject } from './change-project';
import { storeProjectStatus } from './spec-status';

const log = createLogger('projects');

/** Takes back what a project says of itself when its specs or its final checks say otherwise. */
export function reconcileProjectStatus(projectId: string): void {
  const project = projectRepo.get(projectId);
  // Either sign of a build is enough to leave the project alone, the registry or the stored
  // status.
  if (!project || isRunning(projectId) || ['queued', 'running'].includes(project.status)) return;
  const { status, statusReason, verification } = project;
  const specs = projectSpecRepo.listByProject(projectId);
  // The empty list is asked for by itself, because `some` is false for it and a project without
  // specs would pass as finished.
  if (specs.length === 0 || specs.some((spec) => spec.status !== 'done')) {
    // A project that failed for another reason keeps that failure; only these two endings fall
    // back to draft.
    const isFinished =
      status === 'completed' || (status === 'failed' && statusReason === 'final_checks');
    if (isFinished) changeProject(projectId, () => storeProjectStatus(projectId, 'draft'));
    return;
  }
  // A completion with the reason known_failures stands, whatever the checks say.
  if (status !== 'completed' || statusReason === 'known_failures') return;
  const failing = failingChecks(projectId, verification);
  if (failing.length === 0) return;
  const detail = [
    'Final checks failed:',
    ...failing.map((check) => `• ${check}`),
    'Retry to let the agent repair it.',
  ].join('\n');
  changeProject(projectId, () => storeProjectStatus(projectId, 'failed', 'final_checks', detail));
  log.warn('Reopened a project marked completed with failing final checks', { projectId });
}

/** One line for each check that keeps the project from being finished. */
function failingChecks(projectId: string, verification: ProjectVerification | null): string[] {
  if (!verification) return blockingProjectFailures(projectId).map(describeGateFailure);
  if (verification.status !== 'failed') return [];
  return verification.checks.filter(({ status }) => status !== 'passed').map(describeCheck);
}

const MAX_SUMMARY_LINES = 4;

function describeCheck({
  label,
  command,
  exitCode,
  summary,
}: ProjectVerification['checks'][number]): string {
  // Compared with null, so that exit code 0 is still printed.
  const exit = exitCode === null ? '' : `, exit ${exitCode}`;
  // Five lines a to e become "a · b · c · d". An empty summary stays empty, which also drops the
  // colon below.
  const lines = summary.trim().split('\n').slice(0, MAX_SUMMARY_LINES).join(' · ');
  return `${label} (\`${command}\`${exit})${lines && `: ${lines}`}`;
}
