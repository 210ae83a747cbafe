/*
 * Puts builds that a previous process left unfinished into a state from which they can be started
 * again. A project stored as running or queued goes through pauseInterrupted, which settles its
 * specs one by one and then pauses the project. In other projects, specs still marked running go
 * back to the queue and the project status is worked out anew. The comparison with folders starts
 * after the loop and is not awaited.
 */
import { createLogger } from '../../core/logger';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { specCheckpointService } from '../checkpoints/spec-checkpoint-service';
import { changeProject } from '../specs/change-project';
import { projectLargeScheduler } from '../specs/project-large-scheduler';
import { reconcileFalsePositiveCompletions } from '../specs/reconcile-completions';
import { reconcileProjectStatus } from '../specs/reconcile-status';
import { markSpec, setProjectStatus, updateSpecAssurance } from '../specs/spec-status';
import { forgetTurns } from './build-queue';

const log = createLogger('project-build');

/** Pauses what an earlier process was building. Looks at no folder: the windows are opening. */
export function recoverBuilds(): void {
  for (const { id, status } of projectRepo.list()) {
    // A throw for one project is logged here, so the loop still reaches the others.
    try {
      changeProject(id, () => {
        if (status === 'running' || status === 'queued') return pauseInterrupted(id);
        for (const spec of runningSpecs(id)) markSpec(spec.id, 'queued', null);
        return reconcileProjectStatus(id);
      });
    } catch (error) {
      log.error('An interrupted build could not be paused', { projectId: id, error });
    }
  }
  // Not covered by the try above, so it needs its own catch to avoid an unhandled rejection.
  reconcileFalsePositiveCompletions().catch((error: unknown) =>
    log.warn('Projects could not be compared with their folders', { error }),
  );
}

const runningSpecs = (projectId: string) =>
  projectSpecRepo.listByProject(projectId).filter(({ status }) => status === 'running');

function pauseInterrupted(projectId: string): void {
  projectLargeScheduler.recover(projectId);
  forgetTurns(projectId);
  // Read once before the loop, because markSpec takes the specs out of the running status by which
  // they are found.
  const interrupted = runningSpecs(projectId);
  for (const { id } of interrupted) {
    const checkpoint = specCheckpointService.recover(id);
    // A spec with no checkpoint, or one in another status, starts over from the queue with its
    // assurance reset.
    if (checkpoint?.status === 'resumable') {
      markSpec(
        id,
        'paused',
        'Recovered a durable continuation after the desktop process stopped. Resume to continue from the verified workspace files.',
      );
      updateSpecAssurance(id, { assuranceStatus: 'implementing', assuranceResult: null });
    } else {
      markSpec(id, 'queued', null);
      updateSpecAssurance(id, { assuranceStatus: 'not_started', assuranceResult: null });
    }
  }
  if (interrupted.length > 0) {
    log.warn('Resuming interrupted project build after restart', { projectId });
  }
  setProjectStatus(projectId, 'paused', 'interrupted');
}
