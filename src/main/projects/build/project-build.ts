import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import {
  cancellations,
  lastSpecFailures,
  type ProjectRunOptions,
  runningBuilds,
} from '../build-registry';
import { changeProject } from '../specs/change-project';
import { markSpec, setProjectStatus, updateSpecAssurance } from '../specs/spec-status';
import { assertRunnable } from './preflight';
import { leaveBuildsAsTheyAre } from './process-end';
import { recoverBuilds } from './recover';
import { runBuild } from './run-build';

const log = createLogger('project-build');

/** The builds of this process, each until it has ended. */
const builds = new Map<string, Promise<void>>();

const BLOCKED = /^blocked by prerequisite/i;

/** Builds projects. */
export const projectBuild = {
  assertRunnable,

  /**
   * Builds a project, and resolves when the build has ended, however it did. Fails when the project
   * cannot be built as it is. One that is being built already is left alone.
   */
  async run(projectId: string, options: ProjectRunOptions = {}): Promise<void> {
    await pauseOf(projectId);
    if (builds.has(projectId)) return;
    const build = runBuild(projectId, options).finally(() => {
      builds.delete(projectId);
      cancellations.delete(projectId);
    });
    builds.set(projectId, build);
    await build;
  },

  /** Goes on with what failed or was paused. Resolves when the build has begun. */
  async retry(projectId: string, options: ProjectRunOptions = {}): Promise<void> {
    await pauseOf(projectId);
    if (builds.has(projectId)) return;
    await assertRunnable(projectId);
    if (builds.has(projectId)) return;
    const failedSpecs = changeProject(projectId, () => {
      const count = requeue(projectId);
      setProjectStatus(projectId, 'queued');
      return count;
    });
    recordAudit({ action: 'Project Build Retried', newValue: { projectId, failedSpecs } });
    projectBuild
      .run(projectId, options)
      .catch((error: unknown) => log.error('A build did not begin', { projectId, error }));
  },

  /** Asks the build of a project to pause. It ends as soon as its steps let it. */
  cancel(projectId: string): void {
    if (!builds.has(projectId)) {
      const status = projectRepo.get(projectId)?.status;
      if (status === 'queued' || status === 'running')
        setProjectStatus(projectId, 'paused', 'user');
      return;
    }
    cancellations.add(projectId);
    const controller = runningBuilds.get(projectId);
    if (controller) controller.abort();
    else setProjectStatus(projectId, 'paused', 'user');
  },

  /** Pauses the projects whose build ended with an earlier process. */
  recover: recoverBuilds,

  /** Ends all work of builds and leaves their records as they are: the next start takes them up. */
  stop(): void {
    leaveBuildsAsTheyAre();
    for (const controller of runningBuilds.values()) controller.abort();
  },
};

/** Waits for a build that was asked to pause: who resumes it wants it to go on. */
async function pauseOf(projectId: string): Promise<void> {
  if (cancellations.has(projectId)) await builds.get(projectId)?.catch(() => {});
}

/** Puts what failed or was paused back in the queue, and answers how much that is. */
function requeue(projectId: string): number {
  const open = projectSpecRepo
    .listByProject(projectId)
    .filter(({ status }) => status === 'failed' || status === 'paused');
  for (const { id, status, errorMessage } of open) {
    markSpec(id, 'queued', null);
    if (status === 'paused') continue;
    if (errorMessage && !BLOCKED.test(errorMessage)) lastSpecFailures.set(id, errorMessage);
    updateSpecAssurance(id, { assuranceStatus: 'not_started' });
  }
  return open.length;
}
