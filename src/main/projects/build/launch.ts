/*
 * Chooses the agents for a build, creates its workspace folder where needed and locks it. `launch`
 * wraps `prepare`: a pause noticed on the way ends the build as `launchPaused`, and an error
 * without a pause goes to `reportFailure`, which ends it as `notStarted`. A null result therefore
 * means that the ending is already recorded, while a result with agents means that the caller
 * holds the lock and has to give it back.
 */
import { mkdir } from 'node:fs/promises';

import { summarizeCapabilities } from '#shared/ai/model-capabilities';
import { serviceName } from '#shared/ai/provider-label';
import { messageOf } from '#shared/errors';
import { IPC_EVENTS } from '#shared/channels';
import type { Project } from '#shared/records/project';

import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { agentRunObservatoryService } from '../../observability/agent-run-observatory-service';
import { ModelNotCodingCapableError } from '../../providers/classification/coding-gate';
import {
  lockOwner,
  WorkspaceLockedError,
  workspaceLockService,
} from '../../tasks/workspace-lock-service';
import { cancellations, type ProjectRunOptions } from '../build-registry';
import { markSpec } from '../specs/spec-status';
import { traceFailureCategory } from '../texts/build-failure';
import { type BuildAgents, traceBuild } from './build';
import { chooseAgents, codingStatusOf } from './choose-agents';
import { endBuild, type TracedBuild } from './endings';
import { unlessProcessEnds } from './process-end';

const log = createLogger('project-build');

interface Launched {
  readonly agents: BuildAgents;
  /** Gives the folder back. */
  readonly unlock: () => void;
}

/** Finds an agent for a build and takes its folder. Null when the build has ended with that. */
export async function launch(
  build: TracedBuild,
  project: Project,
  options: ProjectRunOptions,
): Promise<Launched | null> {
  // A function and not a value, because a pause can arrive during any await and has to be looked
  // up afresh each time.
  const isPaused = () => cancellations.has(project.id);
  try {
    const launched = isPaused() ? null : await prepare(build, project, options, isPaused);
    if (launched) return launched;
  } catch (error) {
    await unlessProcessEnds();
    // An error during a pause is dropped: the user asked for the pause, so the build ends as
    // paused and not as failed.
    if (!isPaused()) {
      reportFailure(build, project, options, error);
      return null;
    }
  }
  // Reached when the pause came before the preparation, between its steps, or together with an
  // error.
  endBuild(build, 'launchPaused', { message: null });
  return null;
}

async function prepare(
  build: TracedBuild,
  { id, workspaceRoot }: Project,
  options: ProjectRunOptions,
  isPaused: () => boolean,
): Promise<Launched | null> {
  // Comes before the folder is touched: when no agent can be chosen, no folder is created and no
  // lock is taken.
  const agents = await chooseAgents(options);
  await unlessProcessEnds();
  if (isPaused()) return null;
  traceAgents(build, agents, options);
  // With `recursive`, a folder that exists already is no error, and missing parents are created.
  await mkdir(workspaceRoot, { recursive: true });
  // No await lies between this check and taking the lock, so a pause cannot slip in between and
  // leave a locked folder behind.
  if (isPaused()) return null;
  return { agents, unlock: workspaceLockService.acquire(workspaceRoot, lockOwner.project(id)) };
}

/**
 * Reports only the first provider of the list, as the one the build starts with.
 */
function traceAgents(
  build: TracedBuild,
  { providers: [agent], profile, protocol }: BuildAgents,
  { allowUnverifiedAgent = false }: ProjectRunOptions,
): void {
  const { model, modelClassifications } = agent;
  const provider = serviceName(agent);
  agentRunObservatoryService.updateRunContext(build.traceRunId, { provider, model, protocol });
  // Without a model, or with one that has no classification, the list is empty and the trace says
  // `none`.
  const classes = (model && modelClassifications[model]) || [];
  traceBuild(build, {
    category: 'model',
    name: 'Agent classification and build measurement resolved',
    status: 'ok',
    attributes: {
      provider,
      model: model ?? 'default',
      userClassification: classes.join(', ') || 'none',
      measuredCapabilities: summarizeCapabilities(profile?.capabilities ?? []),
      buildMeasurement: codingStatusOf(agent),
      userAuthorizedUnverified: allowUnverifiedAgent,
    },
  });
}

function reportFailure(
  build: TracedBuild,
  { id: projectId, name }: Project,
  { model }: ProjectRunOptions,
  error: unknown,
): void {
  // A lock conflict gets a fixed sentence for the user; other errors speak for themselves.
  const message =
    error instanceof WorkspaceLockedError
      ? 'Another build or agent session is already using this workspace.'
      : messageOf(error);
  const category = traceFailureCategory(error);
  log.error('Project build failed to start', { projectId, error: message });
  if (error instanceof ModelNotCodingCapableError) {
    // The rejection is shown on the first spec that is not done. When all are done, no spec is
    // marked.
    const waiting = projectSpecRepo
      .listByProject(projectId)
      .find(({ status }) => status !== 'done');
    if (waiting) markSpec(waiting.id, 'failed', message);
    traceBuild(build, {
      category: 'model',
      name: 'Model classification rejected',
      status: 'blocked',
      attributes: {
        model: error.profile.model || model || 'default',
        capabilities: summarizeCapabilities(error.profile.capabilities),
        codingVerified: false,
      },
    });
  }
  traceBuild(build, {
    category: 'project',
    name: 'Project launch failed',
    status: 'error',
    attributes: { category, errorType: error instanceof Error ? error.name : 'Error' },
  });
  endBuild(build, 'notStarted', { message, category, facts: { error: message } });
  // Only failures are announced this way; a paused launch ends without a notification.
  eventBus.publish(IPC_EVENTS.notification, {
    title: 'Project build did not start',
    body: `${name}: ${message}`,
    level: 'error',
  });
}
