/*
 * Runs the database steps through their registered handlers against a real SQLite file in a
 * temporary folder. Before a test the table is made anew and the source is saved as writable, but
 * the context is shared, so the results of earlier tests stay in its bag. The cases follow rows
 * from insert to fetch, and then check that missing values, bad settings and a read-only source
 * stop a step.
 */
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import { beforeEach, expect, it } from 'vitest';

import { NonRetryableError } from '#shared/errors';
import type { StepType } from '#shared/step-types';
import { sampleStep } from '#shared/workflow/samples';

import { closeAllSessions } from '../../data-sources/session-pool';
import { databaseSourceService } from '../../data-sources/database-source-service';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { getStepHandler } from '../handlers';

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { sqlite: 'sqlite/entry.ts' });

const filePath = join(folder, 'shop.db');
const connect = (readOnly: boolean) =>
  databaseSourceService.upsert({ id: 'shop', name: 'Shop', engine: 'sqlite', filePath, readOnly });

beforeEach(async () => {
  // Sessions left from the test before are closed first, so that none of them still has the file
  // open while the table is dropped.
  await closeAllSessions();
  const file = new DatabaseSync(filePath);
  // The note column has no declared type, so SQLite keeps a value in it as it was given.
  file.exec('DROP TABLE IF EXISTS orders; CREATE TABLE orders (id INTEGER PRIMARY KEY, note)');
  file.close();
  // Saves the source under the same id again, which undoes the read-only setting that the last
  // group of tests makes.
  connect(false);
});

/**
 * The second note has braces in its data, not in an input of a step. Nothing here sets
 * results.secret.
 */
const context = sampleContext({ found: [{ note: 'one' }, { note: '{{ results.secret }}' }] });
async function run(type: StepType, inputs: Record<string, unknown>): Promise<void> {
  const handler = await getStepHandler(type);
  await handler.execute(sampleStep('step', type, { connectionId: 'shop', ...inputs }), context);
}

it('adds, changes and reads rows, and publishes each fact about them', async () => {
  const table = 'orders';
  // Without an outputKey the results are named after the operation: "database" and "Insert" give
  // databaseInsert, and the count of changed rows ends in Affected.
  await run('DATABASE_INSERT', { table, values: '{{ results.found }}' });
  expect(context.bag.results).toMatchObject({ databaseInsertAffected: 2 });
  const filters =
    '[{ "column": "note", "operator": "eq", "value": "{{ results.found[0].note }}" }]';
  // The filter resolves to "one", so one of the two rows becomes "late" and the other keeps its
  // braces.
  await run('DATABASE_UPDATE', { table, values: '{ "note": "late" }', filters });
  await run('DATABASE_FETCH', { table, outputKey: 'rows', columns: 'note', limit: '1' });
  expect(context.bag.results).toMatchObject({
    rowsRows: [{ note: 'late' }],
    rowsFirst: { note: 'late' },
    rowsColumns: ['note'],
    rowsCount: 1,
  });
  // The operation behind this type is "custom", hence the key databaseCustom. The parameter comes
  // from what the fetch published as rowsFirst.
  await run('DATABASE_SQL', {
    sql: 'SELECT count(*) AS n FROM orders WHERE note = :note',
    parameters: '{ "note": "{{ results.rowsFirst.note }}" }',
  });
  expect(context.bag.results).toMatchObject({ databaseCustomFirst: { n: 1 } });
});

it('says that there are more rows than it gives', async () => {
  // One row more than the 500 that a fetch gives when no limit is set.
  const values = Array.from({ length: 501 }, (_, id) => ({ id, note: 'same' }));
  context.bag.results.many = values;
  await run('DATABASE_INSERT', { table: 'orders', values: '{{ results.many }}' });
  await run('DATABASE_FETCH', { table: 'orders' });
  // The count is that of the rows given, 500, not of the 501 in the table; truncated tells the
  // difference.
  expect(context.bag.results.databaseFetch).toMatchObject({ rowCount: 500, truncated: true });
  expect(context.lines).toContainEqual(
    expect.stringMatching(/^warn: .*more rows than the 500-row/),
  );
});

