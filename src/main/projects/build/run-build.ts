/*
 * Takes a project from the request to build through preflight, launch and the queue of specs to a
 * recorded ending. runBuild opens the trace run and lets begin assemble the Build that the later
 * steps share. The result of buildSpecs goes to finish, while an error thrown on the way goes to
 * endUnexpectedly; both look for a pause before anything else. launchingBuilds and runningBuilds
 * show which stage a project has reached, and runBuild clears both when begin is over.
 */
import { messageOf } from '#shared/errors';
import type { ProjectDependencyGraph } from '#shared/projects/dependency-graph';
import type { Project } from '#shared/records/project';
import { WorkflowCancelledError } from '#shared/workflow/errors';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { agentRunObservatoryService } from '../../observability/agent-run-observatory-service';
import { resolveCascadingProjectRules } from '../../records/project-guardrails';
import {
  cancellations,
  launchingBuilds,
  type ProjectRunOptions,
  runningBuilds,
} from '../build-registry';
import { projectLargeScheduler } from '../specs/project-large-scheduler';
import { readSkillDocuments } from '../specs/project-texts';
import { orderProjectSpecsForExecution } from '../specs/scheduler-plan';
import { setProjectStatus } from '../specs/spec-status';
import { traceFailureCategory } from '../texts/build-failure';
import { type Build, isPausing, traceBuild } from './build';
import { buildQueue, forgetTurns, type QueueResult } from './build-queue';
import { endBuild, type TracedBuild } from './endings';
import { finalChecks } from './final-checks';
import { launch } from './launch';
import { assertRunnable } from './preflight';
import { unlessProcessEnds } from './process-end';

const log = createLogger('project-build');

/** Builds a project from beginning to end. Fails only when it cannot be built as it is. */
export async function runBuild(projectId: string, options: ProjectRunOptions): Promise<void> {
  // Read before the status becomes queued, because passPreflight needs the earlier status to put
  // it back.
  const before = projectRepo.get(projectId);
  if (!before) throw new Error(`Project ${projectId} not found`);
  // Whoever has just pressed the button sees it, and can pause.
  setProjectStatus(projectId, 'queued');
  const build: TracedBuild = {
    projectId,
    traceRunId: agentRunObservatoryService.startRun({
      scopeType: 'project',
      scopeId: projectId,
      projectId,
      provider: options.providerId,
      model: options.model,
      metadata: { specCount: projectSpecRepo.listByProject(projectId).length },
    }),
  };
  // Stays outside the try: a failed preflight finishes the trace run and settles the status
  // itself, and the project is in neither registry yet.
  const graph = await passPreflight(build, before);
  launchingBuilds.add(projectId);
  try {
    await begin(build, graph, options);
  } finally {
    launchingBuilds.delete(projectId);
    runningBuilds.delete(projectId);
    agentRunObservatoryService.finishRun(build.traceRunId, 'failed', {
      category: 'unknown',
      message: 'The project run ended unexpectedly before a terminal outcome was recorded.',
    });
  }
}

async function passPreflight(build: TracedBuild, before: Project): Promise<ProjectDependencyGraph> {
  const { projectId, traceRunId } = build;
  try {
    return await assertRunnable(projectId);
  } catch (error) {
    const category = traceFailureCategory(error);
    const message = messageOf(error);
    traceBuild(build, {
      category: category === 'dependency_blocked' ? 'policy' : 'project',
      name: 'Project preflight failed',
      status: 'error',
      attributes: { category, errorType: error instanceof Error ? error.name : 'Error' },
    });
    agentRunObservatoryService.finishRun(traceRunId, 'failed', { category, message });
    // The project gets back what it showed before the request, for example paused with the reason
    // interrupted. One that was already queued has no earlier state to return to, so it becomes
    // failed with the message. The caller gets the error in both cases.
    const { status, statusReason, statusDetail } = before;
    if (status === 'queued') setProjectStatus(projectId, 'failed', 'failed', message);
    else setProjectStatus(projectId, status, statusReason, statusDetail);
    throw error;
  }
}

async function begin(
  traced: TracedBuild,
  graph: ProjectDependencyGraph,
  options: ProjectRunOptions,
): Promise<void> {
  const { projectId } = traced;
  // Read again because the preflight was awaited and the record may have changed or gone since.
  // Without a record the build stops quietly.
  const project = projectRepo.get(projectId);
  if (!project) return;
  // A pause can have been requested during the preflight, and then the project must not show as
  // queued.
  setProjectStatus(projectId, cancellations.has(projectId) ? 'paused' : 'queued', 'user');
  const skills = await readSkillDocuments(project);
  const launched = await launch(traced, project, options);
  // Without a launch result there is no lock to give back, so this return comes before the try
  // whose finally calls unlock.
  if (!launched) return;

  // The sets and the map start empty for each run, so a spec that used its automatic retry in an
  // earlier run gets a new one here.
  const build: Build = {
    ...traced,
    options,
    graph,
    skills,
    rules: resolveCascadingProjectRules(projectId),
    agents: launched.agents,
    controller: new AbortController(),
    approvedKinds: new Set(),
    scriptsBefore: new Map(),
    retried: new Set(),
  };
  // The project enters runningBuilds before it leaves launchingBuilds, so from launch to end it is
  // in at least one of them.
  runningBuilds.set(projectId, build.controller);
  launchingBuilds.delete(projectId);
  setProjectStatus(projectId, 'running');
  try {
    const result = await buildSpecs(build, project);
    // Comes before any ending is written, here and in the catch. Keep it first in both.
    await unlessProcessEnds();
    forgetTurns(projectId);
    // When hasEnded is set, finish must not write a second ending. An error thrown inside finish
    // still lands in the catch below.
    if (!result.hasEnded) await finish(build, project, result);
  } catch (error) {
    await unlessProcessEnds();
    endUnexpectedly(build, error);
  } finally {
    // Runs after a failure as well, and before runBuild clears the registries.
    launched.unlock();
  }
}

