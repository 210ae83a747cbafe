import type { Connection } from './connection';
import type { Field, Table } from './table';
import { TABLES } from './tables';

/** Adds every column that the tables have by now and the file lacks. */
export function applyColumnMigrations(db: Connection, tables: readonly Table[] = TABLES): void {
  const present = presentColumns(db);
  for (const { name, fields } of tables) {
    for (const field of fields) {
      if (!present.has(`${name}.${field.column}`)) addColumn(db, name, field);
    }
  }
}

/** The columns of all tables, as "table.column", in one reading: most opens find nothing to add. */
function presentColumns(db: Connection): Set<unknown> {
  const rows = db
    .prepare(
      `SELECT tables.name || '.' || columns.name AS place
       FROM sqlite_schema AS tables JOIN pragma_table_info(tables.name) AS columns
       WHERE tables.type = 'table'`,
    )
    .all();
  return new Set(rows.map((row) => row['place']));
}

/**
 * SQLite refuses some definitions for a table that has rows. There a column that may not be NULL and
 * has no default starts as '' or 0, and one that is unique or refers to another table as NULL.
 */
function addColumn(db: Connection, table: string, { column, definition }: Field): void {
  const unique = definition.includes('UNIQUE');
  let accepted = definition.replace('UNIQUE', '');
  if (unique || definition.includes('REFERENCES')) {
    accepted = accepted.replace('NOT NULL', '');
  } else if (definition.includes('NOT NULL') && !definition.includes('DEFAULT')) {
    accepted += definition.startsWith('TEXT') ? " DEFAULT ''" : ' DEFAULT 0';
  }
  db.transaction(() => {
    db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${accepted}`);
    if (unique) db.exec(`CREATE UNIQUE INDEX ${table}_${column}_unique ON ${table} (${column})`);
  });
}
