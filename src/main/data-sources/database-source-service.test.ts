/*
 * Tests saved database connections from end to end: how they are saved, found, tested, offered as
 * connectors and removed. Each test starts with one postgres connection named `sales`, whose
 * server is not contacted. Tests that run SQL make real SQLite files in the temporary folder and
 * save connections to them. The network cases point at port 1 of localhost, where a refused
 * connection is the expected answer.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import { beforeEach, expect, it } from 'vitest';

import { DATABASE_ENGINES, type DatabaseConnectionInput } from '#shared/records/data-source';

import { useTemporaryDatabase } from '../database/database.fixture';
import { workflowRepo } from '../database/repos/workflow-repo';
import { toFailure } from '../ipc/failure';
import { useWorkerPrograms } from '../workers/worker-programs.fixture';
import { createSqliteDatabase } from './create-sqlite-database';
import { databaseConnectors } from './database-connectors';
import { databaseSourceService as sources } from './database-source-service';

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, { sqlite: 'sqlite/entry.ts' });

const SERVER: DatabaseConnectionInput = {
  name: 'sales',
  engine: 'postgres',
  host: 'db.internal',
  database: 'shop',
  username: 'reader',
  password: 'secret',
  readOnly: false,
};

let id: string;
// Saved without an id, so the connection gets a new one for each test. Names must be unique, so
// this works only when no `sales` is left from the test before.
beforeEach(() => {
  ({ id } = sources.upsert(SERVER));
});

it('keeps the password to itself, and for the server that it was saved for', () => {
  expect(JSON.stringify(sources.list())).not.toContain('secret');
  // An empty password means that none was entered, so the saved one is used.
  const unchanged = { ...SERVER, id, password: '' };
  // The database name is not part of what ties a password to its server, unlike the host that
  // changes below.
  expect(sources.upsert({ ...unchanged, database: 'other' }).hasPassword).toBe(true);
  expect(sources.resolveFor({ config: unchanged }).password).toBe('secret');

  const moved = { ...unchanged, host: 'db.example' };
  expect(() => sources.upsert(moved)).toThrow('the saved password is not sent to it');
  expect(() => sources.resolveFor({ config: moved })).toThrow('Enter the password for this server');
  // The refusal comes before anything is written, so the old host is still there.
  expect(sources.get(id)?.host).toBe('db.internal');
  expect(sources.upsert({ ...moved, password: 'new' }).host).toBe('db.example');
  expect(sources.resolveFor({ id }).password).toBe('new');
});

it('allows changes only as long as each save says so', () => {
  expect(sources.get(id)?.readOnly).toBe(false);
  // Leaves `readOnly` out altogether: an update does not inherit the stored false but falls back
  // to true.
  const { readOnly: _, ...silent } = SERVER;
  expect(sources.upsert({ ...silent, id }).readOnly).toBe(true);
});

it('refuses a second connection of one name, and what is not complete', () => {
  // Names are compared trimmed and without regard to case.
  expect(() => sources.upsert({ ...SERVER, name: ' SALES ' })).toThrow('named "sales" already');
  expect(() => sources.upsert({ name: ' ', engine: 'sqlite' })).toThrow(
    'Give the connection a name. Choose the SQLite file to read.',
  );
});

it('finds a connection by its id, its connector and its name', async () => {
  const filePath = join(folder, 'own.db');
  new DatabaseSync(filePath).close();
  // An id that is not stored yet is kept as given, which makes the references below predictable.
  const own = sources.upsert({ id: 'mine', name: 'Own', engine: 'sqlite', filePath });
  for (const reference of ['mine', 'orvane.database.mine', 'Own']) {
    const { rows } = await sources.query(reference, 'SELECT 1 AS one');
    expect(rows).toEqual([{ one: 1 }]);
  }
  expect(await sources.test({ id: own.id })).toMatchObject({ ok: true });
  sources.remove('mine');
  await expect(sources.query('Own', 'SELECT 1')).rejects.toThrow('no longer exists');
});

it('creates an empty database, and leaves no file behind when its name is taken', () => {
  const filePath = join(folder, 'new/shop.sqlite');
  // `Sales` clashes with the `sales` of `beforeEach`. The file is made before the connection is
  // saved, so it has to be removed again.
  expect(() => createSqliteDatabase('Sales', filePath)).toThrow('already exists');
  expect(existsSync(filePath)).toBe(false);
  expect(createSqliteDatabase('Shop', filePath)).toMatchObject({ filePath, readOnly: false });
  writeFileSync(filePath, 'data');
  expect(() => createSqliteDatabase('Other', filePath)).toThrow('"shop.sqlite" already exists');
  expect(() => createSqliteDatabase('Other', join(folder, 'notes.txt'))).toThrow('Use a .sqlite');
});

it('offers each connection as a connector, with tools as far as it takes changes', async () => {
  const filePath = join(folder, 'tools.db');
  new DatabaseSync(filePath).close();
  const own = { id: 'tools', name: 'Tools', engine: 'sqlite', filePath } as const;
  const run = (tool: string, given: Record<string, unknown>) =>
    databaseConnectors.run('orvane.database.tools', tool, given);
  const tools = () =>
    databaseConnectors
      .list()
      .find(({ name }) => name === 'Tools')
      ?.tools.map(({ name }) => name);

  sources.upsert(own);
  expect(tools()).toEqual(['fetch-rows', 'query-sql', 'describe-schema']);
  sources.upsert({ ...own, readOnly: false });
  expect(tools()).toHaveLength(8);
  // The columns go in as JSON text and, in the next call, the values as an object; both forms are
  // accepted.
  await run('create-table', { table: 't', schemaColumns: '[{ "name": "a", "type": "text" }]' });
  await run('insert-rows', { table: 't', values: { a: 'one' } });
  const filters = '[{ "column": "a", "value": "one" }]';
  expect(await run('fetch-rows', { table: 't', filters })).toMatchObject({ rows: [{ a: 'one' }] });
  expect(await run('describe-schema', {})).toMatchObject({ tables: [{ table: 't' }] });
  // The connection takes changes by now, yet `query-sql` still refuses one.
  await expect(run('query-sql', { sql: 'DELETE FROM t' })).rejects.toThrow('runs reads only');
  await expect(run('delete-rows', { table: 't', sql: 'x' })).rejects.toThrow('not accept: sql');
  await expect(run('update-rows', { table: ' ' })).rejects.toThrow('requires: table, values');
});

it('changes the row that a model means, not the one whose id rounds alike', async () => {
  const filePath = join(folder, 'orders.db');
  const db = new DatabaseSync(filePath);
  // Both ids lie beyond 2^53 and become the same double, 1234567890123456768, so a rounded
  // condition would change the first row instead of the second.
  db.exec(`CREATE TABLE orders (id INTEGER PRIMARY KEY, state TEXT);
    INSERT INTO orders VALUES (1234567890123456768, 'open'), (1234567890123456789, 'open')`);
  sources.upsert({ id: 'orders', name: 'Orders', engine: 'sqlite', filePath, readOnly: false });
  const run = (tool: string, given: Record<string, unknown>) =>
    databaseConnectors.run('orvane.database.orders', tool, { table: 'orders', ...given });
  // Written as text, because a number literal here would already be rounded before the tool sees
  // it.
  const filters = '[{"column":"id","value":1234567890123456789}]';
  await run('update-rows', { filters, values: '{"state":"paid"}' });
  await run('insert-rows', { values: '{"id":1234567890123456791,"state":"new"}' });
  // Read as text, since a JavaScript number cannot hold these ids exactly.
  const rows = db.prepare('SELECT state, CAST(id AS TEXT) AS id FROM orders ORDER BY id').all();
  db.close();
  expect(rows.map(({ id, state }) => `${id} ${state}`)).toEqual([
    '1234567890123456768 open',
    '1234567890123456789 paid',
    '1234567890123456791 new',
  ]);
});

it('keeps a connection that something uses', () => {
  const use = (workflow: string, inputs: object) =>
    workflowRepo.upsert(workflow, workflow, '1', true, JSON.stringify({ steps: [{ inputs }] }));
  use('Import', { connectorId: `orvane.database.${id}` });
  // Refers to the connection by its name, in another case, and still counts as a use.
  use('Report', { connectionId: 'Sales' });
  // With a manual source mode the id in `integrationId` is not counted as a use, so the message
  // speaks of two workflows and not three.
  use('Other', { sourceMode: 'manual', integrationId: id });
  expect(() => sources.remove(id)).toThrow(
    'The database connection "sales" is still used by 2 workflows ("Import", "Report"). Point them',
  );
  expect(sources.get(id)).not.toBeNull();
});

// SQLite has no server that could refuse the connection.
it.each(DATABASE_ENGINES.filter((engine) => engine !== 'sqlite'))(
  'answers a test of %s with what is wrong',
  async (engine) => {
    const config = { ...SERVER, engine, host: 'localhost', port: 1 };
    expect(await sources.test({ config })).toMatchObject({
      ok: false,
      error: expect.stringContaining('ECONNREFUSED'),
    });
  },
);

it.each(['mysql', 'mssql'] as const)(
  'tells a window why the tables of %s cannot be read',
  async (engine) => {
    // Named after the engine, since `sales` is taken.
    const server = { ...SERVER, name: engine, engine, host: 'localhost', port: 1 };
    // The rejection is caught as a value to hand it to `toFailure`; the reason has to survive into
    // the message that a window gets.
    const failure = await sources.introspect(sources.upsert(server).id).catch((error) => error);
    expect(toFailure('dataSources:introspect', failure).message).toContain('ECONNREFUSED');
  },
);
