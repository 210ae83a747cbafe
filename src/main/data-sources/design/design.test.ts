/*
 * Tests the way from a model's answer to a built database. The first tests call the normalizer
 * directly; the next has a scripted model server answer two requests and builds both designs in
 * one SQLite file, each step resting on the tables that the one before it left. The last runs a
 * deliberately flawed design against real MySQL and Postgres servers, where these are present.
 */
import { join } from 'node:path';

import { afterAll, beforeAll, expect, it, vi } from 'vitest';

import {
  hasMariadb,
  hasPostgres,
  startMariadb,
  startPostgres,
} from '../../../../tests/peers/database-servers';
import {
  startModelServer,
  type ModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { answerAsTrialModel } from '../../../../tests/peers/model-server/trial-model';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { providerRepo } from '../../database/repos/provider-repo';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { createSqliteDatabase } from '../create-sqlite-database';
import { databaseSourceService as sources } from '../database-source-service';
import { closeAllSessions } from '../session-pool';
import { applyDatabaseDesign } from './apply-design';
import { designIdentifier, normalizeDatabaseDesign } from './normalize-design';
import { proposeDatabaseDesign } from './propose-design';
import { withSampleRowsToppedUp } from './sample-rows';

// Measuring models in the background would take answers from the script.
vi.mock('../../providers/classification/classification-queue');

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { ai: './ai/entry.ts', sqlite: 'sqlite/entry.ts' });

let server: ModelServer;
// The void makes the hook resolve to nothing: Vitest would take a returned function for a cleanup.
beforeAll(async () => void (server = await startModelServer({ answer: answerAsTrialModel })));
afterAll(async () => {
  server.stop();
  await closeAllSessions();
});

/**
 * What the normalizer adds to a table without a usable key, except for nullable, which the
 * expectations below add.
 */
const KEY = { name: 'id', type: 'integer', primaryKey: true, autoIncrement: true };
const to = (table: string, column = 'id') => ({ references: { table, column } });

// The second case gets a prefix because a name must begin with a letter. In "userID" only the
// change from "r" to "I" adds an underscore, so "ID" stays together. An object has no text, and
// its name is empty.
it.each([
  ['Team Members', 'team_members'],
  ['2024 sales', 't_2024_sales'],
  ['userID', 'user_id'],
  [' --__proto__ ', 'proto'],
  [{ name: 'x' }, ''],
])('names %j "%s"', (written, name) => {
  expect(designIdentifier(written)).toBe(name);
});

it('makes of an answer what any database can build', () => {
  // Capitals in the table and its key show that a reference to "users" and "id" is matched
  // regardless of case.
  const existing = [
    {
      table: 'Users',
      columns: [{ name: 'ID', dataType: 'int', nullable: false, primaryKey: true }],
    },
  ];
  const { tables, summary, sampleRows } = normalizeDatabaseDesign(
    {
      tables: [
        {
          name: 'Orders',
          columns: [
            { name: 'id', type: 'VARCHAR' },
            { name: 'Total', type: 'Money', nullable: false },
            { name: 'shape', type: 'constructor' },
            { name: 'user_id', type: 'int', ...to('users') },
            { name: 'ghost_id', type: 'int', ...to('ghosts') },
            { name: 'total', type: 'int' },
          ],
        },
        { name: 'orders' },
        // One order may have many tags.
        {
          name: 'order_tags',
          columns: [
            { name: 'order_id', type: 'bigint', primaryKey: true, ...to('orders') },
            { name: 'tag', type: 'string', primaryKey: true },
          ],
        },
      ],
      sampleRows: { ORDERS: [{ Total: Infinity, other: 1 }, { other: 1 }, [1]], lost: [{ a: 1 }] },
    },
    existing,
  );
  // The answer has no summary, so one is made from the tables left after the second "orders" is
  // dropped.
  expect(summary).toBe('2 tables: orders, order_tags.');
  // "ORDERS" finds its table by the normalized name. Infinity becomes null, "other" is no column,
  // and rows with nothing left go, as does "lost", which has no table.
  expect(sampleRows).toEqual({ orders: [{ total: null }] });
  // The proposed "id" is not marked as a key, so the standard one replaces it. "constructor" is no
  // known type and becomes a string, "ghost_id" loses its reference but stays, and the second
  // "total" goes.
  expect(tables[0]?.columns).toEqual([
    { ...KEY, nullable: false },
    { name: 'total', type: 'decimal', nullable: false },
    { name: 'shape', type: 'string', nullable: true },
    { name: 'user_id', type: 'integer', nullable: true, ...to('users') },
    { name: 'ghost_id', type: 'integer', nullable: true },
  ]);
  // Neither proposed key column remains a key, yet both stay required. "order_id" turns from
  // bigint to integer, the type of the key it refers to.
  expect(tables[1]?.columns).toEqual([
    { ...KEY, nullable: false },
    { name: 'order_id', type: 'integer', nullable: false, ...to('orders') },
    { name: 'tag', type: 'string', nullable: false },
  ]);
});

