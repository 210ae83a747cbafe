import type { Client } from 'pg';

import {
  CollectedRows,
  columnNames,
  exactInteger,
  namedRow,
} from '#shared/data-sources/collected-rows';
import { parseExactJson } from '#shared/workflow/json-value';

import { createLogger } from '../../core/logger';
import type { ResolvedDatabaseConnection } from '../resolved-connection';
import type { DatabaseDriver } from './engine';
import { tlsOptions } from './tls-options';

const BATCH = 500;
/** The server's code for a change in a read-only transaction. */
const READ_ONLY_TRANSACTION = '25006';

/** Types whose values the client would change: by number, how their text is read. */
const READ_AS: Readonly<Record<number, (text: string) => unknown>> = {
  20: exactInteger,
  // A day and a time without a zone are what they say, wherever this machine is.
  1082: String,
  1114: String,
  114: parseExactJson,
  3802: parseExactJson,
};

/** Lists of days and of times without a zone: they are read as lists of texts. */
const PLAIN_TIME_LISTS: readonly number[] = [1115, 1182];
const TEXT_LIST = 1009;
const MOMENT = 1184;

const log = createLogger('data-sources');

export const postgres: DatabaseDriver = {
  label: 'PostgreSQL',
  versionQuery: 'SELECT version() AS version',

  async connect(connection) {
    const client = await open(connection);
    let ended = false;
    client.on('end', () => (ended = true));
    client.on('error', (error) => {
      ended = true;
      log.debug('A PostgreSQL session broke off', { error });
    });
    /** The extended protocol takes one statement, whatever is in the text. */
    const run = async (text: string, values: readonly unknown[] = []) => {
      const query = {
        text,
        values: [...values],
        queryMode: 'extended',
        rowMode: 'array',
      } as const;
      const { rows, fields, rowCount } = await client.query<unknown[]>(query);
      const columns = columnNames(fields.map(({ name }) => name));
      return { columns, rows: rows.map((row) => namedRow(columns, row)), rowCount };
    };
    const { rows: ids } = await run('SELECT pg_backend_pid() AS id');
    return {
      async read(sql, values, limit) {
        const collected = new CollectedRows('PostgreSQL', limit);
        await run('BEGIN READ ONLY');
        await run(`DECLARE orvane_cursor NO SCROLL CURSOR FOR ${sql}`, values);
        let columns: string[] = [];
        for (let done = false; !done && collected.missing > 0;) {
          const count = Math.min(BATCH, collected.missing);
          const found = await run(`FETCH FORWARD ${count} FROM orvane_cursor`);
          ({ columns } = found);
          for (const row of found.rows) collected.add(row);
          done = found.rows.length < count;
        }
        await run('ROLLBACK');
        return { columns, rows: collected.rows };
      },
      async write(sql, values) {
        const { columns, rows, rowCount } = await run(sql, values);
        return { columns, rows, affectedRows: rowCount ?? rows.length };
      },
      begin: () => run('BEGIN'),
      commit: () => run('COMMIT'),
      async cancel() {
        const other = await open(connection);
        try {
          await other.query('SELECT pg_cancel_backend($1)', [ids[0]?.['id']]);
        } finally {
          await other.end();
        }
      },
      close: () => void client.end().catch(() => {}),
      get ended() {
        return ended;
      },
    };
  },

  refusedWrite: (error) =>
    error instanceof Error && 'code' in error && error.code === READ_ONLY_TRANSACTION,
};

async function open(connection: ResolvedDatabaseConnection): Promise<Client> {
  const { default: pg } = await import('pg');
  const { host, port = 5432, database, username, password = '', sslMode } = connection;
  const client = new pg.Client({
    host,
    port,
    database,
    user: username,
    // As a function, an empty one is not looked for in this machine's settings.
    password: () => password,
    ssl: tlsOptions(sslMode) ?? false,
    application_name: 'Orvane',
    keepAlive: true,
    types: {
      getTypeParser(type: number, format?: 'text' | 'binary') {
        const known = PLAIN_TIME_LISTS.includes(type) ? TEXT_LIST : type;
        const read = READ_AS[type] ?? pg.types.getTypeParser(known, format);
        return type === MOMENT ? (text: string) => exactMoment(text, read(text)) : read;
      },
    },
  });
  try {
    await client.connect();
  } catch (error) {
    client.on('error', () => {});
    void client.end().catch(() => {});
    throw error;
  }
  return client;
}

/**
 * Dates know no microseconds, and without them a row would be later than itself: whoever asks for what
 * came after it gets it again. "infinity" is no date at all.
 */
function exactMoment(text: string, time: unknown): unknown {
  if (!(time instanceof Date)) return text;
  const microseconds = /\.\d{3}(\d+)/.exec(text)?.[1];
  return microseconds ? time.toISOString().replace('Z', `${microseconds}Z`) : time;
}
