/*
 * Checks queries over the program's own tables, mainly tasks. Before each test 300 tasks are
 * inserted: 100 FAILED and 200 COMPLETED, one minute apart, and the expected counts follow from
 * these. Queries go through dashboardService, either directly or through countOf, which reduces a
 * KPI to its number.
 */
import { beforeEach, expect, test } from 'vitest';

import type { TaskStatus } from '#shared/task-status';

import { getDb, getRawDb } from '../database/client';
import { taskCheckpoints, tasks } from '../database/schema/tasks';
import { dashboardService } from './dashboard-service';
import { rowsOf, useDashboards } from './dashboards.fixture';

useDashboards();

const TASKS = { sourceType: 'internal', connectorId: 'tasks' };

function addTask(number: number, status: TaskStatus, fields: { prompt?: string } = {}): void {
  // The number is used as minutes after the start of 2030, so a higher number is a later task and
  // sorting by createdAt is predictable.
  const createdAt = new Date(Date.UTC(2030, 0, 1, 0, number)).toISOString();
  const times = { createdAt, updatedAt: createdAt };
  const id = `T${number}`;
  getDb().insert(tasks, {
    id,
    name: `Task ${number}`,
    workflowId: 'W',
    status,
    ...times,
    ...fields,
  });
}

beforeEach(() =>
  getRawDb().transaction(() => {
    for (let number = 0; number < 300; number++) {
      addTask(number, number % 3 === 0 ? 'FAILED' : 'COMPLETED');
    }
  }),
);

const countOf = async (query: object, globalFilterValues = {}) => {
  const result = await dashboardService.queryData(TASKS, query, 'kpi', { globalFilterValues });
  // Gives false for a result that is no scalar, which then fails the comparison with a number.
  return result.type === 'scalar' && result.value;
};

test('counts over all rows, as they are now', async () => {
  expect(await countOf({})).toBe(300);
  // Asks again after an insert, so an answer kept from the first count would show. Number 300 is
  // the 101st failed task.
  addTask(300, 'FAILED');
  expect(await countOf({})).toBe(301);
  const failed = [{ field: 'STATUS', operator: 'equals', value: 'failed' }];
  expect(await countOf({ filters: failed })).toBe(101);
});

// The value all filters nothing, case does not matter, and several values are alternatives: no
// task is QUEUED, so failed and QUEUED leave 100.
test.each([
  ['all', 300],
  ['', 300],
  ['failed', 100],
  [['failed', 'QUEUED'], 100],
  [['FAILED', 'COMPLETED'], 300],
])('a dashboard filter for the status %j leaves %i tasks', async (status, count) => {
  expect(await countOf({}, { status })).toBe(count);
});

test('a table has whole records of its page, sorted over all', async () => {
  // A prompt of three million characters, while the whole result must stay below two million: long
  // texts are shortened in a table.
  addTask(301, 'BLOCKED', { prompt: 'x'.repeat(3_000_000) });
  const result = await dashboardService.queryData(
    TASKS,
    {
      sort: [{ field: 'createdAt', direction: 'desc' }],
      limit: 2,
      calculatedFormulas: [{ name: 'next', expression: '[retryCount] + 1' }],
    },
    'table',
  );
  expect(result).toMatchObject({
    totalRows: 301,
    pageSize: 2,
    rows: [
      { id: 'T301', status: 'BLOCKED', isHeld: false, next: 1 },
      { id: 'T299', name: 'Task 299' },
    ],
  });
  expect(JSON.stringify(result).length).toBeLessThan(2_000_000);
});

test('groups of a table keep all of their rows', async () => {
  const query = {
    dimensionFields: [{ field: 'status' }],
    metricFields: [{ field: 'id', aggregation: 'count', alias: 'tasks' }],
  };
  expect(await dashboardService.queryData(TASKS, query, 'table')).toMatchObject({
    columns: ['status', 'tasks'],
    rows: [
      { status: 'COMPLETED', tasks: 200 },
      { status: 'FAILED', tasks: 100 },
    ],
  });
});

test('a table of another name gives its own columns, and an unknown one is no other', async () => {
  getDb().insert(taskCheckpoints, { id: 'C', taskId: 'T1', state: '{}' });
  // This table gives its columns as the database names them, task_id, whereas tasks gives
  // createdAt.
  const checkpoints = await rowsOf({ connectorId: 'task_checkpoints' });
  expect(checkpoints).toEqual([{ id: 'C', task_id: 'T1', state: '{}' }]);
  await expect(rowsOf({ connectorId: 'invoices' })).rejects.toThrow('no records named "invoices"');
});

test('fields are known with and without records', async () => {
  const { fields } = await dashboardService.discoverSchema(TASKS);
  expect(fields).toContainEqual({
    key: 'createdAt',
    label: 'Created At',
    dataType: 'date',
    sampleValue: '2030-01-01T00:00:00.000Z',
  });
  // There are no schedules here, so the fields come from the table's definition and carry no
  // sample.
  const none = await dashboardService.discoverSchema({ connectorId: 'schedules' });
  expect(none.fields).toContainEqual({ key: 'enabled', label: 'Enabled', dataType: 'boolean' });
});
