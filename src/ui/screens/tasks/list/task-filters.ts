/*
 * Declares what the task list can be filtered by and how a row matches each choice. TASK_FILTERS
 * is the one definition: the open state, NO_FILTERS, is derived from it, and the list view filters
 * with it. Values from outside, such as a query or a saved view, go through knownStatus and
 * knownType first.
 */
import { ACTIVE_TASK_STATUSES, TASK_STATUSES } from '#shared/task-status';

import { statusText } from '../../../kit/badge/status-text';
import {
  ALL,
  type CollectionFilters,
  type FilterValues,
  openFilters,
} from '../../../kit/collection/filters';
import { localIsoDate } from '../../../kit/date/calendar';
import { ROW_TYPES, type TaskRow } from './task-row';

type FilterName = 'search' | 'type' | 'status' | 'project' | 'fromDate' | 'toDate';

/** Saved views keep the values under these names. */
export type TaskFilters = FilterValues<FilterName>;

/**
 * ACTIVE, ENABLED and PAUSED_SCHEDULE are choices beside the task statuses. The last is kept apart
 * from PAUSED, which belongs to tasks.
 */
const STATUSES = [
  { value: 'ACTIVE', label: 'Active (in progress)' },
  ...TASK_STATUSES.map((status) => ({ value: status, label: statusText(status) })),
  { value: 'ENABLED', label: 'Enabled schedules' },
  { value: 'PAUSED_SCHEDULE', label: 'Paused schedules' },
];

export const TASK_FILTERS: CollectionFilters<TaskRow, FilterName> = {
  search: { kind: 'search', label: 'Search by name', text: ({ name }) => name },
  type: {
    kind: 'choice',
    label: 'Type',
    all: 'All types',
    options: ROW_TYPES,
    matches: (row, type) => row.type === type,
  },
  status: {
    kind: 'choice',
    label: 'Status',
    all: 'All statuses',
    options: STATUSES,
    matches: hasStatus,
  },
  project: {
    kind: 'choice',
    label: 'Project',
    all: 'All projects',
    // The set removes duplicates, and rows without a folder have an empty project, which is no
    // choice.
    options: (rows) =>
      [...new Set(rows.map(({ project }) => project))]
        .filter(Boolean)
        .sort((one, other) => one.localeCompare(other))
        .map((project) => ({ value: project, label: project })),
    matches: (row, project) => row.project === project,
  },
  fromDate: { kind: 'day', label: 'From', matches: (row, day) => dayOf(row) >= day },
  toDate: { kind: 'day', label: 'To', matches: (row, day) => dayOf(row) <= day },
};

export const NO_FILTERS = openFilters(TASK_FILTERS);

/** Only what the list offers to choose. */
export const knownStatus = (value: unknown) => knownIn(STATUSES, value);
export const knownType = (value: unknown) => knownIn(ROW_TYPES, value);

/**
 * Compares by the names in NO_FILTERS, so extra keys on either side do not count.
 */
export function isSameFilters(one: TaskFilters, other: TaskFilters): boolean {
  const names = Object.keys(NO_FILTERS) as FilterName[];
  return names.every((name) => one[name] === other[name]);
}

/**
 * Must stay a function declaration: TASK_FILTERS reads it while the module loads, before this line
 * is reached.
 */
function hasStatus({ status }: TaskRow, wanted: string): boolean {
  if (wanted === 'QUEUED') return status === 'QUEUED' || status === 'CREATED';
  if (wanted === 'ACTIVE') return ACTIVE_TASK_STATUSES.some((active) => active === status);
  return status === wanted;
}

const dayOf = ({ createdAt }: TaskRow) => localIsoDate(new Date(createdAt));

/**
 * Gives undefined for null or an unknown value, and ALL for ALL itself.
 */
const knownIn = (options: readonly { readonly value: string }[], wanted: unknown) =>
  [ALL, ...options.map(({ value }) => value)].find((value) => value === wanted);
