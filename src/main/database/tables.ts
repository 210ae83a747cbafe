import * as schema from './schema';
import type { StoredTable } from './table';

export const TABLES: readonly StoredTable[] = Object.values(schema);

/** Creates the tables that a file lacks. */
export const DDL = TABLES.map(
  ({ name, fields, constraints }) =>
    `CREATE TABLE IF NOT EXISTS ${name} (${[
      ...fields.map(({ column, definition }) => `${column} ${definition}`),
      ...constraints,
    ].join(', ')});`,
).join('\n');

/** Runs after the column migrations: an index may cover a column that only those add. */
export const INDEX_DDL = TABLES.flatMap(({ name, indexes }) =>
  Object.entries(indexes).map(([index, definition]) => {
    const [unique, columns] = definition.startsWith('UNIQUE ')
      ? ['UNIQUE ', definition.slice('UNIQUE '.length)]
      : ['', definition];
    return `CREATE ${unique}INDEX IF NOT EXISTS ${index} ON ${name} ${columns};`;
  }),
).join('\n');
