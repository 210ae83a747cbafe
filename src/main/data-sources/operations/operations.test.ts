/*
 * Checks, without a database, what executeDatabaseOperation refuses, how insertStatements splits
 * many records, and the exact SQL and bound values for Oracle and SQL Server. The refusal cases go
 * through the whole entry point, while the other tests call the statement builders directly and
 * compare whole strings. A change in spacing, quoting or marker numbering therefore fails here
 * even when the SQL means the same.
 */
import { expect, it } from 'vitest';

import type { DatabaseEngine } from '#shared/records/data-source';

import { wallTime } from '../engines/oracle';
import type { DatabaseOperationRequest } from './operation';
import { insertStatements, rowStatement } from './row-statements';
import { executeDatabaseOperation } from './run-operation';
import { addColumnStatement, createTableStatement } from './table-statements';

/**
 * Fields given later win, so a case without an operation is a custom statement and needs only its
 * SQL.
 */
const request = (fields: Partial<DatabaseOperationRequest>): DatabaseOperationRequest => ({
  connectionId: 'any',
  operation: 'custom',
  ...fields,
});

// None of these reaches a database: there is none at this address.
it.each<[string, DatabaseEngine, Partial<DatabaseOperationRequest>, boolean]>([
  ['this operation', 'postgres', { operation: 'insert', table: 't', values: { a: 1 } }, true],
  ['Choose a table', 'postgres', { operation: 'fetch', table: ' ' }, false],
  ['Updating every row', 'postgres', { operation: 'update', table: 't', values: { a: 1 } }, false],
  [
    'Update requires one record',
    'postgres',
    { operation: 'update', table: 't', values: [{ a: 1 }, { a: 2 }], allowAllRows: true },
    false,
  ],
  ['Deleting every row', 'postgres', { operation: 'delete', table: 't', filters: [] }, false],
  ['Invalid database identifier', 'mysql', { operation: 'fetch', table: 't`; DROP' }, false],
  ['must be SELECT', 'postgres', { sql: 'DELETE FROM t' }, true],
  ['query-sql runs reads', 'postgres', { sql: 'DELETE FROM t', readOnlyStatement: true }, false],
  ['one SQL statement', 'postgres', { sql: 'SELECT 1; SELECT 2' }, false],
  ['privileged', 'postgres', { sql: "COPY t TO PROGRAM 'x'" }, false],
  ['privileged', 'mysql', { sql: 'SELECT 1 /*!50000 + 1 */' }, false],
  ['privileged', 'mssql', { sql: 'SELECT 1 SHUTDOWN' }, false],
  ['explicit approval', 'postgres', { sql: 'drop TABLE t' }, false],
  ['explicit approval', 'mssql', { sql: 'SELECT 1 DROP TABLE t' }, false],
  ['not used: :b', 'postgres', { sql: 'SELECT :a', parameters: { a: 1, b: 2 } }, false],
  ['schema-change approval', 'postgres', { schemaAction: 'create-table', table: 't' }, false],
])('refuses with "%s" on %s: %o', async (reason, engine, fields, readOnly) => {
  // A check that came too late would try to connect here and fail with a connection error, whose
  // text doesn't match the expected reason.
  const nowhere = { engine, host: '127.0.0.1', port: 1 };
  // A string given to toThrow needs to be only part of the message, so the first entry of each
  // case is a fragment.
  await expect(executeDatabaseOperation(nowhere, request(fields), readOnly)).rejects.toThrow(
    reason,
  );
});

it.each([
  ['mssql', 1, [1000, 1000, 500]],
  ['mssql', 3, [699, 699, 699, 403]],
  ['oracle', 1, [...Array.from({ length: 19 }, () => 127), 87]],
  ['sqlite', 20, [1638, 862]],
] as const)(
  'gives %s no more rows of %i columns at once than it takes',
  (engine, columns, sizes) => {
    // Builds a record with the keys c0, c1 and so on, so that the number of columns alone decides
    // how many rows fit.
    const record = Object.fromEntries(
      Array.from({ length: columns }, (_, index) => [`c${index}`, 1]),
    );
    const values = Array.from({ length: 2500 }, () => record);
    const statements = insertStatements(
      engine,
      request({ operation: 'insert', table: 't', values }),
    );
    // Each value binds one parameter, so parameters divided by columns gives the rows of a
    // statement. SQL Server with 3 columns fits 699 rows (2098 / 3, rounded down), which leaves
    // 403 of 2500 for the fourth statement. With 1 column its cap of 1000 rows decides instead.
    expect(statements.map(({ params }) => params.length / columns)).toEqual(sizes);
  },
);

