/*
 * Runs one suite of tests against PostgreSQL, MariaDB and SQLite through the same functions for
 * reading, writing, inspecting and structured operations. A table of cases holds what differs
 * between the engines, and a case whose `here` is false drops out before its tests are registered.
 * Within an engine the tests share one connection and the two rows of `kept`, and they run in
 * order. A test that adds rows to `kept` therefore deletes them again, since later tests count on
 * finding two.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';

import type { DatabaseEngine } from '#shared/records/data-source';

import {
  hasMariadb,
  hasPostgres,
  startMariadb,
  startPostgres,
  type DatabaseServer,
} from '../../../tests/peers/database-servers';
import { useWorkerPrograms } from '../workers/worker-programs.fixture';
import { introspectTables, tableExists } from './catalogue';
import type { DatabaseOperationRequest } from './operations/operation';
import { executeDatabaseOperation } from './operations/run-operation';
import type { ResolvedDatabaseConnection } from './resolved-connection';
import { runReadOnlyQuery } from './run-read-only-query';
import { insertSql, readSql, ReadOnlySessionViolation, writeSql } from './run-sql';
import { serverVersion } from './server-version';
import { closeAllSessions } from './session-pool';
import { compileNamedSql } from './sql/named-parameters';

const folder = mkdtempSync(join(tmpdir(), 'databases-'));
useWorkerPrograms(folder, { sqlite: 'sqlite/entry.ts' });

interface Case {
  readonly engine: 'postgres' | 'mysql' | 'sqlite';
  /**
   * False leaves the whole engine out of the run.
   */
  readonly here: boolean;
  /**
   * SQLite has none, and `beforeAll` then makes a database file instead.
   */
  readonly start?: () => Promise<DatabaseServer>;
  readonly version: RegExp;
  /**
   * Gives `i` from 1 to 5001, one row more than the read cap of 5000 lets through.
   */
  readonly numbered: string;
  readonly endless: string;
  /** How many other statements run on the server. */
  readonly running?: string;
  /** A function that changes data, called by a SELECT. */
  readonly hiddenWrite?: readonly string[];
}

/**
 * `numbers` bounds the recursive step. With `WHERE i < 5001` the row 5000 still makes 5001, which
 * makes nothing more, so 5001 rows come out. Without such a bound the recursion has no end.
 */
const manyRows = (numbers: string) =>
  `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n ${numbers}) SELECT i FROM n`;

/**
 * The `running` queries must not count themselves: one looks at what a session waits for, the
 * other at texts that begin with `SELECT SLEEP`, while its own begins with `SELECT count`. The
 * calls in `hiddenWrite` are plain SELECTs by their text, and the DELETE sits in the body of the
 * function. SQLite has neither field, so tests that need them are skipped or leave that part out.
 */
const CASES: readonly Case[] = [
  {
    engine: 'postgres',
    here: hasPostgres,
    start: startPostgres,
    version: /^PostgreSQL \d/,
    numbered: manyRows('WHERE i < 5001'),
    endless: 'SELECT pg_sleep(20)',
    running: "SELECT count(*) AS n FROM pg_stat_activity WHERE wait_event = 'PgSleep'",
    hiddenWrite: [
      "CREATE FUNCTION clear() RETURNS int AS 'DELETE FROM kept; SELECT 1' LANGUAGE sql",
      'SELECT clear()',
    ],
  },
  {
    engine: 'mysql',
    here: hasMariadb,
    start: startMariadb,
    version: /MariaDB/,
    numbered: 'SELECT seq AS i FROM seq_1_to_5001',
    endless: 'SELECT SLEEP(20)',
    running:
      "SELECT count(*) AS n FROM information_schema.processlist WHERE info LIKE 'SELECT SLEEP%'",
    hiddenWrite: [
      'CREATE FUNCTION clear_all() RETURNS INT BEGIN DELETE FROM kept; RETURN 1; END',
      'SELECT clear_all()',
    ],
  },
  {
    engine: 'sqlite',
    here: true,
    version: /^SQLite 3/,
    numbered: manyRows('WHERE i < 5001'),
    endless: `SELECT count(*) FROM (${manyRows('')})`,
  },
];

