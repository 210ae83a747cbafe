import { DatabaseSync, type SQLOutputValue } from 'node:sqlite';

import type { SourceData } from '#shared/dashboards/query-calls';

/** One of Orvane's own tables, as a widget names it. */
export type OwnTable = Extract<SourceData, { kind: 'table' }>;

const IDLE_MS = 60_000;

let opened: { readonly filePath: string; readonly database: DatabaseSync } | undefined;
let idle: NodeJS.Timeout | undefined;
let whenClosed = () => {};

/** Orvane's database as it is at one moment. */
export interface Snapshot {
  readonly database: DatabaseSync;
  /** Another one after each write. */
  readonly version: SQLOutputValue | undefined;
  /** When it was taken. */
  readonly time: number;
}

/** Lets `work` read the database, which closes when nobody has asked for a while. */
export function readSnapshot<Result>(
  filePath: string,
  work: (snapshot: Snapshot) => Result,
): Result {
  clearTimeout(idle);
  if (opened && opened.filePath !== filePath) close();
  const { database } = (opened ??= open(filePath));
  const time = Date.now();
  database.exec('BEGIN');
  try {
    // The first read begins the transaction in truth, and finds out about the writes of others.
    database.prepare('SELECT count(*) FROM sqlite_schema').get();
    const version = database.prepare('PRAGMA data_version').get()?.['data_version'];
    return work({ database, version, time });
  } finally {
    database.exec('COMMIT');
    idle = setTimeout(close, IDLE_MS).unref();
  }
}

/** Versions of one opening of the file mean nothing in the next. */
export function onClose(forget: () => void): void {
  whenClosed = forget;
}

function open(filePath: string) {
  const database = new DatabaseSync(filePath, { readOnly: true, timeout: 5000 });
  database.exec('PRAGMA mmap_size = 30000000000');
  return { filePath, database };
}

function close(): void {
  whenClosed();
  opened?.database.close();
  opened = undefined;
}