// With an empty text in place of the missing value, the first condition would be "%", which
// matches any note. In the second the conditions are missing as a whole while allowAllRows is on.
// The third shows that custom SQL is judged by its first word.
it.each([
  ['DATABASE_DELETE', { filters: [{ column: 'note', operator: 'like', value: '{{ gone }}%' }] }],
  ['DATABASE_DELETE', { filters: '{{ results.gone }}', allowAllRows: 'true' }],
  ['DATABASE_SQL', { sql: 'DELETE FROM orders WHERE id > :id', parameters: { id: '{{ gone }}' } }],
] as const)(
  'removes nothing where a value of a condition is missing: %s %o',
  async (type, inputs) => {
    await run('DATABASE_INSERT', { table: 'orders', values: '{ "note": "kept" }' });
    await expect(run(type, { table: 'orders', ...inputs })).rejects.toThrow(
      'gone }} has no value.',
    );
    // The step must fail before it reaches the table, so the one row is still there.
    await run('DATABASE_FETCH', { table: 'orders' });
    expect(context.bag.results.databaseFetch).toMatchObject({ rowCount: 1 });
  },
);

it('overwrites nothing with a value that no step makes, but with a field that was left blank', async () => {
  await run('DATABASE_INSERT', { table: 'orders', values: '{ "id": 1, "note": "kept" }' });
  // The answer exists but has no phone, while the blank parameter exists and is empty. The first
  // must stop an update, the second is a value to write.
  context.bag.results.answer = { name: 'Ann' };
  context.bag.input.params = { blank: '' };
  const set = (note: string) =>
    run('DATABASE_UPDATE', {
      table: 'orders',
      values: JSON.stringify({ note }),
      filters: '[{ "column": "id", "value": 1 }]',
    });
  const note = async () => {
    await run('DATABASE_FETCH', { table: 'orders' });
    return context.bag.results.databaseFetchFirst;
  };
  // The lost value stands alone and inside other text; in the second case "Tel. " would otherwise
  // be written over the note.
  for (const lost of ['{{ results.answer.phone }}', 'Tel. {{ results.answer.phone }}']) {
    await expect(set(lost)).rejects.toThrow('{{ results.answer.phone }} has no value.');
    // This statement has no WHERE, so a single run of it would overwrite the note of all rows.
    const sql = 'UPDATE orders SET note = :note';
    const parameters = JSON.stringify({ note: lost });
    await expect(run('DATABASE_SQL', { sql, parameters })).rejects.toThrow('has no value.');
  }
  expect(await note()).toMatchObject({ note: 'kept' });
  await set('{{ input.params.blank }}');
  expect(await note()).toMatchObject({ note: '' });
});

it.each<[string, StepType, Record<string, unknown>]>([
  ['read-only', 'DATABASE_INSERT', { table: 'orders', values: '{ "note": "x" }' }],
  ['contains the template', 'DATABASE_SQL', { sql: 'SELECT {{ results.found }}' }],
  ['must be valid JSON', 'DATABASE_FETCH', { table: 'orders', filters: '[{' }],
  [
    'nothing was added',
    'DATABASE_INSERT',
    { table: 'orders', values: '{ "note": "{{ input.x }}" }' },
  ],
  ['Select a data source', 'DATABASE_FETCH', { connectionId: '' }],
  ['no longer exists', 'DATABASE_FETCH', { connectionId: 'gone', table: 'orders' }],
])('ends at once: %s', async (reason, type, inputs) => {
  // Only the insert into "orders" with a real note gets as far as the read-only refusal. The
  // template, JSON, blank-value and missing-source cases already fail while the request is read.
  connect(true);
  // A rejection is turned into a plain value. If the step succeeded, failure would be undefined
  // and the instance check would fail.
  const failure = await run(type, inputs).catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(NonRetryableError);
  expect(failure).toMatchObject({ message: expect.stringMatching(new RegExp(reason)) });
});