it('speaks as Oracle and SQL Server do', () => {
  const values = [{ a: 1 }, { a: 2 }];
  expect(rowStatement('oracle', request({ operation: 'insert', table: 's.t', values }))).toEqual({
    sql: 'INSERT ALL WHEN n = 1 THEN INTO "s"."t" ("a") VALUES (:1) WHEN n = 2 THEN INTO "s"."t" ("a") VALUES (:2) SELECT LEVEL AS n FROM dual CONNECT BY LEVEL <= 2',
    params: [1, 2],
  });
  const filters = [{ column: 'a', operator: '!=', value: 3 }];
  // The limit of 9000 is cut to the maximum of 5000, and one row is added, hence 5001 in both
  // dialects below.
  const fetch = request({ operation: 'fetch', table: 't', filters, limit: 9000 });
  expect(rowStatement('oracle', fetch).sql).toBe(
    'SELECT * FROM (SELECT * FROM "t" WHERE "a" <> :1) WHERE ROWNUM <= 5001',
  );
  // Months count from 0 in a Date, so 2 is March. Milliseconds are written only when there are
  // some, and then with three digits.
  expect(wallTime(new Date(2026, 2, 1, 9, 5))).toBe('2026-03-01 09:05:00');
  expect(wallTime(new Date(2026, 2, 1, 9, 5, 7, 40))).toBe('2026-03-01 09:05:07.040');
  const times = new Map([
    ['made', { type: 'TIMESTAMP(6) WITH TIME ZONE', required: true }],
    ['day', { type: 'DATE', required: true }],
    ['note', { type: 'VARCHAR2', required: true }],
  ]);
  // Two values look the same but are treated differently: the DATE column wraps its marker in
  // TO_TIMESTAMP, while the text column gets the string untouched. The zoned time loses its T and
  // Z and gets its zone back through FROM_TZ.
  const dated = { made: '2026-03-01T10:00:00Z', day: '2026-03-01', note: '2026-03-01' };
  expect(
    rowStatement('oracle', request({ operation: 'insert', table: 't', values: dated }), times),
  ).toEqual({
    sql: `INSERT INTO "t" ("made", "day", "note") VALUES (FROM_TZ(TO_TIMESTAMP(:1, 'YYYY-MM-DD HH24:MI:SS'), 'UTC'), TO_TIMESTAMP(:2, 'YYYY-MM-DD'), :3)`,
    params: ['2026-03-01 10:00:00', '2026-03-01', '2026-03-01'],
  });
  const old = new Map(['at', 'day'].map((name) => [name, { type: 'datetime', required: true }]));
  // The old datetime type keeps fewer digits, so the fraction is cut from six to three. The dotted
  // date is read with the day first: 03.04.2026 is 3 April and becomes 20260403.
  const moments = { at: '2026-03-01T10:00:00.123456Z', day: '03.04.2026, 14:05' };
  expect(
    rowStatement('mssql', request({ operation: 'insert', table: 't', values: moments }), old)
      .params,
  ).toEqual(['2026-03-01T10:00:00.123Z', '20260403 14:05']);
  expect(rowStatement('mssql', fetch).sql).toBe('SELECT TOP (5001) * FROM [t] WHERE [a] <> @p1');
  const id = { name: 'id', type: 'integer', primaryKey: true, autoIncrement: true } as const;
  const owner = {
    name: 'owner',
    type: 'integer',
    references: { table: 'people', column: 'id' },
  } as const;
  expect(createTableStatement('mssql', 't', [id, owner])).toBe(
    'CREATE TABLE [t] ([id] INT IDENTITY(1,1) PRIMARY KEY, [owner] INT NOT NULL REFERENCES [people] ([id]))',
  );
  // The column that CREATE TABLE above makes NOT NULL with a reference is added here without
  // either. Rows already in the table would have no value for it, which NOT NULL refuses.
  expect(addColumnStatement('oracle', 't', owner)).toBe('ALTER TABLE "t" ADD ("owner" NUMBER(10))');
});
