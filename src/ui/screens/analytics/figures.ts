import type { TaskOutcome } from '#shared/records/task';
import { ACTIVE_TASK_STATUSES, type TaskStatus } from '#shared/task-status';

import { runDuration } from '../../kit/activity/durations';
import { statusColor } from '../../kit/badge/status-tone';
import { localIsoDate } from '../../kit/date/calendar';
import { momentText } from '../../kit/time/moment-text';
import { type Period, daysOf } from './period';

const MOST_DAYS = 60;
/** Queued and running work. */
const ACTIVE: readonly TaskStatus[] = ['CREATED', 'QUEUED', ...ACTIVE_TASK_STATUSES];

/** Rates are fractions from 0 to 1. */
export interface TaskStats {
  readonly total: number;
  readonly completed: number;
  readonly failed: number;
  readonly active: number;
  readonly successRate: number;
  readonly failRate: number;
  /** How many more there are than in the time of the same length before. */
  readonly totalDelta: number;
}

export interface DayBucket {
  /** "Jan 5" */
  readonly label: string;
  /** "YYYY-MM-DD" */
  readonly date: string;
  readonly total: number;
  readonly completed: number;
  readonly failed: number;
}

export interface StatusShare {
  readonly status: TaskStatus;
  readonly count: number;
  /** From 0 to 1. */
  readonly pct: number;
  readonly color: string;
}

/** `before` is how many there were in the time of the same length before. */
export function statsOf(filtered: readonly TaskOutcome[], before: number): TaskStats {
  const count = (...statuses: readonly TaskStatus[]) =>
    filtered.filter(({ status }) => statuses.includes(status)).length;
  const total = filtered.length;
  const [completed, failed] = [count('COMPLETED'), count('FAILED')];
  return {
    total,
    completed,
    failed,
    active: count(...ACTIVE),
    successRate: total && completed / total,
    failRate: total && failed / total,
    totalDelta: total - before,
  };
}

/** One bucket for each day, of the first 60. */
export function buildDailyBuckets(filtered: readonly TaskOutcome[], period: Period): DayBucket[] {
  const byDay = Map.groupBy(filtered, ({ createdAt }) => localIsoDate(new Date(createdAt)));
  return daysOf(period, MOST_DAYS).map((day) => {
    const date = localIsoDate(day);
    const tasks = byDay.get(date) ?? [];
    return {
      label: momentText(day, 'day'),
      date,
      total: tasks.length,
      completed: tasks.filter(({ status }) => status === 'COMPLETED').length,
      failed: tasks.filter(({ status }) => status === 'FAILED').length,
    };
  });
}

/** The most frequent status first. */
export function statusSharesOf(filtered: readonly TaskOutcome[]): StatusShare[] {
  return [...Map.groupBy(filtered, ({ status }) => status)]
    .map(([status, { length }]) => ({
      status,
      count: length,
      pct: length / filtered.length,
      color: statusColor(status),
    }))
    .sort((one, other) => other.count - one.count);
}

/** How long a task ran; a dash for one that did not, or that still runs. */
export function duration({ startedAt, completedAt }: TaskOutcome): string {
  const ms = Date.parse(completedAt ?? '') - Date.parse(startedAt ?? '');
  return Number.isNaN(ms) ? '–' : runDuration(ms);
}
