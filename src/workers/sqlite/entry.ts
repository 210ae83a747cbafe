import { DatabaseSync, type SQLInputValue } from 'node:sqlite';

import {
  CollectedRows,
  columnNames,
  exactInteger,
  namedRow,
} from '#shared/data-sources/collected-rows';
import { messageOf } from '#shared/errors';
import type { SqliteReply, SqliteRequest } from '#shared/worker-calls/sqlite';

// Nothing can stop a statement inside SQLite but the end of its process. So each request runs here,
// and the process is killed when nobody waits for the answer any more.

/** How long a file may be locked by somebody else. */
const LOCK_TIMEOUT_MS = 5000;

/** By the low 8 bits of a failure's code. */
const CODES: Readonly<Record<number, string>> = {
  5: 'SQLITE_BUSY',
  6: 'SQLITE_LOCKED',
  8: 'SQLITE_READONLY',
  11: 'SQLITE_CORRUPT',
  14: 'SQLITE_CANTOPEN',
  26: 'SQLITE_NOTADB',
};

process.on('message', (request: SqliteRequest) => process.send?.(answer(request)));
process.on('disconnect', () => process.exit());

/** Open while a request or a transaction runs. */
let database: DatabaseSync | undefined;

function answer(request: SqliteRequest): SqliteReply {
  let reply: SqliteReply;
  try {
    database ??= new DatabaseSync(request.filePath, {
      readOnly: !request.writes,
      timeout: LOCK_TIMEOUT_MS,
    });
    reply = run(database, request);
  } catch (error) {
    reply = failure(error);
  }
  if (!reply.ok || !database?.isTransaction) {
    database?.close();
    database = undefined;
  }
  return reply;
}

function run(database: DatabaseSync, { sql, values, limit, writes }: SqliteRequest): SqliteReply {
  const statement = database.prepare(sql);
  statement.setReadBigInts(true);
  statement.setReturnArrays(true);
  const bound = values.map(bindable);
  const columns = columnNames(statement.columns().map(({ name }) => name));
  if (writes && columns.length === 0) {
    const { changes, lastInsertRowid } = statement.run(...bound);
    const insertId = exactInteger(BigInt(lastInsertRowid));
    return {
      ok: true,
      columns: insertId === 0 ? [] : ['insertId'],
      rows: insertId === 0 ? [] : [{ insertId }],
      affectedRows: Number(changes),
    };
  }
  const collected = new CollectedRows('SQLite', limit);
  let count = 0;
  for (const row of statement.iterate(...bound)) {
    count++;
    if (collected.missing > 0) {
      collected.add(namedRow(columns, Object.values(row).map(readable)));
    }
    // A change happens only as far as its rows are asked for.
    if (collected.missing <= 0 && !writes) break;
  }
  return { ok: true, columns, rows: collected.rows, affectedRows: writes ? count : 0 };
}

function bindable(value: unknown): SQLInputValue {
  switch (typeof value) {
    case 'string':
    case 'number':
    case 'bigint':
      return value;
    case 'boolean':
      return value ? 1 : 0;
    default:
      if (value == null) return null;
      if (value instanceof Date) return value.toISOString();
      return value instanceof Uint8Array ? value : JSON.stringify(value);
  }
}

const readable = (value: unknown): unknown =>
  typeof value === 'bigint' ? exactInteger(value) : value;

function failure(error: unknown): SqliteReply {
  const { errcode, errstr } = Object(error) as { errcode?: unknown; errstr?: unknown };
  const message = messageOf(error);
  const known = typeof errstr !== 'string' || message.includes(errstr);
  return {
    ok: false,
    message: known ? message : `${message}: ${errstr}`,
    ...(typeof errcode === 'number' && { code: CODES[errcode & 0xff] ?? 'SQLITE_ERROR' }),
  };
}
