/*
 * Orders the tables of one category for deletion, reading the references between them out of their
 * SQL definitions.
 */
import type { ClearCategoryId } from '#shared/channels/user-data';

import type { Table } from '../database/table';
import { TABLES } from '../database/tables';

/** The names of a category's tables, each before those that it refers to. */
export function clearedTables(category: ClearCategoryId): string[] {
  const tables = TABLES.filter(({ clearedWith }) => clearedWith === category);
  const ordered = new Set<Table>();
  // Tables that refer to this one go in first. The Set keeps that order and ignores repeats;
  // references in a circle would never end.
  const add = (table: Table): void => {
    tables.filter((other) => other !== table && refersTo(other, table)).forEach(add);
    ordered.add(table);
  };
  tables.forEach(add);
  return [...ordered].map(({ name }) => name);
}

/**
 * The bracket after the name keeps `tasks` from also matching a longer name such as `tasks_old`.
 */
const refersTo = ({ fields, constraints }: Table, { name }: Table): boolean =>
  [...fields.map(({ definition }) => definition), ...constraints].some((sql) =>
    sql.includes(`REFERENCES ${name}(`),
  );
