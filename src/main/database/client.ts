import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';

import { createLogger } from '../core/logger';
import type { Connection } from './connection';
import { openDatabaseFile } from './open-database-file';
import { isCorruptionError, quarantineCorruptDatabase } from './quarantine';
import { Records } from './records';
import { installWriteObserver } from './write-observer';

export { now, safeParse, stripUndefined, toJson } from './values';

const log = createLogger('database');

let rawDb: Connection | null = null;
let dbInstance: Records | null = null;
let setAside: string | undefined;

/** Where the database of the user lies that could not be read, when this start had to replace it. */
export const damagedDatabase = (): string | undefined => setAside;

/**
 * Opens the profile's database, creating the file and its folder when they are missing. A corrupt
 * file is set aside and replaced by an empty database.
 */
export function initDatabase({ filePath }: { filePath: string }): Records {
  if (dbInstance) return dbInstance;
  mkdirSync(dirname(filePath), { recursive: true });
  rawDb = openOrReplace(filePath);
  installWriteObserver(rawDb);
  dbInstance = new Records(rawDb);
  return dbInstance;
}

function openOrReplace(filePath: string): Connection {
  try {
    return openDatabaseFile(filePath);
  } catch (error) {
    if (!isCorruptionError(error)) throw error;
    log.error('Database file is corrupt on startup; quarantining it and starting fresh', {
      filePath,
      error,
    });
    setAside = quarantineCorruptDatabase(filePath);
    return openDatabaseFile(filePath);
  }
}

/** Reads and writes whole records of the tables. */
export function getDb(): Records {
  if (!dbInstance) {
    throw new Error('Database not initialised. Call initDatabase() during app bootstrap.');
  }
  return dbInstance;
}

/** The same connection, for hand-written SQL. */
export function getRawDb(): Connection {
  if (!rawDb) throw new Error('Database not initialised.');
  return rawDb;
}

/**
 * Runs `work` in one transaction: all of its writes stay, or none when it throws. Called inside
 * another transaction, an error undoes only the inner writes.
 */
export const withTransaction = <T>(work: () => T): T => getRawDb().transaction(work);

/** Writes the log of recent changes back into the database file, as far as the mode allows. */
export function checkpointWal(
  db: Connection,
  mode: 'PASSIVE' | 'FULL' | 'RESTART' | 'TRUNCATE' = 'PASSIVE',
): { busy: number; logPages: number; checkpointedPages: number } {
  const [row] = db.pragma(`wal_checkpoint(${mode})`);
  return {
    busy: Number(row?.['busy'] ?? 0),
    logPages: Number(row?.['log'] ?? 0),
    checkpointedPages: Number(row?.['checkpointed'] ?? 0),
  };
}

/** Closes the database and leaves one whole file behind, without companions. */
export function closeDatabase(): void {
  if (rawDb) {
    tidy(rawDb);
    rawDb.close();
  }
  rawDb = null;
  dbInstance = null;
}

/** Whatever fails here, the data is safe, and the next open finishes the work. */
function tidy(db: Connection): void {
  const steps = [
    // A backup that still reads must not hold up the end.
    () => db.pragma('busy_timeout = 0'),
    () => db.pragma('optimize'),
    () => checkpointWal(db, 'TRUNCATE'),
  ];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      log.debug('Tidying the database before closing it failed', { error });
    }
  }
}
