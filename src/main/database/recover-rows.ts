import { createLogger } from '../core/logger';
import { Connection, type Row } from './connection';
import { openDatabaseFile } from './open-database-file';
import { isCorruptionError } from './quarantine';
import { TABLES } from './tables';

const log = createLogger('database');

const BATCH = 256;
const LAST_ROWID = 2 ** 52;
const ROWID = '__rowid';

/**
 * Copies all rows that a damaged database still gives into a new file, and answers how many there
 * are. Of a file that was cut short, most can be read.
 */
export function recoverRows(damagedPath: string, newPath: string): number {
  const source = new Connection(damagedPath, { readOnly: true, defensive: false });
  try {
    // Reading past the end of a mapped file would end the whole process.
    source.pragma('mmap_size = 0');
    // Without this SQLite refuses a file that is shorter than it says itself.
    source.pragma('writable_schema = ON');
    const target = openDatabaseFile(newPath);
    try {
      return copyRows(source, target);
    } finally {
      target.close();
    }
  } finally {
    source.close();
  }
}

function copyRows(source: Connection, target: Connection): number {
  target.pragma('foreign_keys = OFF');
  // What an empty file notes of itself does not hold for the rows that come now.
  target.exec('DELETE FROM settings');
  let count = 0;
  for (const { name, fields } of TABLES) {
    const copied = target.transaction(() => {
      let rows = 0;
      for (const row of readableRows(source, name)) {
        const columns = fields.map(({ column }) => column).filter((column) => column in row);
        const names = columns.join(', ');
        const places = columns.map(() => '?').join(', ');
        const insert = `INSERT OR IGNORE INTO ${name} (rowid, ${names}) VALUES (?, ${places})`;
        const values = [ROWID, ...columns].map((column) => row[column] ?? null);
        rows += target.prepare(insert).run(...values).changes;
      }
      return rows;
    });
    log.info('Recovered rows of a damaged database', { table: name, rows: copied });
    count += copied;
  }
  return count;
}

/** The rows of a table in order, without those on pages that are damaged or missing. */
export function* readableRows(db: Connection, table: string): Generator<Row> {
  // By the rows' own order: an index may be damaged too.
  const sql = `SELECT rowid AS ${ROWID}, * FROM ${table} NOT INDEXED WHERE rowid >= ? ORDER BY rowid LIMIT ?`;
  const read = (from: number, limit: number): Row[] | undefined => {
    try {
      return db.prepare(sql).all(from, limit);
    } catch (error) {
      // An older file may lack the table.
      return isCorruptionError(error) ? undefined : [];
    }
  };
  let next = 0;
  let batch = BATCH;
  while (next < LAST_ROWID) {
    const rows = read(next, batch);
    if (rows) {
      yield* rows;
      const last = rows.at(-1);
      if (!last) return;
      next = Number(last[ROWID]) + 1;
      batch = BATCH;
    } else if (batch > 1) {
      batch = Math.floor(batch / 2);
    } else {
      next = afterDamage(next, (from) => read(from, 1) !== undefined);
    }
  }
}

/** The first place behind damage where reading works again: found in growing steps, then exactly. */
function afterDamage(damaged: number, isReadable: (from: number) => boolean): number {
  let low = damaged;
  let step = 1;
  while (!isReadable(low + step)) {
    low += step;
    step *= 2;
    if (low + step > LAST_ROWID) return LAST_ROWID;
  }
  let high = low + step;
  while (high - low > 1) {
    const middle = Math.floor((low + high) / 2);
    if (isReadable(middle)) high = middle;
    else low = middle;
  }
  return high;
}
