import type { Connection, FieldPacket, ResultSetHeader } from 'mysql2';

import {
  chartable,
  CollectedRows,
  columnNames,
  namedRow,
} from '#shared/data-sources/collected-rows';

import { createLogger } from '../../core/logger';
import type { ResolvedDatabaseConnection } from '../resolved-connection';
import type { DatabaseDriver, Rows } from './engine';
import { tlsOptions } from './tls-options';

/** The server's code for a change in a read-only transaction. */
const READ_ONLY_TRANSACTION = 'ER_CANT_EXECUTE_IN_READ_ONLY_TRANSACTION';
/** How the protocol numbers the type of decimals. */
const NEW_DECIMAL = 246;
const NO_TLS = 'HANDSHAKE_NO_SSL_SUPPORT';
/** PostgreSQL's words, which the editor of connections knows what to do about. */
const NO_TLS_MESSAGE = 'The server does not support SSL connections';
/** Modes of a server in which texts and names are quoted as our lexer does not expect. */
const OTHER_QUOTES =
  /^(?:NO_BACKSLASH_ESCAPES|ANSI(?:_QUOTES)?|DB2|MAXDB|MSSQL|ORACLE|POSTGRESQL)$/;

const log = createLogger('data-sources');

/** MySQL and MariaDB. */
export const mysql: DatabaseDriver = {
  label: 'MySQL',
  versionQuery: 'SELECT VERSION() AS version',

  async connect(connection) {
    const session = await open(connection);
    let ended = false;
    session.on('end', () => (ended = true));
    session.on('error', (error) => {
      ended = true;
      log.debug('A MySQL session broke off', { error });
    });
    const modes = String((await run(session, 'SELECT @@sql_mode AS modes')).rows[0]?.['modes']);
    const kept = modes.split(',').filter((mode) => !OTHER_QUOTES.test(mode));
    if (kept.length < modes.split(',').length) {
      await run(session, 'SET SESSION sql_mode = ?', [kept.join(',')]);
    }
    const { threadId } = session;
    return {
      async read(sql, values, limit) {
        await control(session, 'START TRANSACTION READ ONLY');
        const rows = await run(session, sql, values, limit);
        // The rest of the rows would come first: then this session is of no more use.
        if (rows.stopped) {
          ended = true;
          session.destroy();
        } else await control(session, 'ROLLBACK');
        return rows;
      },
      async write(sql, values) {
        const { columns, rows, header } = await run(session, sql, values);
        const insertId = header?.insertId;
        return {
          columns,
          rows: rows.length === 0 && insertId ? [{ insertId }] : rows,
          affectedRows: header?.affectedRows ?? rows.length,
        };
      },
      begin: () => control(session, 'START TRANSACTION'),
      commit: () => control(session, 'COMMIT'),
      async cancel() {
        const other = await open(connection);
        try {
          await run(other, `KILL QUERY ${Number(threadId)}`);
        } finally {
          other.destroy();
        }
      },
      close: () => session.destroy(),
      get ended() {
        return ended;
      },
    };
  },

  refusedWrite: (error) =>
    error instanceof Error && 'code' in error && error.code === READ_ONLY_TRANSACTION,
};

async function open(connection: ResolvedDatabaseConnection): Promise<Connection> {
  const { default: client } = await import('mysql2');
  const { host, port = 3306, database, username, password, sslMode } = connection;
  const session = client.createConnection({
    host,
    port,
    database,
    user: username,
    password,
    ssl: tlsOptions(sslMode),
    // Integers that a number cannot hold stay texts.
    supportBigNumbers: true,
    // A day and a time are what they say, wherever this machine is.
    dateStrings: true,
    // A server may ask for any file of this machine: it gets none.
    flags: ['-LOCAL_FILES'],
  });
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  session.once('error', reject);
  session.connect((error) => (error ? reject(error) : resolve()));
  try {
    await promise;
  } catch (error) {
    session.on('error', () => {});
    session.destroy();
    const lacksTls = error instanceof Error && 'code' in error && error.code === NO_TLS;
    throw lacksTls ? new Error(NO_TLS_MESSAGE, { cause: error }) : error;
  }
  return session;
}

interface Outcome extends Rows {
  /** Of a statement without rows. */
  readonly header?: ResultSetHeader;
  /** There were more rows than asked for. */
  readonly stopped: boolean;
}

/** Begins or ends a transaction. MariaDB prepares such statements too, MySQL refuses to. */
function control(session: Connection, sql: string): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  session.query(sql, (error) => (error ? reject(error) : resolve()));
  return promise;
}

/** Runs one statement as a prepared one: the server takes no second one with it. */
function run(
  session: Connection,
  sql: string,
  values: readonly unknown[] = [],
  limit: number | null = null,
): Promise<Outcome> {
  const { promise, resolve, reject } = Promise.withResolvers<Outcome>();
  const collected = new CollectedRows('MySQL', limit);
  let columns: string[] = [];
  let decimals: boolean[] = [];
  let header: ResultSetHeader | undefined;
  const finish = (stopped: boolean) => resolve({ columns, rows: collected.rows, header, stopped });
  session
    .execute({ sql, values: values.map(bindable), rowsAsArray: true })
    .on('error', reject)
    .on('fields', (fields?: FieldPacket[]) => {
      columns = columnNames(fields?.map(({ name }) => name) ?? []);
      decimals = fields?.map(({ columnType }) => columnType === NEW_DECIMAL) ?? [];
    })
    .on('result', (row: unknown[] | ResultSetHeader) => {
      if (isHeader(row)) {
        header = row;
        return;
      }
      if (collected.missing <= 0) return;
      const values = row.map((value, index) => (decimals[index] ? chartable(value) : value));
      try {
        collected.add(namedRow(columns, values));
      } catch (error) {
        reject(error);
        session.destroy();
      }
      if (collected.missing === 0) finish(true);
    })
    .on('end', () => finish(false));
  return promise;
}

const isHeader = (row: object): row is ResultSetHeader =>
  row.constructor.name === 'ResultSetHeader';

function bindable(value: unknown): string | number | bigint | boolean | Date | null | Buffer {
  switch (typeof value) {
    case 'string':
    case 'number':
    case 'bigint':
    case 'boolean':
      return value;
    default:
      if (value == null) return null;
      if (value instanceof Date) return value;
      return value instanceof Uint8Array ? Buffer.from(value) : JSON.stringify(value);
  }
}
