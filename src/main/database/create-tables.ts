import type { Table } from './table';
import { TABLES } from './tables';

export const DDL = TABLES.map(createStatement).join('\n');

function createStatement({ name, fields, constraints }: Table): string {
  const columns = fields.map(({ column, definition }) => `${column} ${definition}`);
  return `CREATE TABLE IF NOT EXISTS ${name} (${[...columns, ...constraints].join(', ')});`;
}
