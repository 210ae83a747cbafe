import { applyColumnMigrations } from './column-migrations';
import { Connection } from './connection';
import { applyDataMigrations } from './data-migrations';
import { DDL, INDEX_DDL } from './tables';

const PRAGMAS = [
  // First, because the next one already meets the lock of a process that is just ending.
  'busy_timeout = 5000',
  'journal_mode = WAL',
  'foreign_keys = ON',
  'synchronous = NORMAL',
  'temp_store = MEMORY',
  'cache_size = -8000',
  'mmap_size = 30000000000',
];

/** Opens a file, creating it when it is missing, and brings it to the current schema. */
export function openDatabaseFile(filePath: string): Connection {
  const db = new Connection(filePath);
  try {
    for (const pragma of PRAGMAS) db.pragma(pragma);
    db.exec(DDL);
    applyColumnMigrations(db);
    applyDataMigrations(db);
    db.exec(INDEX_DDL);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}
