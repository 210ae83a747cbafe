import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { createLogger } from '../core/logger';
import type { Connection } from './connection';
import { openDatabaseFile } from './open-database-file';
import { isCorruptionError, quarantineCorruptDatabase } from './quarantine';
import { Records } from './records';
import { recoverRows } from './recover-rows';
import { installWriteObserver } from './write-observer';

export { now, safeParse, stripUndefined, toJson } from './values';

const log = createLogger('database');

let rawDb: Connection | null = null;
let dbInstance: Records | null = null;
let setAside: DamagedDatabase | undefined;

export interface DamagedDatabase {
  /** Where the file of the user lies that could not be read as a whole. */
  readonly path: string;
  /** How many records of it are in the file that took its place. */
  readonly recoveredRows: number;
}

/** Set when this start had to replace the database. */
export const damagedDatabase = (): DamagedDatabase | undefined => setAside;

/**
 * Opens the profile's database, creating the file and its folder when they are missing. A corrupt
 * file is set aside, and a new database takes its place with all that could still be read.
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
    const db = openDatabaseFile(filePath);
    if (!wasDamaged(filePath)) return db;
    const [row] = db.pragma('quick_check(1)');
    rmSync(damageMark(filePath), { force: true });
    if (row?.['quick_check'] === 'ok') return db;
    db.close();
    throw new Error('The database disk image is malformed, as the last run found.');
  } catch (error) {
    if (!isCorruptionError(error)) throw error;
    log.error('Database file is corrupt on startup; quarantining it', { filePath, error });
    const newPath = `${filePath}.recovered`;
    rmSync(newPath, { force: true });
    const recoveredRows = recover(filePath, newPath);
    setAside = { path: quarantineCorruptDatabase(filePath), recoveredRows };
    if (recoveredRows > 0) renameSync(newPath, filePath);
    else rmSync(newPath, { force: true });
    return openDatabaseFile(filePath);
  }
}

/** Damage inside a file shows only when somebody reads there. The next start then recovers the rest. */
const damageMark = (filePath: string): string => `${filePath}.damaged`;
const wasDamaged = (filePath: string): boolean => existsSync(damageMark(filePath));

/** Answers how many rows the new file has of the damaged one. */
function recover(filePath: string, newPath: string): number {
  try {
    return recoverRows(filePath, newPath);
  } catch (error) {
    log.error('Nothing could be recovered from the damaged database', { error });
    return 0;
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

const PATIENCE_MS = 2 * 60_000;
const PAUSE_MS = 250;

/**
 * Waits while another program writes to the database, for two minutes at most. Whoever can wait asks
 * this first: a write itself would hold up everything else meanwhile, and fail after some seconds.
 */
export async function whenWritable(): Promise<void> {
  for (let waited = 0; waited < PATIENCE_MS && !isWritable(); waited += PAUSE_MS) {
    await delay(PAUSE_MS, undefined, { ref: false });
  }
}

/** False while another program writes to the database. */
export function isWritable(): boolean {
  if (!rawDb) return true;
  const [{ timeout } = {}] = rawDb.pragma('busy_timeout');
  rawDb.pragma('busy_timeout = 0');
  try {
    rawDb.exec('BEGIN IMMEDIATE; ROLLBACK');
    return true;
  } catch (error) {
    // Whatever else is wrong, the write itself says better.
    return Object(error).code !== 'SQLITE_BUSY';
  } finally {
    rawDb.pragma(`busy_timeout = ${Number(timeout)}`);
  }
}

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
    if (rawDb.isDamaged) markDamage(rawDb.filePath);
    tidy(rawDb);
    rawDb.close();
  }
  rawDb = null;
  dbInstance = null;
}

function markDamage(filePath: string): void {
  try {
    writeFileSync(damageMark(filePath), '', { mode: 0o600 });
  } catch (error) {
    log.warn('The next start will not know that the database is damaged', { error });
  }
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
