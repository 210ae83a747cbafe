/*
 * Pins down how statement text is read, without any database. The mask comes first because the
 * read-only check searches it for keywords, so a wrongly placed quote or comment would hide a word
 * from it or invent one. Both compilers cut statements with the same lexer: templates become named
 * placeholders, and those become the engine's own markers with values in order.
 */
import { expect, it } from 'vitest';

import type { DatabaseEngine } from '#shared/records/data-source';

import { executableSqlMask } from './lexer';
import { compileNamedSql } from './named-parameters';
import { assertReadOnlyQuery } from './read-only-check';
import { compileSqlTemplates, executableTemplateValue, type SqlTemplateValue } from './templates';

type Cases = readonly [engine: DatabaseEngine, sql: string, executable: string][];

/**
 * The same characters end differently by engine: after a backslash, a quote closes a plain
 * PostgreSQL text, so `; DROP` is visible, while in MySQL it is still inside the text.
 */
const VISIBLE: Cases = [
  ['postgres', "SELECT ';' -- ;", 'SELECT'],
  ['postgres', '/* a /* b */ c */ SELECT 1', 'SELECT 1'],
  ['postgres', 'SELECT 1 --\r; COMMIT', 'SELECT 1 ; COMMIT'],
  ['postgres', "SELECT E'\\''; DROP--'", 'SELECT ; DROP'],
  ['postgres', "SELECT 'it\\'; DROP", 'SELECT ; DROP'],
  ['postgres', 'SELECT a$x$; DROP b$x$', 'SELECT a$x$; DROP b$x$'],
  ['postgres', 'SELECT $fn$ ; $$ $fn$, $1, $$;', 'SELECT , $1,'],
  ['mysql', "SELECT '\\''; DROP", 'SELECT ; DROP'],
  ['mysql', 'SELECT 3--1 INTO OUTFILE', 'SELECT 3--1 INTO OUTFILE'],
  ['mysql', 'SELECT `;` # ;\n, 2 -- ;', 'SELECT , 2'],
  ['mysql', '/* a /* b */ INTO', 'INTO'],
  ['mysql', 'SELECT 1 /*!50000 INTO*/', 'SELECT 1 /*!50000 INTO*/'],
  ['oracle', "SELECT q'[it's]', nq'!;!' FROM seq", 'SELECT , FROM seq'],
  ['oracle', "SELECT seq'a' ; q'", 'SELECT seq ; q'],
  ['mssql', 'SELECT [a]];b], 1', 'SELECT , 1'],
  ['sqlite', "SELECT [;], `;`, '\\'; 1", 'SELECT , , ; 1'],
];

it.each(VISIBLE)('%s runs of %j only %j', (engine, sql, executable) => {
  const mask = executableSqlMask(engine, sql);
  // Equal length keeps every position in the mask valid for the statement itself.
  expect(mask).toHaveLength(sql.length);
  expect(mask.replace(/\s+/g, ' ').trim()).toBe(executable);
});

// Undefined means accepted. `created_at` and `call_id` pass because an underscore makes no word
// boundary, and `kill` is refused only for SQL Server.
it.each<[DatabaseEngine, string, RegExp | undefined]>([
  ['postgres', 'SELECT created_at, call_id FROM t;', undefined],
  ['postgres', `WITH x AS (SELECT 'update') SELECT "delete" FROM x`, undefined],
  ['postgres', ' ; ', /Enter a SQL query/],
  ['postgres', 'SELECT 1; SELECT 2', /one statement/],
  ['postgres', 'delete FROM t', /contains DELETE/],
  ['postgres', 'SELECT * FROM t FOR UPDATE', /contains UPDATE/],
  ['postgres', 'EXPLAIN SELECT 1', /must start with/],
  ['mysql', "SELECT 1 /*!99999 ' */ INTO OUTFILE '/tmp/x' /* ' */", /the server may run/],
  ['mysql', "SELECT 1 /*M! ' */ INTO OUTFILE '/tmp/x' /* ' */", /the server may run/],
  ['mssql', 'SELECT 1 SHUTDOWN', /contains SHUTDOWN/],
  ['sqlite', 'SELECT kill FROM t', undefined],
  ['sqlite', 'EXPLAIN DELETE FROM t', /contains DELETE/],
])('%s: %s', (engine, sql, refusal) => {
  const check = () => assertReadOnlyQuery(sql, engine);
  if (refusal) expect(check).toThrow(refusal);
  else check();
});