// The filter runs while tests are collected, before any hook, so `here` has to be known by then.
describe.each(CASES.filter(({ here }) => here))('$engine', (test) => {
  let server: DatabaseServer | undefined;
  let connection: ResolvedDatabaseConnection;

  beforeAll(async () => {
    server = await test.start?.();
    const filePath = join(folder, 'own.db');
    // Opening the path once makes the database file before the connection names it.
    if (!server) new DatabaseSync(filePath).close();
    connection = server
      ? { engine: test.engine, host: '127.0.0.1', ...server }
      : { engine: 'sqlite', filePath };
    await writeSql(
      connection,
      'CREATE TABLE kept (id INTEGER NOT NULL PRIMARY KEY, note VARCHAR(40))',
    );
    // These two rows are the baseline: `notes()` has to give 2 again after each refused or
    // cancelled statement.
    await writeSql(connection, "INSERT INTO kept VALUES (1, 'one'), (2, 'two')");
  });
  afterAll(async () => {
    // Sessions go first, so that none still holds on to the server while it stops.
    await closeAllSessions();
    await server?.stop();
  });

  // Counts in a read of its own, so it tells what is stored and not what the tested call claimed.
  const notes = async () => (await readSql(connection, 'SELECT id FROM kept')).rowCount;

  it('tells its version', async () => {
    expect(await serverVersion(connection)).toMatch(test.version);
  });

  it('lists tables and views with their columns', async () => {
    await writeSql(connection, 'CREATE VIEW notes AS SELECT note FROM kept');
    const tables = await introspectTables(connection);
    // The view goes before anything is checked, so a failed expectation does not leave it behind.
    // The exact list below also needs this test to run before those that leave tables such as
    // `many` and `orders` standing.
    await writeSql(connection, 'DROP VIEW notes');
    const [kept, view] = tables;
    expect(tables.map(({ table }) => table)).toEqual(['kept', 'notes']);
    // Engines spell types in their own way, so the patterns take both `int` and `integer`, and
    // both `varchar` and `character varying`.
    expect(kept?.columns).toMatchObject([
      { name: 'id', dataType: expect.stringMatching(/^int/i), nullable: false, primaryKey: true },
      { name: 'note', dataType: expect.stringMatching(/char/i), nullable: true, primaryKey: false },
    ]);
    expect(view?.columns).toMatchObject([{ name: 'note' }]);
  });

  it('finds a table by its name in any case, with or without its schema', async () => {
    const schema = { postgres: 'public', mysql: 'orvane', sqlite: 'main' }[test.engine];
    // The last name ends after the dot and names no table. It has to give false and not an error,
    // which would make `Promise.all` reject.
    const names = ['KEPT', `${schema}."kept"`, 'lost', `${schema}.`];
    const found = await Promise.all(names.map((name) => tableExists(connection, name)));
    expect(found).toEqual([true, true, false, false]);
  });

  it('gives rows up to the cap, and says that there are more', async () => {
    const { rows, ...result } = await runReadOnlyQuery(connection, test.numbered);
    // `rowCount` counts the rows handed over, not those found; only `truncated` tells of row 5001.
    expect(result).toEqual({ columns: ['i'], rowCount: 5000, truncated: true });
    expect(rows.at(-1)).toEqual({ i: 5000 });
    // A closing semicolon has to be accepted, and a result without rows still names its columns,
    // so these cannot be taken from the first row.
    const all = await runReadOnlyQuery(connection, 'SELECT * FROM kept WHERE id > 5;');
    expect(all).toEqual({ columns: ['id', 'note'], rows: [], rowCount: 0, truncated: false });
  });

  it('keeps the columns of joined tables that have one name', async () => {
    // The last column of a name keeps it and an earlier one gets a number. `name_1` is taken by a
    // column of the query itself, so 'Ann' moves on to `name_2`.
    const sql = "SELECT 'Ann' AS name, 'Tea' AS name, 5 AS name_1";
    expect(await runReadOnlyQuery(connection, sql)).toMatchObject({
      columns: ['name_2', 'name', 'name_1'],
      rows: [{ name_2: 'Ann', name: 'Tea', name_1: 5 }],
    });
  });

  it('gives bytes as Base64 text', async () => {
    // PostgreSQL reads `x'...'` as a bit string and not as bytes, so it needs `decode`.
    const bytes = test.engine === 'postgres' ? "decode('0102ff', 'hex')" : "x'0102ff'";
    const { rows } = await runReadOnlyQuery(connection, `SELECT ${bytes} AS bytes`);
    expect(rows).toEqual([{ bytes: 'AQL/' }]);
  });

  it.skipIf(test.engine === 'sqlite')('loses no digit of large decimals', async () => {
    // The id is 2^53 + 1, which a JavaScript number would round to 9007199254740992. Both values
    // therefore have to arrive as text.
    const [amount, id] = ['12345678901234567890.25', '9007199254740993'];
    const sql = `SELECT CAST(${amount} AS DECIMAL(30, 2)) AS amount, CAST(${id} AS DECIMAL(20)) AS id`;
    expect((await runReadOnlyQuery(connection, sql)).rows).toEqual([{ amount, id }]);
  });

  it.runIf(test.engine === 'postgres')('changes no id in JSON and no day in a list', async () => {
    // Plain `JSON.parse` would round this id, so it comes back as a string inside the parsed
    // object. A day in a list stays text, as a `Date` could shift it by the time zone, and NULL
    // stays null.
    const sql = `SELECT '{"id": 9007199254740993}'::jsonb AS note, '{2026-03-29,NULL}'::date[] AS days`;
    const { rows } = await runReadOnlyQuery(connection, sql);
    expect(rows).toEqual([{ note: { id: '9007199254740993' }, days: ['2026-03-29', null] }]);
  });

  it.runIf(test.engine === 'postgres')('finds no row again that is later than itself', async () => {
    // A JavaScript `Date` holds milliseconds, so it would cut .123456 to .123, and it has no value
    // for `infinity`.
    const moments = ['2026-03-01 10:00:00.123456+00', 'infinity', '2026-03-01 10:00:00+00'];
    const sql = `SELECT at FROM unnest('{${moments.join()}}'::timestamptz[]) AS at`;
    const { rows } = await runReadOnlyQuery(connection, sql);
    // The round trip through JSON compares what a receiver of the serialized row would see,
    // whether `at` is a string or a `Date`.
    expect(rows.map(({ at }) => JSON.parse(JSON.stringify(at)))).toEqual([
      '2026-03-01T10:00:00.123456Z',
      'infinity',
      '2026-03-01T10:00:00.000Z',
    ]);
    // Sends the first moment back as a parameter. Cut to .123 it would lie before its own row,
    // which would then be found again; kept whole, only `infinity` is later.
    const later = await readSql(connection, `${sql} WHERE at > $1`, [rows[0]?.['at']]);
    expect(later.rows).toEqual([{ at: 'infinity' }]);
  });

  it.skipIf(test.engine === 'sqlite')('takes "03.04.2026" for 3 April', async () => {
    await writeSql(connection, 'CREATE TABLE days (day DATE, at TIMESTAMP NULL, note VARCHAR(20))');
    // The request is spread last, so its own fields win over the defaults, as `insert` does over
    // `fetch`.
    const operate = (request: Partial<DatabaseOperationRequest>) =>
      executeDatabaseOperation(
        connection,
        { connectionId: 'any', operation: 'fetch', table: 'days', ...request },
        false,
      );
    // The day comes before the month, with or without leading zeros. `note` gets the same text as
    // `day` but must keep it unchanged, so the type of the column decides.
    const written = { day: '03.04.2026', at: '3.4.2026, 14:05', note: '03.04.2026' };
    await operate({ operation: 'insert', values: written });
    // A filter value has to be read the same way as a written one, or this would not find the row.
    const filters = [{ column: 'day', value: '3.4.2026' }];
    expect((await operate({ filters })).rows).toEqual([
      { day: '2026-04-03', at: '2026-04-03 14:05:00', note: '03.04.2026' },
    ]);
    await writeSql(connection, 'DROP TABLE days');
  });

  it('takes a condition whose value may be missing', async () => {
    // With null the first half holds for both rows, which gives 2. With a text that no row has,
    // neither half holds, which gives 0.
    const sql = 'SELECT id FROM kept WHERE :note IS NULL OR note = :note';
    const count = async (note: string | null) => {
      // Binding waits for the engine, because placeholders differ: PostgreSQL has `$1` where the
      // others take `?`.
      const bind = (engine: DatabaseEngine) => compileNamedSql(engine, sql, { note });
      return (await runReadOnlyQuery(connection, sql, bind)).rowCount;
    };
    expect([await count(null), await count('nobody wrote this')]).toEqual([2, 0]);
  });

  it.runIf(test.engine === 'mysql')(
    'has no transaction prepared, which MySQL refuses',
    async () => {
      // Logging into a table lets the test read with SQL how each statement reached the server.
      await writeSql(connection, "SET GLOBAL log_output = 'TABLE', GLOBAL general_log = 1");
      await readSql(connection, 'SELECT 1');
      const insert = (id: number) => ({
        sql: `INSERT INTO kept VALUES (${id}, 'new')`,
        params: [],
      });
      await insertSql(connection, [insert(8), insert(9)]);
      await writeSql(connection, 'DELETE FROM kept WHERE id > 7');
      // Logging stops before the log is read, as that read opens a transaction too and would add
      // its own lines.
      await writeSql(connection, 'SET GLOBAL general_log = 0');
      const sql = `SELECT command_type AS how, CAST(argument AS CHAR) AS what FROM mysql.general_log
      WHERE argument REGEXP '^(START|COMMIT|ROLLBACK)'`;
      const { rows } = await readSql(connection, sql);
      // `Query` marks text sent directly; a prepared statement is logged as `Prepare` and
      // `Execute`. The first pair comes from the read, which ends in a rollback, and the second
      // from the two inserts, which share one transaction.
      expect(rows.map(({ how, what }) => `${how}: ${what}`)).toEqual([
        'Query: START TRANSACTION READ ONLY',
        'Query: ROLLBACK',
        'Query: START TRANSACTION',
        'Query: COMMIT',
      ]);
    },
  );

  it('stops on the server when nobody waits any more', async () => {
    const leaving = new AbortController();
    const query = runReadOnlyQuery(connection, test.endless, [], { signal: leaving.signal });
    const { running } = test;
    const count = async () => running && (await readSql(connection, running)).rows[0]?.['n'];
    // Aborting before the statement has reached the server would prove nothing, so the test waits
    // until it is seen there.
    if (running) await vi.waitFor(async () => expect(await count()).toBe(1));
    leaving.abort();
    await expect(query).rejects.toMatchObject({ code: 'DATABASE_QUERY_CANCELLED' });
    // The rejection alone shows only that the caller was let go. This wait ends long before a
    // sleep of 20 seconds would, so a count of 0 means that the server stopped it.
    if (running) await vi.waitFor(async () => expect(await count()).toBe(0));
    expect(await notes()).toBe(2);
  });

  it.skipIf(!test.running)('leaves no server working when all sessions close', async () => {
    const count = async () => (await readSql(connection, test.running ?? '')).rows[0]?.['n'];
    // The expectation is attached before the sessions close, so the rejection finds a handler when
    // it comes; it is awaited further down.
    const failure = expect(runReadOnlyQuery(connection, test.endless)).rejects.toThrow();
    await vi.waitFor(async () => expect(await count()).toBe(1));
    await closeAllSessions();
    await failure;
    // Counting needs a session again, so closing all of them must not keep new ones from opening.
    await vi.waitFor(async () => expect(await count()).toBe(0));
  });

  it.skipIf(!test.hiddenWrite)('refuses changes that hide in a read', async () => {
    const [create = '', call = ''] = test.hiddenWrite ?? [];
    await writeSql(connection, create, [], { foreign: true });
    // The text is a harmless SELECT, so the kind of error matters here, while the next test
    // accepts any.
    await expect(readSql(connection, call)).rejects.toThrow(ReadOnlySessionViolation);
    expect(await notes()).toBe(2);
  });

  it('refuses a change that is sent as a read', async () => {
    await expect(readSql(connection, 'DELETE FROM kept')).rejects.toThrow();
    expect(await notes()).toBe(2);
  });

  it('keeps later changes when a statement of the user leaves its session changed', async () => {
    // Leaves a transaction open. If the next write landed in it, its row would be lost once the
    // session closes.
    await writeSql(connection, 'BEGIN', [], { foreign: true });
    const added = await writeSql(connection, "INSERT INTO kept VALUES (3, 'three')");
    expect(added.affectedRows).toBe(1);
    // `affectedRows` is 1 even inside an open transaction, so only closing the sessions and
    // reading anew shows that the row was kept.
    await closeAllSessions();
    expect(await notes()).toBe(3);
    const removed = await writeSql(connection, 'DELETE FROM kept WHERE id = 3');
    expect(removed.affectedRows).toBe(1);
  });

  it.runIf(test.engine === 'postgres')('stores lists in arrays of JSON', async () => {
    await writeSql(connection, 'CREATE TABLE listed (tags jsonb[])');
    // The list has to become a PostgreSQL array with JSON items, not one JSON document.
    const values = { tags: [{ name: 'new' }] };
    const request = { connectionId: 'any', operation: 'insert', table: 'listed', values } as const;
    expect((await executeDatabaseOperation(connection, request, false)).rows).toEqual([values]);
  });

  it('adds more rows than one statement takes, all or none', async () => {
    await writeSql(connection, 'CREATE TABLE many (id INTEGER PRIMARY KEY, a INTEGER, b INTEGER)');
    // 25,000 rows of three values make 75,000 parameters, above the 65,535 that one PostgreSQL or
    // MySQL statement can take.
    const values = Array.from({ length: 25_000 }, (_, index) => ({ id: index + 1, a: 1, b: 2 }));
    const insert = (rows: typeof values) =>
      executeDatabaseOperation(
        connection,
        { connectionId: 'any', operation: 'insert', table: 'many', values: rows },
        false,
      );
    const count = async () =>
      Number((await readSql(connection, 'SELECT count(*) AS n FROM many')).rows[0]?.['n']);
    // The repeated id comes last, after 25,000 good rows, so a count of 0 shows that the
    // statements before it were undone too.
    await expect(insert([...values, { id: 1, a: 1, b: 2 }])).rejects.toThrow(/unique|duplicate/i);
    expect(await count()).toBe(0);
    const { rows, affectedRows } = await insert(values);
    expect([affectedRows, await count()]).toEqual([25_000, 25_000]);
    // `affectedRows` covers every row on each engine, but `rows` differs: PostgreSQL gives the new
    // rows up to the cap, MySQL none, and SQLite the last id.
    const told = { postgres: values.slice(0, 5000), mysql: [], sqlite: [{ insertId: 25_000 }] };
    expect(rows).toEqual(told[test.engine]);
  });

  it('creates a table, and adds, finds, changes and removes rows', async () => {
    const run = (request: Partial<DatabaseOperationRequest>, readOnly = false) =>
      executeDatabaseOperation(
        connection,
        { connectionId: 'any', operation: 'fetch', table: 'orders', ...request },
        readOnly,
      );
    const create = {
      operation: 'custom',
      schemaAction: 'create-table',
      allowSchemaChanges: true,
      ifNotExists: true,
      schemaColumns: [
        { name: 'id', type: 'bigint', primaryKey: true, autoIncrement: true },
        { name: 'total', type: 'decimal' },
        { name: 'note', type: 'string', nullable: true },
        { name: 'made', type: 'timestamp', nullable: true },
        { name: 'tags', type: 'json', nullable: true },
        { name: 'credit', type: 'decimal', nullable: true },
      ],
    } as const;
    await run(create);
    // The second call finds the table there and has to pass because of `ifNotExists`.
    await run(create);
    const made = '2026-03-01T10:00:00Z';
    // The rows list their keys in a different order, so values must be matched to columns by name.
    // The credit of 0 is an amount: taken for blank, it would make the `unpaid` count below 2.
    const values = [
      { total: 5, note: "it's; DROP", made, tags: ['new', { from: 'web' }], credit: '' },
      { credit: 0, total: 7.5, note: null, made: null, tags: null },
    ];
    expect(await run({ operation: 'insert', values })).toMatchObject({ affectedRows: 2 });
    const [tagged] = (await run({ columns: ['tags'] })).rows;
    const tags = tagged?.['tags'];
    // Depending on the engine, a JSON column comes back as text or already parsed.
    expect(typeof tags === 'string' ? JSON.parse(tags) : tags).toEqual(values[0]?.tags);
    // The pattern leaves the last digit of the hour open, so a time shown in a zone ahead of UTC
    // passes too.
    expect(await run({ filters: [{ column: 'made', value: made }] })).toMatchObject({
      rows: [{ made: expect.stringMatching(/^2026-03-01[T ]1\d:00:00/) }],
    });
    // What a form left blank is no amount, and no condition.
    const unpaid = [{ column: 'credit', operator: 'null' }];
    expect(await run({ filters: unpaid })).toMatchObject({ rowCount: 1, truncated: false });
    expect(await run({ limit: 1 })).toMatchObject({ rowCount: 1, truncated: true });
    // Neither value is an amount. The delete has to fail, because dropping the condition would
    // widen it to other rows.
    for (const value of ['', 'none']) {
      const credit = [{ column: 'credit', value }];
      await expect(run({ operation: 'delete', filters: credit })).rejects.toThrow(/invalid/i);
    }
    // MySQL compares text with a number by turning the text into a number, so "it's; DROP" would
    // equal 0 and be deleted. The 0 has to be compared as text.
    const zero = [{ column: 'note', value: 0 }];
    expect(await run({ operation: 'delete', filters: zero })).toMatchObject({ affectedRows: 0 });
    const open = [{ column: 'note', operator: 'null' }];
    const changed = { operation: 'update', values: { note: 'late' }, filters: open } as const;
    expect(await run(changed)).toMatchObject({ affectedRows: 1 });
    const filters = [
      { column: 'note', operator: 'in', value: ['late', 'x'] },
      { column: 'total', operator: '>=', value: 7 },
    ];
    // Both conditions must hold: only the second row has the note `late` and a total of 7.5, and
    // the first has 5. The fetch is allowed although `readOnly` is true.
    const found = await run({ filters, columns: ['id', 'note'] }, true);
    expect(found.rows).toEqual([{ id: 2, note: 'late' }]);
    // The same filters must fail for a delete in read-only mode, and the next line still finds the
    // row to remove.
    await expect(run({ operation: 'delete', filters }, true)).rejects.toThrow('read-only');
    expect(await run({ operation: 'delete', filters })).toMatchObject({ affectedRows: 1 });
    // The quote and the semicolon are part of the value, so they must not end the statement when
    // it is bound to `:note`.
    const custom = { operation: 'custom', parameters: { note: "it's; DROP" } } as const;
    const sql = 'SELECT note FROM orders WHERE note = :note;';
    expect(await run({ ...custom, sql }, true)).toMatchObject({ rowCount: 1 });
    await run({ ...custom, sql: 'DELETE FROM orders WHERE note = :note' });
    expect(await run({})).toMatchObject({ rowCount: 0 });
  });
});
