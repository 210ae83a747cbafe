import type { Schedule } from '#shared/records/schedule';
import type { Task } from '#shared/records/task';
import { triggerOf } from '#shared/task-source';
import type { TaskStatus } from '#shared/task-status';

import { compareTexts } from '../../../services/compare-texts';

/** What started a task, in the user's words. */
export const ROW_TYPES = [
  { value: 'normal', label: 'Normal' },
  { value: 'scheduled', label: 'Scheduled' },
  { value: 'email', label: 'Email' },
  { value: 'telegram', label: 'Telegram' },
  { value: 'webhook', label: 'Webhook' },
] as const;
export type RowType = (typeof ROW_TYPES)[number]['value'];

interface RowFacts {
  /** Tells it from all other rows, schedules and tasks alike. */
  readonly key: string;
  readonly id: string;
  readonly name: string;
  readonly type: RowType;
  readonly status: TaskStatus | 'ENABLED' | 'PAUSED_SCHEDULE';
  readonly createdAt: string;
  readonly workspaceRoot: string | null;
  /** The last part of the workspace folder's path, or an empty text. */
  readonly project: string;
  /** How often it ran. A schedule starts tasks, and has no runs of its own. */
  readonly runs: number;
  readonly errorMessage: string | null;
}

/** A line of the list: a task, or a schedule that starts tasks. */
export type TaskRow =
  | (RowFacts & { readonly isSchedule: false; readonly raw: Task })
  | (RowFacts & { readonly isSchedule: true; readonly raw: Schedule });

/** Rows by their records: a record that did not change keeps its row, and its line stays as it is. */
const rows = new WeakMap<Task | Schedule, TaskRow>();

export const rowKey = (id: string, isSchedule: boolean): string => `${id}-${isSchedule}`;

/** Tasks and schedules, newest first. */
export function rowsOf(tasks: readonly Task[], schedules: readonly Schedule[]): TaskRow[] {
  return [
    // Those only hold a folder open for a workspace window. There is no run to follow.
    ...tasks.filter(({ source }) => source !== 'project').map(taskRow),
    ...schedules.map(scheduleRow),
  ].sort((one, other) => compareTexts(other.createdAt, one.createdAt));
}

/** The schedule that started the task. */
export function scheduleIdOf({ source }: Task): string | undefined {
  const started = triggerOf(source);
  return started?.trigger === 'scheduler' ? started.which : undefined;
}

export function typeOfSource(source: Task['source']): RowType {
  const { trigger, which } = triggerOf(source) ?? {};
  if (trigger === 'scheduler') return 'scheduled';
  if (trigger === 'webhook' && which === 'telegram') return 'telegram';
  return trigger ?? 'normal';
}

/** The last part of a path, whichever system wrote it. */
export function folderName(path: string | null): string {
  return path?.split(/[\\/]/).findLast(Boolean) ?? '';
}

function taskRow(task: Task): TaskRow {
  const known = rows.get(task);
  if (known) return known;
  const row: TaskRow = {
    ...factsOf(task, false),
    type: typeOfSource(task.source),
    status: task.status,
    runs: task.retryCount + 1,
    errorMessage: task.errorMessage,
    isSchedule: false,
    raw: task,
  };
  rows.set(task, row);
  return row;
}

function scheduleRow(schedule: Schedule): TaskRow {
  const known = rows.get(schedule);
  if (known) return known;
  const row: TaskRow = {
    ...factsOf(schedule, true),
    type: 'scheduled',
    status: schedule.enabled ? 'ENABLED' : 'PAUSED_SCHEDULE',
    runs: 0,
    errorMessage: null,
    isSchedule: true,
    raw: schedule,
  };
  rows.set(schedule, row);
  return row;
}

function factsOf({ id, name, createdAt, workspaceRoot }: Task | Schedule, isSchedule: boolean) {
  return {
    key: rowKey(id, isSchedule),
    id,
    name,
    createdAt,
    workspaceRoot,
    project: folderName(workspaceRoot),
  };
}
