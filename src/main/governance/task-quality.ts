import type { QualityRates, QualitySummary, QualityTargets } from '#shared/governance/cost-quality';
import type { TaskStatus } from '#shared/task-status';

import { getDb } from '../database/client';
import { integer, type RecordOf, table, text } from '../database/table';

/** How a task went. */
export type TaskOutcome = RecordOf<typeof taskOutcomes>;

const taskOutcomes = table('task_outcomes', {
  id: text('NOT NULL'),
  status: text('NOT NULL').of<TaskStatus>(),
  retryCount: integer('NOT NULL'),
  startedAt: text(),
  completedAt: text(),
  builds: integer('NOT NULL'),
  passedBuilds: integer('NOT NULL'),
});

/** Tasks are read without their texts, which can be megabytes each. */
const OUTCOMES = `
  SELECT id, status, retry_count, started_at, completed_at,
    coalesce(builds, 0) AS builds, coalesce(passed_builds, 0) AS passed_builds
  FROM tasks LEFT JOIN (
    SELECT task_id, count(*) AS builds, sum(value = 1) AS passed_builds
    FROM metrics WHERE metric = 'build.result' GROUP BY task_id
  ) ON task_id = id`;

/** Oldest first, of the tasks created in that time. */
export const outcomesBetween = (from: string, before: string, limit: number): TaskOutcome[] =>
  getDb().read(
    taskOutcomes,
    `${OUTCOMES} WHERE created_at >= ? AND created_at < ? ORDER BY created_at, tasks.rowid LIMIT ?`,
    from,
    before,
    limit,
  );

/** Of those tasks that still exist. */
export const outcomesOf = (taskIds: readonly string[]): TaskOutcome[] =>
  getDb().read(
    taskOutcomes,
    `${OUTCOMES} WHERE id IN (SELECT value FROM json_each(?))`,
    JSON.stringify(taskIds),
  );

const isCompleted = ({ status }: TaskOutcome) => status === 'COMPLETED';
const isFailed = ({ status }: TaskOutcome) => status === 'FAILED' || status === 'BLOCKED';

export function qualityRates(tasks: readonly TaskOutcome[]): QualityRates {
  const completed = tasks.filter(isCompleted).length;
  const ended = tasks.filter((task) => isCompleted(task) || isFailed(task));
  const retried = ended.filter(({ retryCount }) => retryCount > 0).length;
  const builds = sum(tasks.map((task) => task.builds));
  const passedBuilds = sum(tasks.map((task) => task.passedBuilds));
  const durations = tasks.map(durationOf).filter((duration) => duration >= 0);
  return {
    successRate: ratio(completed, ended.length),
    buildSuccessRate: ratio(passedBuilds, builds),
    retryRate: ratio(retried, ended.length),
    averageDurationMs: durations.length > 0 ? Math.round(sum(durations) / durations.length) : null,
  };
}

/** The quality of these tasks, measured against the targets. What is not known misses none. */
export function qualityForTasks(
  tasks: readonly TaskOutcome[],
  targets: QualityTargets,
): Omit<QualitySummary, 'truncated'> {
  const rates = qualityRates(tasks);
  const { successRate, buildSuccessRate, retryRate } = rates;
  const isBelowTarget =
    (successRate ?? 1) < targets.minimumSuccessRate ||
    (buildSuccessRate ?? 1) < targets.minimumBuildSuccessRate ||
    (retryRate ?? 0) > targets.maximumRetryRate;
  const targetState = isBelowTarget ? 'warning' : 'healthy';
  return {
    analyzedTasks: tasks.length,
    completedTasks: tasks.filter(isCompleted).length,
    failedTasks: tasks.filter(isFailed).length,
    ...rates,
    targetState: successRate === null ? 'insufficient-data' : targetState,
  };
}

/** Not a number when the task has not both times. */
const durationOf = ({ startedAt, completedAt }: TaskOutcome): number =>
  Date.parse(completedAt ?? '') - Date.parse(startedAt ?? '');

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);

const ratio = (part: number, whole: number) => (whole > 0 ? part / whole : null);
