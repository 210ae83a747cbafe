/*
 * Carries out one request on a connection: it checks what the request and the connection allow,
 * has the SQL built or compiled, and hands it to the runner for reads, writes or inserts.
 * Structured operations take their statement from the row builders, after a lookup of column types
 * where values depend on them. Custom statements pass a chain of checks on their text, and table
 * creation has its own path. The refusals that need no database come before the first call that
 * reaches one, and the signal is handed only to reads.
 */
import type { DatabaseEngine, DatabaseQueryResult } from '#shared/records/data-source';

import { columnTypes, tableExists } from '../catalogue';
import type { ResolvedDatabaseConnection } from '../resolved-connection';
import { insertSql, readSql, ReadOnlySessionViolation, writeSql } from '../run-sql';
import { executableSqlMask, withoutEnd, withPlainLines } from '../sql/lexer';
import { compileNamedSql } from '../sql/named-parameters';
import { readRefusal } from '../sql/read-only-check';
import type { DatabaseOperationRequest, DatabaseOperationResult } from './operation';
import { dependsOnColumnTypes, insertStatements, rowLimit, rowStatement } from './row-statements';
import { createTableStatement } from './table-statements';

/**
 * "copy" counts only with "program" somewhere after it; [^] matches line breaks too, so the two
 * may stand on different lines.
 */
const PRIVILEGED = /\b(?:grant|revoke|attach|detach|vacuum|copy\b[^]*\bprogram)\b/i;
/** SQL Server takes several statements without a semicolon, so these may stand anywhere. */
const PRIVILEGED_THERE = /\b(?:shutdown|kill|backup|restore|deny|dbcc|use)\b/i;
/**
 * Looks only at the first word, which is enough where a second statement needs a semicolon, as
 * oneStatement refuses those.
 */
const SCHEMA_CHANGE = /^\s*(?:create|alter|drop|truncate)\b/i;
/**
 * For SQL Server, where "SELECT 1 DROP TABLE t" is two statements and the change doesn't stand at
 * the start.
 */
const SCHEMA_CHANGE_THERE = /\b(?:create|alter|drop|truncate)\b/i;

type Outcome = DatabaseQueryResult & { readonly affectedRows?: number };

const NOTHING: Outcome = { columns: [], rows: [], rowCount: 0, truncated: false };

/**
 * Reads or changes data with one statement, as far as the connection and the request allow it. Only
 * many new rows take several. The signal ends a read; a change always comes to its end.
 */
export async function executeDatabaseOperation(
  connection: ResolvedDatabaseConnection,
  request: DatabaseOperationRequest,
  readOnly: boolean,
  signal?: AbortSignal,
): Promise<DatabaseOperationResult> {
  // The measured time covers the checks and the lookup of column types as well as the statement
  // itself.
  const startedAt = performance.now();
  const result = await run(connection, request, readOnly, signal);
  const table = request.table?.trim();
  // A blank or absent table spreads to nothing, so the result then has no such key at all. A
  // result without a count of affected rows reports 0.
  return {
    ...result,
    affectedRows: result.affectedRows ?? 0,
    operation: request.operation,
    executionMs: Math.round(performance.now() - startedAt),
    connectionId: request.connectionId,
    engine: connection.engine,
    ...(table && { table }),
  };
}

async function run(
  connection: ResolvedDatabaseConnection,
  request: DatabaseOperationRequest,
  readOnly: boolean,
  signal: AbortSignal | undefined,
): Promise<Outcome> {
  const { operation, schemaAction } = request;
  // Comes before the general read-only check, because a read-only connection may still run custom
  // statements that read.
  if (operation === 'custom') {
    return schemaAction === 'create-table'
      ? createTable(connection, request, readOnly)
      : runCustom(connection, request, readOnly, signal);
  }
  if (operation !== 'fetch' && readOnly) {
    throw new Error(
      'This data source is read-only. Enable workflow writes in Data Sources before using this operation.',
    );
  }
  const { engine } = connection;
  const table = request.table?.trim();
  // Asks the database only when the types matter. Without a table the lookup is skipped and the
  // statement builder gives the error.
  const types =
    table && dependsOnColumnTypes(engine, request)
      ? await columnTypes(connection, table)
      : undefined;
  if (operation === 'insert') {
    return insertSql(connection, insertStatements(engine, request, types));
  }
  const { sql, params } = rowStatement(engine, request, types);
  // With a limit of 500 the statement asks for 501 rows while maxRows stays at 500, so a row too
  // many shows that the result was cut.
  return operation === 'fetch'
    ? readSql(connection, sql, params, { maxRows: rowLimit(request.limit), signal })
    : writeSql(connection, sql, params);
}

