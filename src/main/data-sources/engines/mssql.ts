/*
 * Opens SQL Server sessions with tedious and turns its callbacks and events into promises.
 * Connecting loads the library, waits for the login and gives back a session around one
 * connection. Its reads and writes share one path, which binds the values, sends a request and
 * collects rows until the request's callback settles the promise. That connection carries one
 * request at a time, so calls must not overlap.
 */
import type * as tedious from 'tedious';

import { CollectedRows, columnNames, namedRow } from '#shared/data-sources/collected-rows';

import { createLogger } from '../../core/logger';
import { QUERY_TIMEOUT_MS } from '../interruptions';
import type { DatabaseDriver, WrittenRows } from './engine';

type Client = typeof tedious;

/** Of the rows that a change gives back. */
const MAX_RETURNED = 5001;

const log = createLogger('data-sources');

/** It has no read-only sessions: who hands in a read has checked the statement. */
export const mssql: DatabaseDriver = {
  label: 'SQL Server',
  versionQuery: 'SELECT @@VERSION AS version',

  async connect({ host = '', port = 1433, database, username, password, sslMode }) {
    const client = await import('tedious');
    // Only "disable" turns encryption off, and only "verify-full" has the certificate checked; an
    // absent mode encrypts without that check.
    const connection = new client.Connection({
      server: host,
      authentication: { type: 'default', options: { userName: username, password } },
      options: {
        port,
        database,
        encrypt: sslMode !== 'disable',
        trustServerCertificate: sslMode !== 'verify-full',
        connectTimeout: QUERY_TIMEOUT_MS,
        // The pool has the time in its hand.
        requestTimeout: 0,
        appName: 'Orvane',
      },
    });
    let ended = false;
    connection.on('end', () => (ended = true));
    connection.on('error', (error) => {
      ended = true;
      log.debug('A SQL Server session broke off', { error });
    });
    // Makes a promise of a call that ends in a callback; an absent or null error counts as
    // success.
    const done = (start: (callback: (error?: Error | null) => void) => void) => {
      const { promise, resolve, reject } = Promise.withResolvers<void>();
      start((error) => (error ? reject(error) : resolve()));
      return promise;
    };
    try {
      await done((callback) => connection.connect(callback));
    } catch (error) {
      // No session is handed out after a failed login, so nobody else could close this connection.
      connection.close();
      throw error;
    }
    return {
      read: (sql, values, limit) => run(client, connection, sql, values, limit),
      write: (sql, values) => run(client, connection, sql, values, MAX_RETURNED, true),
      begin: () => done((callback) => connection.beginTransaction(callback)),
      commit: () => done((callback) => connection.commitTransaction(callback)),
      cancel: async () => void connection.cancel(),
      close: () => {
        // Set at once, because the "end" event comes only later.
        ended = true;
        connection.close();
      },
      get ended() {
        return ended;
      },
    };
  },

  refusedWrite: () => false,
};

function run(
  client: Client,
  connection: tedious.Connection,
  sql: string,
  values: readonly unknown[],
  limit: number | null,
  writes = false,
): Promise<WrittenRows> {
  const { promise, resolve, reject } = Promise.withResolvers<WrittenRows>();
  const collected = new CollectedRows('SQL Server', limit);
  let columns: string[] | undefined;
  let affectedRows = 0;
  // The first error from collecting a row. It is kept because the cancelling that follows brings
  // an error of its own, which would hide the cause.
  let failure: unknown;
  const finish = () => resolve({ columns: columns ?? [], rows: collected.rows, affectedRows });
  const request = new client.Request(sql, (error) => {
    // A read that has all its rows is stopped, and ends here as cancelled.
    if (failure) reject(failure);
    else if (error && collected.missing > 0) reject(error);
    else finish();
  });
  values.forEach((value, index) => {
    const [type, bound] = typed(client, value);
    request.addParameter(`p${index + 1}`, type, bound);
  });
  request.on('columnMetadata', (found) => {
    columns ??= columnNames(Object.values(found).map(({ colName }) => colName));
  });
  request.on('row', (cells: { value: unknown }[]) => {
    // Rows already on their way still arrive after a cancel, and a change may give back more than
    // its limit: both are dropped.
    if (failure || collected.missing <= 0) return;
    try {
      collected.add(
        namedRow(
          columns ?? [],
          cells.map(({ value }) => value),
        ),
      );
    } catch (error) {
      failure = error;
    }
    // A change goes on to its end.
    if ((failure || collected.missing <= 0) && !writes) connection.cancel();
  });
  // Counts add up over the statements of one text: 2 rows and then 3 make 5.
  const count = (rows: number | undefined) => (affectedRows += rows ?? 0);
  request.on('doneInProc', count);
  request.on('done', count);
  connection.execSql(request);
  return promise;
}

function typed({ TYPES }: Client, value: unknown): [type: typeof TYPES.Int, value: unknown] {
  switch (typeof value) {
    case 'boolean':
      return [TYPES.Bit, value];
    case 'bigint':
      return [TYPES.BigInt, String(value)];
    case 'number':
      // Fractions and integers beyond 2^53 - 1 go as floats.
      if (!Number.isSafeInteger(value)) return [TYPES.Float, value];
      // 2147483647 still goes as Int, 2147483648 as BigInt.
      return [Math.abs(value) < 2 ** 31 ? TYPES.Int : TYPES.BigInt, value];
    case 'string':
      return [TYPES.NVarChar, value];
    default:
      // Even null needs a type to be bound; undefined is treated alike.
      if (value == null) return [TYPES.NVarChar, null];
      if (value instanceof Date) return [TYPES.DateTime2, value];
      if (value instanceof Uint8Array) return [TYPES.VarBinary, Buffer.from(value)];
      return [TYPES.NVarChar, JSON.stringify(value)];
  }
}
