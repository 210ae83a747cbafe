import type { DatabaseQueryResult } from '#shared/records/data-source';
import { messageOf } from '#shared/errors';

import { driverFor } from './engines/drivers';
import type { Rows, WrittenRows } from './engines/engine';
import type { ResolvedDatabaseConnection } from './resolved-connection';
import { withSession } from './session-pool';
import { withoutEnd } from './sql/lexer';
import type { CompiledSql } from './sql/named-parameters';

/** The most rows that a read gives. */
export const MAX_QUERY_ROWS = 5000;

/** A read that the database refused, because it would have changed data. */
export class ReadOnlySessionViolation extends Error {
  override readonly name = 'ReadOnlySessionViolation';

  constructor(engine: string, detail: string, options?: ErrorOptions) {
    super(
      `This statement tried to change data, but it ran as a read in a read-only ${engine} session (${detail}). Reads never change data. To run a statement with side effects, use the run-sql tool on a connection with workflow writes enabled.`,
      options,
    );
  }
}

export interface ReadOptions {
  /** Null reads every row. */
  readonly maxRows?: number | null;
  readonly signal?: AbortSignal;
}

/**
 * Runs a statement that reads. The database refuses changes, but SQL Server does not: statements of
 * other people go through `runReadOnlyQuery`. `values` fill the engine's own markers, in order.
 */
export async function readSql(
  connection: ResolvedDatabaseConnection,
  sql: string,
  values: readonly unknown[] = [],
  { maxRows, signal }: ReadOptions = {},
): Promise<DatabaseQueryResult> {
  const cap = rowLimit(maxRows);
  try {
    const rows = await withSession(
      connection,
      // One row more shows whether there are more.
      (session) => session.read(withoutEnd(sql), values, cap === null ? null : cap + 1),
      { signal },
    );
    return resultOf(rows, cap);
  } catch (error) {
    if (!driverFor(connection.engine).refusedWrite(error)) throw error;
    throw new ReadOnlySessionViolation(connection.engine, messageOf(error), { cause: error });
  }
}

/**
 * Runs one statement that changes data, and commits it. A statement that somebody else wrote may
 * also change the session (`BEGIN`, `SET …`): it is `foreign`.
 */
export async function writeSql(
  connection: ResolvedDatabaseConnection,
  sql: string,
  values: readonly unknown[] = [],
  { foreign = false } = {},
): Promise<DatabaseQueryResult & { readonly affectedRows: number }> {
  const { affectedRows, ...rows } = await withSession(
    connection,
    (session) => session.write(withoutEnd(sql), values),
    { writes: true, leavesTraces: foreign },
  );
  return { ...resultOf(rows, MAX_QUERY_ROWS), affectedRows };
}

/**
 * Adds the rows of all the inserts, or none of them. Answers as one insert of all these rows would:
 * PostgreSQL gives the rows, MySQL the id of the first one and SQLite that of the last.
 */
export async function insertSql(
  connection: ResolvedDatabaseConnection,
  inserts: readonly CompiledSql[],
): Promise<ReturnType<typeof writeSql>> {
  const [only] = inserts;
  if (only && inserts.length === 1) return writeSql(connection, only.sql, only.params);
  const parts = await withSession(
    connection,
    async (session) => {
      const written: WrittenRows[] = [];
      await session.begin();
      for (const { sql, params } of inserts) written.push(await session.write(sql, params));
      await session.commit();
      return written;
    },
    { writes: true },
  );
  const { engine } = connection;
  const rows =
    engine === 'postgres'
      ? parts.flatMap((part) => part.rows)
      : (parts.at(engine === 'sqlite' ? -1 : 0)?.rows ?? []);
  return {
    ...resultOf({ columns: parts[0]?.columns ?? [], rows }, MAX_QUERY_ROWS),
    affectedRows: parts.reduce((sum, { affectedRows }) => sum + affectedRows, 0),
  };
}

function rowLimit(maxRows: number | null | undefined): number | null {
  if (maxRows === null) return null;
  if (maxRows === undefined || !Number.isFinite(maxRows)) return MAX_QUERY_ROWS;
  return Math.min(Math.max(Math.trunc(maxRows), 1), MAX_QUERY_ROWS);
}

function resultOf({ columns, rows }: Rows, cap: number | null): DatabaseQueryResult {
  const kept = cap === null ? rows : rows.slice(0, cap);
  return {
    columns: columns.length > 0 ? columns : Object.keys(kept[0] ?? {}),
    rows: kept.map(withBytesAsText),
    rowCount: kept.length,
    truncated: kept.length < rows.length,
  };
}

/** Rows go on as JSON, where bytes would be a record with an entry for each: Base64 keeps them short. */
function withBytesAsText(row: Rows['rows'][number]): Rows['rows'][number] {
  if (!Object.values(row).some((value) => value instanceof Uint8Array)) return row;
  return Object.fromEntries(
    Object.entries(row).map(([column, value]) => [
      column,
      value instanceof Uint8Array ? Buffer.from(value).toString('base64') : value,
    ]),
  );
}