it('has a model design a new database, then more for it, and builds both', async () => {
  const [baseUrl, model] = [server.baseUrls.OPENAI_COMPATIBLE, 'llama3.1:8b'];
  const apiProtocol = 'OPENAI_COMPATIBLE';
  const models = [model];
  providerRepo.upsert({ id: 'PV1', providerName: 'OPENAI', apiProtocol, baseUrl, model, models });
  const { id } = createSqliteDatabase('Work', join(folder, 'work.sqlite'));
  const design = async (prompt: string) => proposeDatabaseDesign({ prompt, connectionId: id });

  const first = await design('Tasks and projects');
  expect(first.changes.map(({ kind }) => kind)).toEqual(Array(3).fill('create-table'));
  // 42 rows are 14 for each of the three tables, the least number that sample rows are topped up
  // to. Projects and members stand before tasks.
  expect(await applyDatabaseDesign(id, first.design)).toEqual({
    tablesCreated: ['projects', 'members', 'tasks'],
    columnsAdded: [],
    rowsInserted: 42,
  });
  // Finds tasks that name a project which is not there. A task without a project is not counted,
  // since NULL NOT IN (...) is not true.
  const orphans = `SELECT * FROM tasks WHERE project_id NOT IN (SELECT id FROM projects)`;
  expect((await sources.query(id, orphans)).rowCount).toBe(0);

  const second = await design('Due dates');
  // The plan counts the one row that the model wrote; building tops it up to 14, as the next
  // expectation shows.
  expect(second.changes).toMatchObject([
    { kind: 'add-column', table: 'members', column: 'due_date' },
    { kind: 'create-table', table: 'members_notes', rows: 1 },
  ]);
  expect(await applyDatabaseDesign(id, second.design)).toMatchObject({ rowsInserted: 14 });
  // The same design applied again finds its tables in place and creates none.
  expect(await applyDatabaseDesign(id, second.design)).toMatchObject({ tablesCreated: [] });

  // The two calls below use up these answers in order: the first holds no JSON, the second is
  // valid but has no tables.
  server.script.push('I would rather not.', '{"tables": []}');
  await expect(design('More')).rejects.toThrow('did not return a usable database design');
  await expect(design('More')).rejects.toThrow('The agent proposed no tables');
  // Saved again without readOnly: false, the source no longer takes changes.
  sources.upsert({ id, name: 'Work', engine: 'sqlite', filePath: join(folder, 'work.sqlite') });
  await expect(applyDatabaseDesign(id, first.design)).rejects.toThrow('"Work" is read-only');
});

it('completes short tables with what the model wrote', () => {
  const key = { name: 'id', type: 'integer', primaryKey: true } as const;
  const name = { name: 'name', type: 'string', nullable: false } as const;
  const given = ['Emma', 'Noah'].map((value, index) => ({ id: index + 1, name: value }));
  // Two rows are given and twelve made up. "pupils" is not among the table names that get invented
  // people, so the names are drawn from the two already there.
  const rows = withSampleRowsToppedUp({ name: 'pupils', columns: [key, name] }, given, new Map());
  expect(rows).toHaveLength(14);
  expect(new Set(rows.map((row) => row.name))).toEqual(new Set(['Emma', 'Noah']));
});

/**
 * 44 is 30 given lines plus orders topped up from 2 to 14, so no row may be lost. Postgres gets no
 * sample rows, and its tables stay empty.
 */
const SERVERS = [
  { engine: 'mysql', here: hasMariadb, start: startMariadb, rows: 44 },
  { engine: 'postgres', here: hasPostgres, start: startPostgres, rows: 0 },
] as const;

it.each(SERVERS.filter(({ here }) => here))(
  'builds on $engine what a careless model designs',
  async ({ engine, start, rows }) => {
    const database = await start();
    try {
      const host = '127.0.0.1';
      const { id } = sources.upsert({ name: engine, engine, host, readOnly: false, ...database });
      const run = (sql: string) =>
        sources.operate({ connectionId: id, operation: 'custom', allowSchemaChanges: true, sql });
      // Its key is of a type that the design does not know.
      const key = engine === 'mysql' ? 'BIGINT UNSIGNED' : 'VARCHAR(9)';
      await run(`CREATE TABLE customers (id ${key} PRIMARY KEY)`);
      // The quoted 7 suits both the numeric and the text key.
      await run("INSERT INTO customers VALUES ('7')");
      // Orders and lines refer to each other, so neither can be created with all its references in
      // place first. Orders also refers to itself, and customers exists already, so it only gains
      // a column.
      const tables = [
        {
          name: 'orders',
          columns: [
            KEY,
            { name: 'customer_id', type: 'integer', nullable: false, ...to('customers') },
            { name: 'last_line_id', type: 'integer', ...to('lines') },
            { name: 'placed_at', type: 'timestamp', nullable: false },
            { name: 'day', type: 'date' },
            { name: 'paid', type: 'boolean' },
            { name: 'extra', type: 'json' },
            { name: 'part_of', type: 'integer', ...to('orders') },
          ],
        },
        {
          name: 'lines',
          columns: [KEY, { name: 'order_id', type: 'integer', nullable: false, ...to('orders') }],
        },
        { name: 'customers', columns: [{ name: 'since', type: 'date' }] },
      ];
      // Each row has values that a database would refuse: a repeated id, February 30, a time that
      // is none, text that is not JSON and a reference to a missing order. A required column gets
      // a made-up value instead, an optional one may become null.
      const given = [
        { id: 1, placed_at: '2026-05-01T09:30:00.000+02:00', day: '2026-02-30', paid: 'yes' },
        { id: 1, placed_at: 'soon', extra: 'not JSON', part_of: 99 },
      ];
      // The order ids run from 0 to 29 while the orders get keys 1 to 14, so many lines name an
      // order that does not exist.
      const sampleRows = {
        orders: given,
        lines: Array.from({ length: 30 }, (_, order_id) => ({ order_id })),
      };
      expect(await applyDatabaseDesign(id, { tables, sampleRows })).toEqual({
        tablesCreated: ['lines', 'orders'],
        columnsAdded: ['customers.since'],
        rowsInserted: rows,
      });
    } finally {
      // Sessions are closed while their server still runs, also when an expectation failed.
      await closeAllSessions();
      await database.stop();
    }
  },
);
