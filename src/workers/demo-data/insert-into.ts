import type { DatabaseSync, SQLInputValue, StatementSync } from 'node:sqlite';

/** Writes rows to a table with one statement. All rows name the same columns. */
export function insertInto(db: DatabaseSync, table: string) {
  let statement: StatementSync | undefined;
  return (row: Record<string, SQLInputValue>): void => {
    statement ??= db.prepare(insertStatement(table, Object.keys(row)));
    statement.run(row);
  };
}

const insertStatement = (table: string, columns: readonly string[]): string =>
  `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((name) => `:${name}`).join(', ')})`;
