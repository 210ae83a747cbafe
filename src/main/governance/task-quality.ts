/*
 * Works out success, build and retry rates from the stored tasks and their build results, either
 * for a span of time or for given groups of tasks. Both queries are put together from the same SQL
 * fragments, and both results go through the same function, so a rate means the same in each. The
 * fragments rely on each other's column names: the outcomes supply the id that the builds are
 * joined on, and the sums read the columns of both.
 */
import type { QualityRates, QualitySummary, QualityTargets } from '#shared/governance/cost-quality';

import { getDb } from '../database/client';
import { flag, integer, real, type RecordOf, table } from '../database/table';

// The database does the counting: a month can have tens of thousands of tasks, with long texts.

const TOTALS = {
  tasks: integer('NOT NULL'),
  completed: integer('NOT NULL'),
  failed: integer('NOT NULL'),
  retried: integer('NOT NULL'),
  builds: integer('NOT NULL'),
  passedBuilds: integer('NOT NULL'),
  averageDurationMs: real(),
};
const monthTotals = table('month_totals', { ...TOTALS, truncated: flag('NOT NULL') });
const groupTotals = table('group_totals', { ...TOTALS, position: integer('NOT NULL') });

/**
 * Comparisons give 1 or 0 in SQLite, so adding them up counts tasks. A retry counts only once the
 * task has completed, failed or been blocked, which keeps the retry rate at 1 or below. The
 * duration is in milliseconds, and null while either time is missing.
 */
const OUTCOMES = `
  SELECT id,
    status = 'COMPLETED' AS completed,
    status IN ('FAILED', 'BLOCKED') AS failed,
    retry_count > 0 AND status IN ('COMPLETED', 'FAILED', 'BLOCKED') AS retried,
    1000 * (unixepoch(completed_at, 'subsec') - unixepoch(started_at, 'subsec')) AS duration
  FROM tasks`;

/**
 * Builds are grouped to one row per task before the join; otherwise a task with three builds would
 * count as three tasks.
 */
const WITH_BUILDS = `
  LEFT JOIN (
    SELECT task_id, count(*) AS builds, sum(value = 1) AS passed_builds
    FROM metrics WHERE metric = 'build.result' GROUP BY task_id
  ) ON task_id = id`;

/**
 * Unlike sum(), total() gives 0 rather than null when there is nothing to add, as for tasks
 * without builds.
 */
const SUMS = `
  count(*) AS tasks,
  total(completed) AS completed,
  total(failed) AS failed,
  total(retried) AS retried,
  total(builds) AS builds,
  total(passed_builds) AS passed_builds,
  avg(duration) FILTER (WHERE duration >= 0) AS average_duration_ms`;

/**
 * The quality of the tasks created in that time, measured against the targets. What is not known
 * misses none. Where there are more tasks than the limit, the oldest count.
 */
export function qualityBetween(
  from: string,
  before: string,
  limit: number,
  targets: QualityTargets,
): QualitySummary {
  // The start is included and the end is not, so adjoining spans share no task.
  const created = 'created_at >= :from AND created_at < :before';
  // The limit applies before the sums, but the count ignores it: with 130 tasks and a limit of
  // 100, the 100 oldest are summed and truncated is true.
  const [totals] = getDb().read(
    monthTotals,
    `SELECT ${SUMS}, (SELECT count(*) > :limit FROM tasks WHERE ${created}) AS truncated
     FROM (${OUTCOMES} WHERE ${created} ORDER BY created_at LIMIT :limit) ${WITH_BUILDS}`,
    { from, before, limit },
  );
  const rates = ratesOf(totals);
  const { successRate, buildSuccessRate, retryRate } = rates;
  const isBelowTarget =
    (successRate ?? 1) < targets.minimumSuccessRate ||
    (buildSuccessRate ?? 1) < targets.minimumBuildSuccessRate ||
    (retryRate ?? 0) > targets.maximumRetryRate;
  // Used only if some task has completed or failed. Without a success rate the state is
  // insufficient data, even if the builds miss their target.
  const targetState = isBelowTarget ? 'warning' : 'healthy';
  return {
    analyzedTasks: totals?.tasks ?? 0,
    truncated: totals?.truncated ?? false,
    completedTasks: totals?.completed ?? 0,
    failedTasks: totals?.failed ?? 0,
    ...rates,
    targetState: successRate === null ? 'insufficient-data' : targetState,
  };
}

/** Measures groups of tasks, given by their ids. Those that no longer exist do not count. */
export function measureGroups(
  groups: readonly (readonly string[])[],
): (position: number) => QualityRates {
  // Each task is worked out once, then joined to every group that names it. For [["a","b"],["b"]],
  // b counts at positions 0 and 1.
  const found = getDb().read(
    groupTotals,
    `WITH outcomes AS MATERIALIZED (
       SELECT * FROM (${OUTCOMES} WHERE id IN (SELECT value FROM json_each(:ids))) ${WITH_BUILDS}
     )
     SELECT ${SUMS}, part.key AS position
     FROM json_each(:groups) AS part, json_each(part.value) AS member
     JOIN outcomes ON outcomes.id = member.value GROUP BY part.key`,
    { ids: JSON.stringify([...new Set(groups.flat())]), groups: JSON.stringify(groups) },
  );
  const totals = new Map(found.map((group) => [group.position, group]));
  // A group of which no task was found has no row, and its rates are all null.
  return (position) => ratesOf(totals.get(position));
}

function ratesOf({
  completed = 0,
  failed = 0,
  retried = 0,
  builds = 0,
  passedBuilds = 0,
  averageDurationMs = null,
}: Partial<RecordOf<typeof groupTotals>> = {}): QualityRates {
  return {
    successRate: ratio(completed, completed + failed),
    buildSuccessRate: ratio(passedBuilds, builds),
    retryRate: ratio(retried, completed + failed),
    averageDurationMs: averageDurationMs === null ? null : Math.round(averageDurationMs),
  };
}

/**
 * Null keeps "nothing to measure" apart from a rate of 0. With 6 completed, 2 failed and 4
 * unfinished tasks, the success rate is 6 / 8 = 0.75.
 */
const ratio = (part: number, whole: number) => (whole > 0 ? part / whole : null);
