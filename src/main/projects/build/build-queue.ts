/*
 * Works through the specs of a build one at a time, in a queue that can grow while it is walked.
 * At each turn the stored status decides whether a spec is skipped, moved behind a prerequisite
 * that still has a turn, blocked, or attempted. An error from an attempt is settled into a
 * verdict, which tells the loop to go on, to queue the spec again or to stop. Later turns see the
 * outcome of earlier ones through the database, not through the list handed in.
 */
import type { AgentFailureCategory } from '#shared/records/agent-run';
import type { Project, ProjectSpec } from '#shared/records/project';

import { metricsRepo } from '../../database/repos/metrics-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { runService } from '../../workspaces/run/run-service';
import { MAX_DEFERRALS } from '../build-registry';
import { projectDependencyGraphService } from '../specs/project-dependency-graph-service';
import { projectLargeScheduler } from '../specs/project-large-scheduler';
import { markSpec } from '../specs/spec-status';
import { attemptSpec } from './attempt/spec-attempt';
import { type Build, isPausing, traceBuild } from './build';
import { endAttempt } from './endings';
import { settleFailure } from './settle-failure';
import { createSpecStream } from './spec-stream';

export interface QueueResult {
  /** The build has ended with one of its attempts. */
  readonly hasEnded: boolean;
  /** Of the first spec that failed for good. */
  readonly failure: AgentFailureCategory | null;
}

/** Builds one spec after the other. Those that are to be tried again come behind the others. */
export async function buildQueue(
  build: Build,
  project: Project,
  ordered: readonly ProjectSpec[],
): Promise<QueueResult> {
  const queue = [...ordered];
  const deferrals = new Map<string, number>();
  const decisions = new Map<string, number>();
  let failure: AgentFailureCategory | null = null;

  // The iterator reads the array live, so a spec pushed inside the loop still gets its turn. With
  // [A, B], where B needs A, an A that must be tried again makes it [A, B, A]; B then finds A
  // ahead of it and moves back as well: [A, B, A, B].
  for (const [place, spec] of queue.entries()) {
    const { id: specId } = spec;
    // Read anew, because earlier turns may have changed the row since the list was made.
    const status = (projectSpecRepo.get(specId) ?? spec).status;
    if (status === 'done') continue;
    if (isPausing(build)) break;

    const missing = missingPrerequisites(build, specId);
    // Waiting only helps for a prerequisite that has a turn after this place. One that failed for
    // good has none, so its dependents are blocked below.
    const later = missing.filter(({ id }) =>
      queue.some((each, at) => at > place && each.id === id),
    );
    const deferred = deferrals.get(specId) ?? 0;
    // The limit makes the loop end: without it, two specs that each wait for the other would be
    // pushed forever. Once it is reached, the spec is blocked even if a prerequisite is still
    // queued.
    if (later.length > 0 && deferred < MAX_DEFERRALS) {
      deferrals.set(specId, deferred + 1);
      markSpec(specId, 'queued', `Waiting for ${titlesOf(later)} to be retried first.`);
      queue.push(spec);
      continue;
    }
    if (missing.length > 0) {
      // The first failure is kept. If A failed and B is blocked because of it, the result names
      // the category of A.
      failure ??= 'dependency_blocked';
      block(build, specId, missing);
      continue;
    }

    const result = await buildSpec(build, project, spec, decisions.get(specId) ?? 0);
    if (result.next === 'ended') return { hasEnded: true, failure };
    // Stops the queue but leaves hasEnded false, so the caller can tell this from a build that an
    // attempt has already ended.
    if (result.next === 'leave') break;
    if (result.next === 'failed') failure ??= result.category;
    if (result.next === 'again') {
      // Only repeats that came from a decision are counted; the count goes into the next attempt's
      // settling.
      if (result.isDecision) decisions.set(specId, (decisions.get(specId) ?? 0) + 1);
      queue.push(spec);
    }
  }
  return { hasEnded: false, failure };
}

/** Specs that waited for their turn say so no more: it does not come in this build. */
export function forgetTurns(projectId: string): void {
  for (const { id, status, errorMessage } of projectSpecRepo.listByProject(projectId)) {
    // Clears the message and keeps the status; queued specs without a message are not written
    // again.
    if (status === 'queued' && errorMessage) markSpec(id, 'queued', null);
  }
}

interface Named {
  readonly id: string;
  readonly title: string;
}

const titlesOf = (specs: readonly Named[]): string => specs.map(({ title }) => title).join(', ');

/**
 * Statuses come from the database at the time of the call, titles from the build's graph. A
 * prerequisite without a row counts as missing, and one without a node is named by its id.
 */
function missingPrerequisites({ graph, projectId }: Build, specId: string): Named[] {
  const specs = new Map(projectSpecRepo.listByProject(projectId).map((spec) => [spec.id, spec]));
  const titles = new Map(graph.nodes.map((node) => [node.specId, node.title]));
  return projectDependencyGraphService
    .prerequisites(graph, specId)
    .filter((id) => specs.get(id)?.status !== 'done')
    .map((id) => ({ id, title: titles.get(id) ?? id }));
}

/**
 * This ending marks the spec failed without ending the build, so independent specs still get their
 * turn. Specs that need this one will find it not done.
 */
function block(build: Build, specId: string, missing: readonly Named[]): void {
  const noun = missing.length === 1 ? 'prerequisite' : 'prerequisites';
  endAttempt(build, specId, 'prerequisiteMissing', {
    message: `Blocked by ${noun}: ${titlesOf(missing)}. Complete or repair those specs first.`,
    facts: { prerequisiteIds: missing.map(({ id }) => id) },
  });
  traceBuild(build, {
    category: 'policy',
    name: 'Specification blocked by dependencies',
    status: 'blocked',
    specId,
    attributes: { prerequisiteCount: missing.length },
  });
}

async function buildSpec(
  build: Build,
  project: Project,
  spec: ProjectSpec,
  decisions: number,
): ReturnType<typeof settleFailure> {
  const { id: specId, title, fileName, specOrder } = spec;
  markSpec(specId, 'running', null);
  projectLargeScheduler.mark(build.projectId, specId, 'running');
  const traceId = traceBuild(build, {
    category: 'spec',
    name: title,
    status: 'running',
    specId,
    attributes: { fileName, order: specOrder + 1 },
  });
  const stream = createSpecStream(build, specId, traceId);
  const startedAt = Date.now();
  try {
    await attemptSpec(build, spec, stream);
    // The queue has no case for this value and simply moves on to the next spec.
    return { next: 'other' };
  } catch (error) {
    // The await matters: without it, the finally block would stop the spec's server while the
    // failure was still being settled.
    return await settleFailure(build, { project, spec, stream, startedAt, decisions }, error);
  } finally {
    // Nobody would know of a server that the agent has left running.
    await runService.stop(specId);
    // Runs after success and failure alike, so the duration includes settling the failure and
    // stopping the server.
    metricsRepo.record('project.spec.duration.ms', Date.now() - startedAt, specId);
  }
}
