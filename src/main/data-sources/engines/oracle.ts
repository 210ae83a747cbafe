/*
 * Opens Oracle sessions with oracledb and gives results as named rows. A read runs in a read-only
 * transaction and fetches batches from a result set until it has enough, then rolls back. A write
 * commits by itself unless a transaction has begun, which a flag shared by begin, write and commit
 * decides. Values are converted both ways: column types on fetching, parameters on binding.
 */
import type { BindParameters, Connection, Metadata, Result } from 'oracledb';

import {
  chartable,
  CollectedRows,
  columnNames,
  namedRow,
} from '#shared/data-sources/collected-rows';

import { createLogger } from '../../core/logger';
import { QUERY_TIMEOUT_MS } from '../interruptions';
import type { DatabaseDriver } from './engine';

const BATCH = 500;
/** Of the rows that a change gives back. */
const MAX_RETURNED = 5001;
/** The server's name of a change in a read-only transaction. */
const READ_ONLY_TRANSACTION = 'ORA-01456';

const log = createLogger('data-sources');

export const oracle: DatabaseDriver = {
  label: 'Oracle Database',
  versionQuery: 'SELECT banner AS version FROM v$version WHERE ROWNUM = 1',

  async connect({ host, port = 1521, database, username, password }) {
    const { default: client } = await import('oracledb');
    const connection = await client.getConnection({
      user: username,
      password,
      connectString: `${host}:${port}/${database}`,
    });
    // Limits each round trip to the server, not a whole read, and does not cover the connecting
    // above.
    connection.callTimeout = QUERY_TIMEOUT_MS;
    let ended = false;
    let autoCommit = true;
    const options = {
      outFormat: client.OUT_FORMAT_ARRAY,
      // Asked for each column of a result; undefined leaves the client's own conversion.
      fetchTypeHandler: ({ dbType }: Metadata<unknown>) => {
        switch (dbType) {
          // Long texts and files come as their values, like all others.
          case client.DB_TYPE_CLOB:
          case client.DB_TYPE_NCLOB:
            return { type: client.STRING };
          case client.DB_TYPE_BLOB:
            return { type: client.BUFFER };
          case client.DB_TYPE_NUMBER:
            // Fetched as text, since a JavaScript number would round long decimals before the
            // converter sees them.
            return { type: client.STRING, converter: chartable };
          case client.DB_TYPE_DATE:
          case client.DB_TYPE_TIMESTAMP:
            return { converter: wallTime };
          default:
            return undefined;
        }
      },
    };
    return {
      async read(sql, values, limit) {
        // Oracle accepts this only as the first statement of a transaction, so the one before must
        // have ended.
        await connection.execute('SET TRANSACTION READ ONLY');
        const result: Result<unknown[]> = await connection.execute(sql, bound(values), {
          ...options,
          resultSet: true,
        });
        const collected = new CollectedRows('Oracle', limit);
        const { resultSet } = result;
        const columns = columnsOf(resultSet?.metaData);
        for (let done = !resultSet; resultSet && !done && collected.missing > 0;) {
          // With a limit of 1200, the batches are 500, 500 and 200.
          const count = Math.min(BATCH, collected.missing);
          const rows = await resultSet.getRows(count);
          for (const row of rows) collected.add(namedRow(columns, row));
          // A short batch is the last one. Exactly 500 rows without a limit take a second, empty
          // fetch.
          done = rows.length < count;
        }
        await resultSet?.close();
        // Ends the read-only transaction; otherwise the next write in this session would be
        // refused.
        await connection.rollback();
        return { columns, rows: collected.rows };
      },
      async write(sql, values) {
        const result: Result<unknown[]> = await connection.execute(sql, bound(values), {
          ...options,
          autoCommit,
          maxRows: MAX_RETURNED,
        });
        const columns = columnsOf(result.metaData);
        const rows = (result.rows ?? []).map((row) => namedRow(columns, row));
        return {
          columns,
          rows,
          affectedRows: result.rowsAffected ?? rows.length,
        };
      },
      async begin() {
        // Nothing is sent: Oracle opens a transaction with the first change, so it is enough to
        // stop committing each write.
        autoCommit = false;
      },
      async commit() {
        await connection.commit();
        // Reached only if the commit succeeded; after a failure, writes still do not commit by
        // themselves.
        autoCommit = true;
      },
      cancel: () => connection.break(),
      close: () => {
        ended = true;
        end(connection);
      },
      get ended() {
        // The flag covers a close that is still under way, the health check a connection that was
        // lost.
        return ended || !connection.isHealthy();
      },
    };
  },

  refusedWrite: (error) => error instanceof Error && error.message.includes(READ_ONLY_TRANSACTION),
};

/**
 * A day and a time without a zone are what they say, wherever this machine is. The client gives them
 * as if they were meant here.
 */
export function wallTime(value: unknown): unknown {
  if (!(value instanceof Date)) return value;
  const two = (part: number) => String(part).padStart(2, '0');
  const day = [value.getFullYear(), value.getMonth() + 1, value.getDate()].map(two).join('-');
  const time = [value.getHours(), value.getMinutes(), value.getSeconds()].map(two).join(':');
  // 3 April 2026, 9:05:07 and 40 ms gives "2026-04-03 09:05:07.040"; without milliseconds the
  // fraction is left out.
  const parts = value.getMilliseconds();
  return `${day} ${time}${parts ? `.${String(parts).padStart(3, '0')}` : ''}`;
}

/**
 * Nobody waits for the closing, so a failure is logged here instead of becoming an unhandled
 * rejection.
 */
function end(connection: Connection): void {
  connection.close().catch((error: unknown) => {
    log.debug('An Oracle session did not close', { error });
  });
}

const columnsOf = (columns: readonly { readonly name: string }[] | undefined): string[] =>
  columnNames(columns?.map(({ name }) => name) ?? []);

const bound = (values: readonly unknown[]): BindParameters =>
  values.map((value) => {
    if (value == null) return null;
    // Tables keep flags as 1 and 0 here.
    if (typeof value === 'boolean') return value ? 1 : 0;
    // Dates must pass before the last line, which would make JSON texts of them.
    if (typeof value !== 'object' || value instanceof Date) return value;
    return value instanceof Uint8Array ? Buffer.from(value) : JSON.stringify(value);
  });
