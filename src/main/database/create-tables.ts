import { ADDED_COLUMNS } from './column-migrations';
import type { Table } from './table';
import { TABLES } from './tables';

const addedLater = new Set(
  ADDED_COLUMNS.filter(({ onlyHere }) => onlyHere).map(({ field }) => field),
);

/** Creates the tables, without the columns that only the column migrations add. */
export const DDL = TABLES.map(createStatement).join('\n');

function createStatement({ name, fields, constraints }: Table): string {
  const columns = fields
    .filter((field) => !addedLater.has(field))
    .map(({ column, definition }) => `${column} ${definition}`);
  return `CREATE TABLE IF NOT EXISTS ${name} (${[...columns, ...constraints].join(', ')});`;
}
