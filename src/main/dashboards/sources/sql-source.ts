import { existsSync } from 'node:fs';

import type { WidgetDataSource } from '#shared/dashboards/definition';
import { toDate } from '#shared/dashboards/date-value';
import { quoteDatabaseIdentifier } from '#shared/data-sources/identifiers';
import type { DatabaseEngine, DatabaseQueryResult } from '#shared/records/data-source';

import { databaseSourceService } from '../../data-sources/database-source-service';
import { runReadOnlyQuery } from '../../data-sources/run-read-only-query';
import { sqlParts, withoutEnd } from '../../data-sources/sql/lexer';
import { type CompiledSql, compileNamedSql } from '../../data-sources/sql/named-parameters';
import { compileSqlTemplates, type SqlTemplateValue } from '../../data-sources/sql/templates';
import { getRawDb } from '../../database/client';
import { assertAllowed } from './marketplace-widgets';
import type { RecentTime, SourceAnswer, SourceContext } from './source-answer';
import { resolveTemplateToken, type TemplateParameters } from './template-values';

const PROBE_ROWS = 10;

/** Runs a statement on a saved connection, on a SQLite file, or on Orvane's own database. */
export async function readSqlSource(
  source: WidgetDataSource,
  context: SourceContext,
): Promise<SourceAnswer> {
  const { sqlQuery = '', parameters, connectionId, databasePath } = source;
  const { filterValues, signal, isProbe, recent } = context;
  if (!sqlQuery.trim()) throw new Error('No SQL query provided for SQL data source.');
  if (!connectionId) {
    const file = isOwnDatabase(databasePath)
      ? "Orvane's own database, with your conversations and settings"
      : `the file “${databasePath?.trim()}”`;
    assertAllowed(source, context, `read ${file}`);
  }
  const values = { ...parameters, ...filterValues };
  const bind = (engine: DatabaseEngine, sql: string) => compileDashboardSql(engine, sql, values);
  const options = { ...(signal && { signal }), ...(isProbe && { maxRows: PROBE_ROWS }) };
  const read = (compile: typeof bind): Promise<DatabaseQueryResult> =>
    connectionId
      ? databaseSourceService.query(connectionId, sqlQuery, compile, options)
      : runReadOnlyQuery(
          { engine: 'sqlite', filePath: fileOf(databasePath) },
          sqlQuery,
          compile,
          options,
        );
  const first = await read(bind);
  const isSorted = /\border\s+by\b/i.test(sqlQuery);
  const newest =
    first.truncated && recent && !isSorted && first.columns.includes(recent.field)
      ? await newestRows(recent, (order) =>
          read((engine, sql) => {
            const bound = bind(engine, sql);
            return { ...bound, sql: order(engine, bound.sql) };
          }),
        )
      : undefined;
  const { rows, columns, truncated } = newest ?? first;
  return {
    data: { kind: 'records', records: rows },
    columns,
    ...(truncated && { rowLimit: rows.length }),
  };
}

/**
 * Of a large table, the first rows are often the oldest, and none of them is of today. Nothing when
 * the database cannot sort the statement's rows by that time.
 */
async function newestRows(
  { field, start }: RecentTime,
  read: (order: (engine: DatabaseEngine, sql: string) => string) => Promise<DatabaseQueryResult>,
): Promise<DatabaseQueryResult | undefined> {
  try {
    const result = await read((engine, sql) => {
      const column = quoteDatabaseIdentifier(engine, field);
      return `SELECT * FROM (${withoutEnd(sql)}\n) records WHERE ${column} IS NOT NULL ORDER BY ${column} DESC`;
    });
    const times = result.rows.map((row) => toDate(row[field])?.getTime() ?? Number.NaN);
    // Dates that are written as "31.01.2027" are sorted as texts.
    if (!times.every((time, index) => time <= (times[index - 1] ?? Infinity))) return undefined;
    const isCut = result.truncated && (times.at(-1) ?? 0) >= start.getTime();
    return { ...result, rows: result.rows.toReversed(), truncated: isCut };
  } catch {
    return undefined;
  }
}

const isOwnDatabase = (databasePath = ''): boolean => /^(?:internal)?$/.test(databasePath.trim());

function fileOf(databasePath = ''): string {
  if (isOwnDatabase(databasePath)) return getRawDb().filePath;
  const path = databasePath.trim();
  if (!existsSync(path)) throw new Error(`Database file not found at path: "${path}"`);
  return path;
}

/** Binds filters and parameters: none of their values becomes a part of the statement. */
function compileDashboardSql(
  engine: DatabaseEngine,
  sql: string,
  values: TemplateParameters,
): CompiledSql {
  const named = engine === 'sqlite' ? withColons(sql) : sql;
  const compiled = compileSqlTemplates(engine, named, (token) => {
    const resolved = resolveTemplateToken(token, values);
    if (resolved.kind === 'missing') return { kind: 'value', value: null };
    return engine === 'sqlite' ? withSqliteMidnight(resolved) : resolved;
  });
  // What is no parameter of ours may be one of the engine's own words, or a mistake that it explains.
  return compileNamedSql(
    engine,
    compiled.sql,
    { ...values, ...compiled.parameters },
    { strict: false },
  );
}

/**
 * SQLite compares dates as texts, and writes its own with a blank: "2027-01-02 09:15:00" is less than
 * "2027-01-02T00:00:00". With the blank, a day begins before both forms of its times.
 */
function withSqliteMidnight(resolved: SqlTemplateValue): SqlTemplateValue {
  if (resolved.kind === 'list' || typeof resolved.value !== 'string') return resolved;
  return {
    kind: 'value',
    value: resolved.value.replace(/^(\d{4}-\d\d-\d\d)T(00:00:00)$/, '$1 $2'),
  };
}

/** SQLite also knows parameters as `@name` and `$name`. */
const withColons = (sql: string): string =>
  sqlParts('sqlite', sql)
    .map(({ text, isProtected }) =>
      isProtected ? text : text.replace(/(?<![\w$@:])[@$](?=[A-Za-z_])/g, ':'),
    )
    .join('');
