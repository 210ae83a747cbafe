import { createLogger } from '../core/logger';
import { applyColumnMigrations } from './column-migrations';
import { Connection } from './connection';
import { applyDataMigrations } from './data-migrations';
import { isCorruptionError } from './quarantine';
import { DDL, INDEX_DDL } from './tables';

const log = createLogger('database');

const PRAGMAS = [
  'journal_mode = WAL',
  'foreign_keys = ON',
  'synchronous = NORMAL',
  'temp_store = MEMORY',
  'cache_size = -8000',
  'mmap_size = 30000000000',
];

/** The file can give back free space later on. */
const INCREMENTAL_VACUUM = 2;
/** Rewriting more than this would hold up the start for too long. */
const MAX_REWRITTEN_BYTES = 256 * 1024 * 1024;

/** Opens a file, creating it when it is missing, and brings it to the current schema. */
export function openDatabaseFile(filePath: string): Connection {
  const db = new Connection(filePath);
  try {
    db.pragma('busy_timeout = 5000');
    const before = schemaEntries(db);
    const canShrink = read(db, 'auto_vacuum') === INCREMENTAL_VACUUM;
    // In a new file this has to come before everything that writes.
    db.pragma(`auto_vacuum = ${INCREMENTAL_VACUUM}`);
    for (const pragma of PRAGMAS) db.pragma(pragma);
    db.exec(DDL);
    applyColumnMigrations(db);
    applyDataMigrations(db);
    db.exec(INDEX_DDL);
    // Makes SQLite's own table now, so that it does not push the schema behind the data later.
    if (before === 0) db.exec('ANALYZE');
    else if (!canShrink || schemaEntries(db) > before) rewrite(db);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/**
 * Writes the whole file anew, without free space, and with the schema at its beginning: of a file
 * that is cut short later, nothing could be recovered without the schema.
 */
function rewrite(db: Connection): void {
  const usedPages = read(db, 'page_count') - read(db, 'freelist_count');
  if (usedPages * read(db, 'page_size') > MAX_REWRITTEN_BYTES) return;
  try {
    db.pragma('temp_store = FILE');
    db.exec('VACUUM');
  } catch (error) {
    if (isCorruptionError(error)) throw error;
    // There may be no room for the copy: the file then stays as large as it is.
    log.warn('The database could not be made smaller', { error });
  } finally {
    db.pragma('temp_store = MEMORY');
  }
}

const read = (db: Connection, pragma: string): number =>
  Number(Object.values(db.pragma(pragma)[0] ?? {})[0]);

const schemaEntries = (db: Connection): number =>
  Number(db.prepare('SELECT count(*) AS n FROM sqlite_schema').get()?.['n']);
