/*
 * Keeps the state of a project's build in the database: one row for the run and one for each spec
 * in it. Beginning a build replaces the rows of the previous one, later calls move single specs or
 * the whole run on, and recovery turns interrupted work back into waiting work. Which specs run
 * next is not decided here; the snapshot supplies the items for that choice. Limits are kept apart
 * in the settings, and each run holds its own copy of those it began with.
 */
import { randomUUID } from 'node:crypto';
import { availableParallelism, totalmem } from 'node:os';

import type { ProjectDependencyGraph } from '#shared/projects/dependency-graph';
import type { ProjectSpec } from '#shared/records/project';

import { getDb, now, safeParse, withTransaction } from '../../database/client';
import { settingsRepo } from '../../database/repos/settings-repo';
import {
  projectSchedulerItems,
  projectSchedulerRuns,
  type SchedulerItemStatus,
} from '../../database/schema/project-assurance';
import type { RecordOf } from '../../database/table';
import { countsAsDone, type ProjectSchedulerLimits } from './scheduler-plan';

export const LIMITS_KEY_PREFIX = 'project.scheduler.limits.';
/**
 * The ceiling for each of the five limits, applied in normalize.
 */
const MAX_CONCURRENCY = 32;
const GIB = 2 ** 30;

type Run = RecordOf<typeof projectSchedulerRuns>;
export type SchedulerItem = RecordOf<typeof projectSchedulerItems>;

export interface SchedulerSnapshot extends Omit<Run, 'limitsJson'> {
  readonly limits: ProjectSchedulerLimits;
  readonly items: readonly SchedulerItem[];
}

/** A model on this machine shares its memory and processors among all that it does. */
export function defaultProjectSchedulerLimits(localModel: boolean): ProjectSchedulerLimits {
  // With 16 GiB and 12 processors, memory allows 2 and processors allow 3, so 2 run at once. Less
  // than 8 GiB or fewer than 4 processors would give 0, which is raised to 1.
  const atOnce = localModel
    ? Math.max(
        1,
        Math.min(4, Math.floor(totalmem() / (8 * GIB)), Math.floor(availableParallelism() / 4)),
      )
    : 4;
  return { global: atOnce, provider: atOnce, model: atOnce, workspace: 1, repository: 1 };
}

/** Records where the build of a project stands, so that a crash loses nothing of it. */
export const projectLargeScheduler = {
  limits: (projectId: string, localModel: boolean): ProjectSchedulerLimits =>
    normalize(
      safeParse<Partial<ProjectSchedulerLimits>>(
        settingsRepo.get(LIMITS_KEY_PREFIX + projectId),
        {},
      ),
      defaultProjectSchedulerLimits(localModel),
    ),

  configure(
    projectId: string,
    patch: Partial<ProjectSchedulerLimits>,
    localModel = false,
  ): ProjectSchedulerLimits {
    // Fields missing from the patch keep their stored or default value. The complete set is
    // written back, so later changes to the defaults no longer reach a project that was configured
    // once.
    const limits = normalize(patch, projectLargeScheduler.limits(projectId, localModel));
    settingsRepo.set(LIMITS_KEY_PREFIX + projectId, JSON.stringify(limits));
    return limits;
  },

  /** Begins to record a new build. What earlier builds tried stays counted. */
  begin: ({
    projectId,
    graph,
    specs,
    providerId,
    model,
    limits,
  }: {
    readonly projectId: string;
    readonly graph: Pick<ProjectDependencyGraph, 'revision' | 'fingerprint'>;
    readonly specs: readonly ProjectSpec[];
    readonly providerId: string | null;
    readonly model: string | null;
    readonly limits: ProjectSchedulerLimits;
  }): SchedulerSnapshot =>
    withTransaction(() => {
      // One time for the run and all its items, so the rows of a build agree.
      const time = now();
      const runId = randomUUID();
      const db = getDb();
      db.delete(projectSchedulerRuns, { projectId });
      // The limits are brought into range here as well, because they come from the caller and need
      // not have passed through configure.
      const run = db.insert(projectSchedulerRuns, {
        projectId,
        runId,
        graphRevision: graph.revision,
        graphFingerprint: graph.fingerprint,
        status: 'running',
        limitsJson: JSON.stringify(normalize(limits, defaultProjectSchedulerLimits(false))),
        createdAt: time,
        updatedAt: time,
      });
      // Has to be read before the items are deleted, as the counts are carried over from those
      // rows. A spec that is not part of the new build gets no row, and its count is lost.
      const attempts = new Map(itemsOf(projectId).map((item) => [item.specId, item.attempt]));
      db.delete(projectSchedulerItems, { projectId });
      for (const spec of specs) {
        // Finished specs are recorded too, so the snapshot covers the whole build. Their
        // completion time is the start of this run, not the moment they were built.
        const isDone = countsAsDone(spec);
        db.insert(projectSchedulerItems, {
          projectId,
          runId,
          specId: spec.id,
          status: isDone ? 'done' : 'queued',
          sequence: spec.specOrder,
          waitCycles: 0,
          attempt: attempts.get(spec.id) ?? 0,
          providerId,
          model,
          completedAt: isDone ? time : null,
          updatedAt: time,
        });
      }
      return toSnapshot(run);
    }),

  // Null when no build was ever begun for the project.
  snapshot(projectId: string): SchedulerSnapshot | null {
    const run = getDb().one(projectSchedulerRuns, { projectId });
    return run && toSnapshot(run);
  },

  mark(projectId: string, specId: string, status: SchedulerItemStatus): void {
    const time = now();
    const hasEnded = status === 'done' || status === 'failed' || status === 'cancelled';
    // Only the change to running raises the attempt, so marking it twice counts two attempts. Any
    // mark clears the time until which the provider held the spec back. The start time stays when
    // a spec ends, so both ends of the attempt can be read.
    changeItem(projectId, specId, ({ attempt }) => ({
      status,
      ...(status === 'running' && { attempt: attempt + 1, startedAt: time }),
      completedAt: hasEnded ? time : null,
      availableAt: null,
    }));
  },

  /** The provider takes no more for now. That is no failure of the spec. */
  backpressure: (projectId: string, specId: string, availableAt: string): void =>
    changeItem(projectId, specId, ({ waitCycles }) => ({
      status: 'backpressured',
      availableAt,
      waitCycles: waitCycles + 1,
    })),

  // The type leaves out "running", which only begin sets. The items are not touched.
  finish: (projectId: string, status: Exclude<Run['status'], 'running'>): void =>
    void getDb().update(projectSchedulerRuns, { projectId }, { status, updatedAt: now() }),

  /** Puts back what an earlier process was building. */
  recover: (projectId: string): void =>
    withTransaction(() => {
      const updatedAt = now();
      // Attempts are not taken back, so an interrupted try still counts. Items that were held back
      // keep their status and their time.
      getDb().update(
        projectSchedulerItems,
        { projectId, status: ['admitted', 'running'] },
        { status: 'queued', startedAt: null, updatedAt },
      );
      // Only a run still marked as running is paused. One that had already finished keeps its
      // outcome.
      getDb().update(
        projectSchedulerRuns,
        { projectId, status: 'running' },
        { status: 'paused', updatedAt },
      );
    }),
};

