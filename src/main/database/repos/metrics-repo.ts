import { Id } from '../../core/ids';
import { getDb, getRawDb, now } from '../client';
import type { Values } from '../connection';
import { metrics } from '../schema/settings';
import { pruneOlderThan } from './prune';

/** Samples of named numbers, such as "tasks.executed", from which the statistics are computed. */
export const metricsRepo = {
  record(metric: string, value: number, taskId?: string | null): void {
    getDb().insert(metrics, { id: Id.metric(), taskId, metric, value, timestamp: now() });
  },

  /** Values between two times, both included, in no fixed order. */
  query: (metric: string, from?: string, to?: string): number[] =>
    numbers(
      `SELECT value FROM metrics WHERE metric = :metric
       AND timestamp >= coalesce(:from, '') AND (:to IS NULL OR timestamp <= :to)`,
      { metric, from: from ?? null, to: to ?? null },
    ),

  count: (metric: string): number => getDb().count(metrics, { metric }),
  sum: (metric: string): number =>
    numbers('SELECT total(value) FROM metrics WHERE metric = ?', metric)[0] ?? 0,

  sumForTask: (metric: string, taskId: string): number =>
    metricsRepo.queryForTask(metric, taskId).reduce((sum, value) => sum + value, 0),

  /** Oldest first. The plus sign makes SQLite look among the task's few samples, not the metric's many. */
  queryForTask: (metric: string, taskId: string): number[] =>
    numbers(
      `SELECT value FROM metrics WHERE task_id = ? AND +metric = ? ORDER BY timestamp, rowid`,
      taskId,
      metric,
    ),

  /** For each metric whose name begins with the prefix: its number of samples, or their sum. */
  countLike: (prefix: string): Record<string, number> => byName('count(*)', prefix),
  sumLike: (prefix: string): Record<string, number> => byName('total(value)', prefix),

  removeLike: (prefix: string): number =>
    getRawDb().prepare('DELETE FROM metrics WHERE metric GLOB ?').run(`${prefix}*`).changes,

  pruneOlderThan: (days: number): number => pruneOlderThan('metrics', days),
};

/** The first column of every row. */
function numbers(sql: string, ...values: Values): number[] {
  const rows = getRawDb()
    .prepare(sql)
    .all(...values);
  return rows.map((row) => Number(Object.values(row)[0]));
}

/** GLOB finds a prefix through the index; LIKE would read every sample there is. */
function byName(figure: 'count(*)' | 'total(value)', prefix: string): Record<string, number> {
  const rows = getRawDb()
    .prepare(`SELECT metric, ${figure} AS figure FROM metrics WHERE metric GLOB ? GROUP BY metric`)
    .all(`${prefix}*`);
  return Object.fromEntries(rows.map(({ metric, figure }) => [metric, Number(figure)]));
}
