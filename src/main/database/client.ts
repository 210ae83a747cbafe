import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';

import { Connection } from './connection';
import { DDL } from './create-tables';
import { Records } from './records';

export { now, safeParse, stripUndefined } from './values';

let rawDb: Connection | null = null;
let dbInstance: Records | null = null;

const PRAGMAS = [
  'journal_mode = WAL',
  'busy_timeout = 5000',
  'foreign_keys = ON',
  'synchronous = NORMAL',
  'temp_store = MEMORY',
  'cache_size = -8000',
  'mmap_size = 30000000000',
];

/** Opens the database file, creating it and its folder when they are missing. */
export function initDatabase({ filePath }: { filePath: string }): Records {
  if (dbInstance) return dbInstance;
  mkdirSync(dirname(filePath), { recursive: true });
  rawDb = openDatabaseFile(filePath);
  dbInstance = new Records(rawDb);
  return dbInstance;
}

export function openDatabaseFile(filePath: string): Connection {
  const db = new Connection(filePath);
  try {
    for (const pragma of PRAGMAS) db.pragma(pragma);
    db.exec(DDL);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Reads and writes whole records of the tables. */
export function getDb(): Records {
  if (!dbInstance) {
    throw new Error('Database not initialised. Call initDatabase() during app bootstrap.');
  }
  return dbInstance;
}

/** The connection itself, for hand-written SQL. */
export function getRawDb(): Connection {
  if (!rawDb) throw new Error('Database not initialised.');
  return rawDb;
}

/** Runs `work` in one transaction, or in a savepoint of the one that is open already. */
export const withTransaction = <T>(work: () => T): T => getRawDb().transaction(work);

export function closeDatabase(): void {
  rawDb?.close();
  rawDb = null;
  dbInstance = null;
}