function changeItem(
  projectId: string,
  specId: string,
  patchOf: (item: SchedulerItem) => Partial<SchedulerItem>,
): void {
  // Reading and writing share a transaction, because patches such as attempt + 1 build on the
  // value just read.
  withTransaction(() => {
    const updatedAt = now();
    const item = getDb().one(projectSchedulerItems, { projectId, specId });
    // A spec without an item is passed over, but the run below still gets its new time.
    if (item) {
      const patch = { ...patchOf(item), updatedAt };
      getDb().update(projectSchedulerItems, { projectId, specId }, patch);
    }
    getDb().update(projectSchedulerRuns, { projectId }, { updatedAt });
  });
}

/**
 * The id breaks ties between specs with the same place, so the order is the same on each read.
 */
const itemsOf = (projectId: string): SchedulerItem[] =>
  getDb().list(projectSchedulerItems, {
    where: { projectId },
    order: ['sequence asc', 'specId asc'],
  });

/**
 * The stored JSON is replaced by parsed limits, and text that cannot be parsed gives the defaults
 * for a model that is not local.
 */
const toSnapshot = ({ limitsJson, ...run }: Run): SchedulerSnapshot => ({
  ...run,
  limits: safeParse(limitsJson, defaultProjectSchedulerLimits(false)),
  items: itemsOf(run.projectId),
});

/** Whole numbers from 1 on. What is no number stays as it was. */
function normalize(
  { global, provider, model, workspace, repository }: Partial<ProjectSchedulerLimits>,
  fallback: ProjectSchedulerLimits,
): ProjectSchedulerLimits {
  // Fractions are cut off before the range is applied: 2.9 becomes 2, 0.5 becomes 1 and 99 becomes
  // 32. Infinity, NaN and text such as "3" are not clamped but give way to the fallback.
  const limit = (given: unknown, otherwise: number) =>
    typeof given === 'number' && Number.isFinite(given)
      ? Math.min(MAX_CONCURRENCY, Math.max(1, Math.trunc(given)))
      : otherwise;
  return {
    global: limit(global, fallback.global),
    provider: limit(provider, fallback.provider),
    model: limit(model, fallback.model),
    workspace: limit(workspace, fallback.workspace),
    repository: limit(repository, fallback.repository),
  };
}