it('binds named values in order, each time that they are named', () => {
  const sql = "SELECT a::text, ':b' FROM t WHERE x = :x OR y = :x AND z = :z -- :c";
  // Order comes from the statement, not from the object: `x` is named twice before `z`, which
  // gives 1, 1, 2.
  const compiled = compileNamedSql('postgres', sql, { z: 2, x: 1 });
  expect(compiled).toEqual({
    sql: "SELECT a::text, ':b' FROM t WHERE x = $1 OR y = $2 AND z = $3 -- :c",
    params: [1, 1, 2],
  });
  // Only own properties count as values, so the inherited `toString` does not satisfy a
  // placeholder.
  expect(() => compileNamedSql('mysql', ':toString', {})).toThrow('requires parameter ":toString"');
  expect(() => compileNamedSql('mysql', ':a', { a: 1, b: 2, c: 3 })).toThrow('not used: :b, :c.');
  const loose = compileNamedSql('mssql', ':a :b', { b: 1, c: 2 }, { strict: false });
  expect(loose).toEqual({ sql: ':a @p1', params: [1] });
});

it('binds the templates of dashboards as values, wherever they stand', () => {
  const values: Record<string, SqlTemplateValue> = {
    region: { kind: 'value', value: "North' OR 1=1 --" },
    q: { kind: 'value', value: 'late' },
    ids: { kind: 'list', values: [4, 9] },
    none: { kind: 'list', values: [] },
    column: { kind: 'value', value: 'total' },
  };
  const resolve = (token: string) => values[token] ?? { kind: 'value', value: null };
  const compile = (sql: string) => compileSqlTemplates('postgres', sql, resolve);
  // A quoted text becomes one placeholder for its whole content, with `''` already read as one
  // quote. A quoted name is filled in as text after a check, and a template in a comment vanishes.
  expect(
    compile(
      `SELECT "{{column}}" FROM t WHERE r = {{ region }} AND n LIKE '%it''s {{q}}%' AND id IN ({{ids}}) -- {{x}}`,
    ),
  ).toEqual({
    sql: 'SELECT "total" FROM t WHERE r = :__orvane_t1 AND n LIKE :__orvane_t2 AND id IN (:__orvane_t3, :__orvane_t4) -- ',
    parameters: {
      __orvane_t1: "North' OR 1=1 --",
      __orvane_t2: "%it's late%",
      __orvane_t3: 4,
      __orvane_t4: 9,
    },
  });
  expect(compile('IN ({{none}})').parameters).toEqual({ __orvane_t1: '' });
  expect(() => compile('SELECT "{{region}}"')).toThrow('cannot be used as a column');
  expect(() => compile('SELECT $${{q}}$$')).toThrow('dollar-quoted');
  // The text and the comment touch, so they form one protected run, and only its first literal may
  // hold templates.
  expect(() => compile("SELECT '{{q}}'/*{{q}}*/")).toThrow('could not place');
});

// Text becomes a number only if nothing is lost: 9007199254740993 lies beyond the safe integers
// and would be rounded.
it.each([
  ['42', 42],
  ['-1.50', -1.5],
  ['007', '007'],
  ['9007199254740993', '9007199254740993'],
  ['', null],
  [[], null],
])('binds the filter value %j as %j', (value, bound) => {
  expect(executableTemplateValue(value)).toBe(bound);
});
