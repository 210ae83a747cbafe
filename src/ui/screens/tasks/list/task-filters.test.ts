/*
 * Checks the list's filters against rows built by the real rowsOf, so that sorting, row types and
 * project names are tested along with the matching. A second table checks how folder names are cut
 * from paths.
 */
import type { Schedule } from '#shared/records/schedule';
import type { Task } from '#shared/records/task';

import { filterRecords } from '../../../kit/collection/filters';
import { NO_FILTERS, TASK_FILTERS } from './task-filters';
import { folderName, rowsOf } from './task-row';

/**
 * Noon in UTC falls on the same calendar day from UTC-12 to just short of UTC+12, which keeps the
 * day filters steady across those time zones.
 */
const task = (name: string, status: string, more: Partial<Task> = {}) =>
  ({ id: name, name, status, createdAt: '2027-01-01T12:00:00Z', source: 'user', ...more }) as Task;
const schedule = (id: string, enabled: boolean) =>
  ({ id, name: id, enabled, createdAt: '2027-01-02T12:00:00Z' }) as Schedule;

const rows = rowsOf(
  [
    task('Created', 'CREATED'),
    task('Queued', 'QUEUED', { source: 'webhook:telegram' }),
    task('Held', 'PAUSED', { workspaceRoot: String.raw`C:\work\shop` }),
    task('Run', 'COMPLETED', { source: 'scheduler:Off' }),
    task('Old', 'FAILED', { createdAt: '2026-12-01T12:00:00Z', source: 'email:gmail' }),
    task('Folder', 'COMPLETED', { source: 'project' }),
  ],
  [schedule('On', true), schedule('Off', false)],
);

// Schedules are a day newer, so they come first. The row named Folder is missing even without
// filters, as rowsOf drops the source 'project'. Both day limits include their own day.
it.each([
  [{}, ['On', 'Off', 'Created', 'Queued', 'Held', 'Run', 'Old']],
  [{ search: ' HEL ' }, ['Held']],
  [{ status: 'QUEUED' }, ['Created', 'Queued']],
  [{ status: 'ACTIVE' }, ['Held']],
  [{ status: 'ENABLED' }, ['On']],
  [{ status: 'PAUSED_SCHEDULE' }, ['Off']],
  [{ type: 'telegram' }, ['Queued']],
  [{ type: 'scheduled' }, ['On', 'Off', 'Run']],
  [{ project: 'shop' }, ['Held']],
  [{ toDate: '2026-12-01' }, ['Old']],
  [{ fromDate: '2027-01-02' }, ['On', 'Off']],
])('shows of all rows for %o', (filters, names) => {
  const found = filterRecords(rows, TASK_FILTERS, { ...NO_FILTERS, ...filters });
  expect(found.map(({ name }) => name)).toEqual(names);
});

it.each([
  ['/home/ada/shop/', 'shop'],
  ['D:\\', 'D:'],
  [null, ''],
])('names the folder %s', (path, name) => {
  expect(folderName(path)).toBe(name);
});
