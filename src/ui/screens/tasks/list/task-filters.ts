import { ACTIVE_TASK_STATUSES, TASK_STATUSES } from '#shared/task-status';

import { statusText } from '../../../kit/badge/status-text';
import { localIsoDate } from '../../../kit/date/calendar';
import { compareTexts } from '../../../services/compare-texts';
import { ROW_TYPES, type TaskRow } from './task-row';

/** What the list shows. Saved views keep it under these names. */
export interface TaskFilters {
  readonly search: string;
  readonly status: string;
  readonly type: string;
  /** The name of a folder. */
  readonly project: string;
  /** Days of the user's own calendar, both included: "2026-12-21", or an empty text. */
  readonly fromDate: string;
  readonly toDate: string;
}

export const ALL = 'ALL';

export const NO_FILTERS: TaskFilters = {
  search: '',
  status: ALL,
  type: ALL,
  project: ALL,
  fromDate: '',
  toDate: '',
};

export const TYPE_OPTIONS = [{ value: ALL, label: 'All types' }, ...ROW_TYPES];

export const STATUS_OPTIONS = [
  { value: ALL, label: 'All statuses' },
  { value: 'ACTIVE', label: 'Active (in progress)' },
  ...TASK_STATUSES.map((status) => ({ value: status, label: statusText(status) })),
  { value: 'ENABLED', label: 'Enabled schedules' },
  { value: 'PAUSED_SCHEDULE', label: 'Paused schedules' },
];

/** How many of the filters leave something out. */
export function countFilters(filters: TaskFilters): number {
  const { search, status, type, project, fromDate, toDate } = filters;
  const choices = [status, type, project].filter((choice) => choice !== ALL);
  return [search.trim(), fromDate, toDate, ...choices].filter(Boolean).length;
}

export function isSameFilters(one: TaskFilters, other: TaskFilters): boolean {
  const keys = Object.keys(NO_FILTERS) as (keyof TaskFilters)[];
  return keys.every((key) => one[key] === other[key]);
}

/** The rows that pass every filter, newest first. */
export function filterRows(rows: readonly TaskRow[], filters: TaskFilters): TaskRow[] {
  const { type, project, fromDate, toDate } = filters;
  const search = filters.search.trim().toLowerCase();
  const isDay = (row: TaskRow) => {
    if (!fromDate && !toDate) return true;
    const day = localIsoDate(new Date(row.createdAt));
    return day >= fromDate && (!toDate || day <= toDate);
  };
  return rows
    .filter(
      (row) =>
        row.name.toLowerCase().includes(search) &&
        hasStatus(row, filters.status) &&
        (type === ALL || row.type === type) &&
        (project === ALL || row.project === project) &&
        isDay(row),
    )
    .sort((one, other) => compareTexts(other.createdAt, one.createdAt));
}

function hasStatus({ status }: TaskRow, wanted: string): boolean {
  if (wanted === ALL) return true;
  if (wanted === 'QUEUED') return status === 'QUEUED' || status === 'CREATED';
  if (wanted === 'ACTIVE') return ACTIVE_TASK_STATUSES.some((active) => active === status);
  return status === wanted;
}