async function createTable(
  connection: ResolvedDatabaseConnection,
  { table = '', schemaColumns = [], allowSchemaChanges, ifNotExists }: DatabaseOperationRequest,
  readOnly: boolean,
): Promise<Outcome> {
  if (readOnly) {
    throw new Error(
      'This data source is read-only. Enable workflow writes before creating a table.',
    );
  }
  if (!allowSchemaChanges) {
    throw new Error('Creating a table requires explicit schema-change approval on this step.');
  }
  const name = table.trim();
  if (!name) throw new Error('Enter a table name to create.');
  // Built before the table is looked up, so columns that can't be written as SQL are refused even
  // when the table exists already.
  const sql = createTableStatement(connection.engine, name, schemaColumns);
  if (ifNotExists && (await tableExists(connection, name))) return NOTHING;
  return writeSql(connection, sql);
}

/** A statement that somebody wrote. */
async function runCustom(
  connection: ResolvedDatabaseConnection,
  request: DatabaseOperationRequest,
  readOnly: boolean,
  signal: AbortSignal | undefined,
): Promise<Outcome> {
  const { engine } = connection;
  const { readOnlyStatement = false, allowSchemaChanges, parameters = {} } = request;
  const statement = oneStatement(engine, request.sql ?? '');
  const mask = executableSqlMask(engine, statement);
  const isThere = engine === 'mssql';
  if (
    PRIVILEGED.test(mask) ||
    (isThere && PRIVILEGED_THERE.test(mask)) ||
    // What stands in `/*! … */` may run or not, so nobody can say what the statement does.
    (engine === 'mysql' && mask.includes('/*'))
  ) {
    throw new Error('This custom statement contains an unsupported privileged operation.');
  }
  // Holds a reason when the statement doesn't count as a read, and is empty otherwise. The checks
  // below and the choice between reading and writing all depend on it.
  const refusal = readRefusal(statement, engine);
  // Asked before the read-only check of the connection, so a step that may only read gets this
  // message even where the connection allows writes.
  if (refusal && readOnlyStatement) {
    throw new Error(
      `query-sql runs reads only. ${refusal} To change data, use run-sql on a connection with workflow writes enabled.`,
    );
  }
  if (refusal && readOnly) {
    throw new Error(
      'This data source is read-only. Custom statements must be SELECT (or WITH … SELECT).',
    );
  }
  if ((isThere ? SCHEMA_CHANGE_THERE : SCHEMA_CHANGE).test(mask) && !allowSchemaChanges) {
    throw new Error('Schema-changing SQL requires explicit approval on this step.');
  }
  // Also fails when a parameter has no placeholder: with "SELECT :a", a value for b is refused.
  const { sql, params } = compileNamedSql(engine, statement, parameters);
  // What looks like a read is tried as one first, even when writes are allowed. Only if the
  // session reports a write does it go on to writeSql below, which runs the same statement again.
  if (!refusal) {
    try {
      return await readSql(connection, sql, params, { signal });
    } catch (error) {
      // It calls a function that changes data.
      const mayWrite = !readOnly && !readOnlyStatement;
      // Other errors, such as a failed query, go to the caller at once. Repeating them as a write
      // would hide the cause.
      if (!mayWrite || !(error instanceof ReadOnlySessionViolation)) throw error;
    }
  }
  // Reached only where writes are allowed: with a refusal the checks above have thrown already,
  // and without one the catch has.
  return writeSql(connection, sql, params, { foreign: true });
}

/** The statement without its end, after making sure that there is no second one. */
export function oneStatement(engine: DatabaseEngine, sql: string): string {
  // The end goes first, so "SELECT 1;" passes, while "SELECT 1; SELECT 2" still has a semicolon in
  // its mask and is refused.
  const statement = withoutEnd(withPlainLines(sql));
  if (!statement) throw new Error('Enter a SQL statement.');
  if (executableSqlMask(engine, statement).includes(';')) {
    throw new Error('Run one SQL statement per workflow step.');
  }
  return statement;
}