function buildSpecs(build: Build, project: Project): Promise<QueueResult> {
  const { graph, projectId, agents } = build;
  // The first provider stands for the whole build in the scheduler, the audit entry and the
  // ordering of specs. An empty list would throw here and end the build through endUnexpectedly.
  const { id: providerId, model } = agents.providers[0];
  const specs = projectSpecRepo.listByProject(projectId);
  const limits = projectLargeScheduler.limits(projectId, agents.profile !== undefined);
  // The scheduler has to know the project before the queue runs, since settling a failed attempt
  // marks specs in it.
  projectLargeScheduler.begin({ projectId, graph, specs, providerId, model, limits });
  // The empty object keeps the destructuring from throwing when there is no profile; the audit
  // then records null for the capabilities.
  const { capabilities, score, modelDigest, runtimeVersion } = agents.profile ?? {};
  recordAudit({
    action: 'Project Build Started',
    newValue: {
      projectId,
      specs: specs.filter(({ status }) => status !== 'done').length,
      providerId,
      model,
      modelCapabilities: agents.profile
        ? { capabilities, score, modelDigest, runtimeVersion }
        : null,
    },
  });
  // Counts the pairs within each group as n(n-1)/2. Groups of 4 and 2 specs give 6 + 1 = 7, and a
  // group of one gives 0. A pair that occurs in two groups is counted twice.
  const pairs = (groups: readonly (readonly string[])[]) =>
    groups.reduce((sum, { length }) => sum + (length * (length - 1)) / 2, 0);
  traceBuild(build, {
    category: 'project',
    name: 'Large-project scheduler admitted queue',
    status: 'ok',
    attributes: {
      specs: specs.length,
      graphRevision: graph.revision,
      limits,
      criticalPathLength: graph.criticalPath.length,
      fileConflicts: graph.conflicts.length,
      fileConflictPairs: pairs(graph.conflicts.map(({ specIds }) => specIds)),
      parallelCandidatePairs: pairs(graph.parallelGroups),
    },
  });
  return buildQueue(build, project, orderProjectSpecsForExecution(graph, specs, providerId, model));
}

async function finish(build: Build, project: Project, { failure }: QueueResult): Promise<void> {
  const { projectId } = build;
  // Read afresh, because the statuses have changed since buildSpecs loaded its list.
  const specs = projectSpecRepo.listByProject(projectId);
  if (isPausing(build)) {
    endBuild(build, 'pausedByUser', { message: null });
    return;
  }
  // This also holds for a project without specs, which goes straight to the final checks.
  if (specs.every(({ status }) => status === 'done')) {
    await finalChecks(build, project);
    return;
  }
  const failed = specs.filter(({ status }) => status === 'failed');
  // Some specs are unfinished but none has failed, so there is nothing to name in a failure
  // message.
  if (failed.length === 0) {
    endBuild(build, 'aborted', { message: null });
    return;
  }
  // With 5 specs, of which 3 are done, 1 failed and 1 still queued, the message says 3 of 5 built
  // and 1 needing attention. The queued one appears only in the total.
  const builtSpecs = specs.filter(({ status }) => status === 'done').length;
  const titles = failed.map(({ title }) => title).join(', ');
  traceBuild(build, {
    category: 'integration',
    name: 'Project integration status',
    status: 'error',
    attributes: { builtSpecs, failedSpecs: failed.length, totalSpecs: specs.length },
  });
  endBuild(build, 'specsFailed', {
    message: `${builtSpecs} of ${specs.length} specification(s) built. ${failed.length} need attention: ${titles}. Retry the failed specifications — the work that succeeded is kept.`,
    category: failure ?? 'unknown',
    facts: { built: builtSpecs, failed: failed.map(({ id }) => id) },
  });
}

function endUnexpectedly(build: Build, error: unknown): void {
  const { projectId } = build;
  // An error that arrives while the build is pausing counts as the pause, whatever its type, and
  // is not logged as a failure.
  if (isPausing(build) || error instanceof WorkflowCancelledError) {
    endBuild(build, 'pausedByUser', { message: null });
    return;
  }
  const message = messageOf(error);
  log.error('Project scheduler failed unexpectedly', { projectId, error });
  endBuild(build, 'unexpected', {
    message,
    category: traceFailureCategory(error),
    facts: { error: message },
  });
}
