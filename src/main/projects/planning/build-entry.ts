/*
 * Decides whether a project may be built and how: its specs are prepared first, then failed or
 * paused work is retried, or else a run is begun. A build is refused while another one is starting
 * or running, or while other work holds the folder. The set of starting projects covers the time
 * before isRunning can answer for them. Preparation can also be asked for alone, and both ways
 * share the same turns.
 */
import type { BuildPreparation } from '#shared/projects/readiness';
import type { Project } from '#shared/records/project';

import { createLogger } from '../../core/logger';
import { createTurns } from '../../core/turns';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { workspaceLockService } from '../../tasks/workspace-lock-service';
import { projectBuild } from '../build/project-build';
import { cancellations, isRunning, type ProjectRunOptions } from '../build-registry';
import { refuseMissingSpecs } from '../specs/project-folder';
import { specDocuments } from '../specs/spec-documents';
import { completeDrafts } from './complete-drafts';
import type { PlanRequest } from './plan-request';
import { projectIntakeCompilerService } from './project-intake-compiler-service';
import { readinessRepairs } from './readiness-repairs';

const log = createLogger('project-build');

/**
 * Only "rebuild" is told apart here; "continue" and no mode at all act alike.
 */
export interface BuildRequest extends ProjectRunOptions {
  readonly mode?: 'continue' | 'rebuild' | undefined;
}

const ALREADY_BUILDING = 'This project is already building.';

/** Projects for which somebody asked for a build that has not begun yet. */
const starting = new Set<string>();
/** Who asks for the same preparation meanwhile finds it done. */
const inPreparationTurn = createTurns();

export const buildEntry = {
  /** Completes drafts, mends what has one right answer and starts the build or goes on with it. */
  async build(
    id: string,
    { mode, ...requested }: BuildRequest,
  ): Promise<{ action: 'retry' | 'run' }> {
    // A run that is being cancelled may still be running. Asking to go on is let through then and
    // becomes a retry, whereas a rebuild is refused until the run has ended.
    const isPausing = cancellations.has(id) && mode !== 'rebuild';
    if (starting.has(id) || (isRunning(id) && !isPausing)) throw new Error(ALREADY_BUILDING);
    refuseOtherWork(existing(id));
    // There must be no await between the check above and this line, or two requests could both
    // pass. An unknown project or a folder in use has thrown by now, so nothing needs undoing for
    // them.
    starting.add(id);
    try {
      const { providerId, model } = requested;
      // What was built a moment ago needs no preparation.
      if (!isPausing) await buildEntry.prepareForBuild(id, { providerId, model });
      const options = projectRunOptions(id, requested);
      if (mode === 'rebuild') {
        // Has to come before hasOpenWork, which reads the statuses afresh and so decides by what
        // this left.
        specDocuments.invalidateAll(id, 'Rebuild from scratch was requested.');
      }
      if (isPausing || hasOpenWork(id)) {
        await projectBuild.retry(id, options);
        return { action: 'retry' };
      }
      // Awaited, so that the caller hears why a project cannot be run. The run after it is not
      // awaited: its later failure reaches only the log.
      await projectBuild.assertRunnable(id);
      projectBuild
        .run(id, options)
        .catch((error: unknown) => log.error('A build did not begin', { projectId: id, error }));
      return { action: 'run' };
    } finally {
      // Runs on failure too; an id left in the set would block each later build of the project.
      starting.delete(id);
    }
  },

  prepareForBuild: (id: string, agent: Omit<PlanRequest, 'prompt'>): Promise<BuildPreparation> =>
    inPreparationTurn(id, async () => {
      const project = existing(id);
      // Asked inside the turn, since a build may have begun while this call waited.
      if (isRunning(id)) throw new Error(ALREADY_BUILDING);
      refuseMissingSpecs(project);
      // The order matters: repairs work on the completed drafts, and the contract is compiled from
      // the result of both.
      const drafted = await completeDrafts(project, agent);
      const repaired = await readinessRepairs.autoRepairIntake(id);
      return { contract: await projectIntakeCompilerService.compile(id), repaired, drafted };
    }),
};

function existing(id: string): Project {
  const project = projectRepo.get(id);
  if (!project) throw new Error(`Project ${id} not found`);
  return project;
}

function refuseOtherWork({ workspaceRoot }: Project): void {
  const holder = workspaceLockService.holder(workspaceRoot);
  // The project's own kind of lock passes, as running builds are handled by isRunning.
  if (!holder || holder.startsWith('project:')) return;
  throw new Error(
    holder.startsWith('vibe:')
      ? 'Vibe is still working in this project. Stop the Vibe request, then build.'
      : 'A workflow is still working in this project folder. Let it finish or stop it, then build.',
  );
}

/** Whether something failed or was paused, so that a build goes on from there. */
const hasOpenWork = (id: string): boolean =>
  [existing(id), ...projectSpecRepo.listByProject(id)].some(
    ({ status }) => status === 'failed' || status === 'paused',
  );

/** The agent of a build is the one that it names, or else that of the project. */
export function projectRunOptions(id: string, requested: ProjectRunOptions): ProjectRunOptions {
  const { agentProviderId, agentModel } = existing(id);
  // The stored model fits only the stored provider. With "a" and "small" stored, a request for "b"
  // gets no model, while one for "a" or for none gets "small".
  const isOwnAgent = !requested.providerId || requested.providerId === agentProviderId;
  return {
    ...requested,
    providerId: requested.providerId ?? agentProviderId ?? undefined,
    model: requested.model ?? ((isOwnAgent && agentModel) || undefined),
  };
}
