import { existsSync } from 'node:fs';

import type { WidgetDataSource } from '#shared/dashboards/definition';
import type { DatabaseEngine } from '#shared/records/data-source';

import { databaseSourceService } from '../../data-sources/database-source-service';
import { runReadOnlyQuery } from '../../data-sources/run-read-only-query';
import { sqlParts } from '../../data-sources/sql/lexer';
import { type CompiledSql, compileNamedSql } from '../../data-sources/sql/named-parameters';
import { compileSqlTemplates, type SqlTemplateValue } from '../../data-sources/sql/templates';
import { getRawDb } from '../../database/client';
import { assertAllowed } from './marketplace-widgets';
import type { SourceAnswer, SourceContext } from './source-answer';
import { resolveTemplateToken, type TemplateParameters } from './template-values';

const PROBE_ROWS = 10;

/** Runs a statement on a saved connection, on a SQLite file, or on Orvane's own database. */
export async function readSqlSource(
  source: WidgetDataSource,
  context: SourceContext,
): Promise<SourceAnswer> {
  const { sqlQuery = '', parameters, connectionId, databasePath } = source;
  const { filterValues, signal, isProbe } = context;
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
  const { rows, columns, truncated } = connectionId
    ? await databaseSourceService.query(connectionId, sqlQuery, bind, options)
    : await runReadOnlyQuery(
        { engine: 'sqlite', filePath: fileOf(databasePath) },
        sqlQuery,
        bind,
        options,
      );
  return {
    data: { kind: 'records', records: rows },
    columns,
    ...(truncated && { rowLimit: rows.length }),
  };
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
