import type { SQLInputValue, SQLOutputValue } from 'node:sqlite';

import type { Connection, Row, Values } from './connection';
import type { Column, NewRecordOf, RecordOf, Table } from './table';
import { stripUndefined } from './values';

type Property<T extends Table> = Extract<keyof T['columns'], string>;

/** Which rows: a property equals the value, is NULL for null, or is one of a list. `{}` is every row. */
export type Match<T extends Table> = {
  readonly [Key in keyof RecordOf<T>]?: RecordOf<T>[Key] | readonly RecordOf<T>[Key][];
};

export interface ListOptions<T extends Table> {
  where?: Match<T>;
  /** By the first entry first. `rowid` is the order in which rows were inserted. */
  order?: readonly `${Property<T> | 'rowid'} ${'asc' | 'desc'}`[];
  limit?: number;
  offset?: number;
}

/**
 * Reads and writes whole records of the tables. Only columns of the table and bound values reach the
 * SQL. Each call prepares its statement anew, because that is when a write is reported.
 */
export class Records {
  readonly #connection: Connection;

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  /** Inserts a row and returns it as stored, defaults included. */
  insert<T extends Table>(table: T, record: NewRecordOf<T>): RecordOf<T> {
    const { columns, values } = stored(table, record);
    return this.#write(table, insertion(table, columns), values);
  }

  /**
   * Inserts a row, or writes the given fields into the row that has its id. Of those, such a row keeps
   * its own value for the properties in `kept`. Returns the row as stored.
   */
  upsert<T extends Table<Record<string, Column> & { id: Column }>>(
    table: T,
    record: NewRecordOf<T>,
    kept: readonly Property<T>[] = [],
  ): RecordOf<T> {
    const { columns, values } = stored(table, record);
    const keptColumns = new Set(['id', ...kept.map((property) => columnOf(table, property))]);
    const changes = columns
      .filter((column) => !keptColumns.has(column))
      .map((column) => `${column} = excluded.${column}`);
    return this.#write(
      table,
      `${insertion(table, columns)} ON CONFLICT (id) DO UPDATE SET ${changes.join(', ')}`,
      values,
    );
  }

  /** Writes the fields that the patch holds, null included, and tells how many rows matched. */
  update<T extends Table>(table: T, where: Match<T>, patch: Partial<RecordOf<T>>): number {
    const { columns, values } = stored(table, patch);
    if (columns.length === 0) return 0;
    const assignments = columns.map((column) => `${column} = ?`).join(', ');
    const matching = condition(table, where);
    return this.#connection
      .prepare(`UPDATE ${table.name} SET ${assignments}${matching.sql}`)
      .run(...values, ...matching.values).changes;
  }

  /** Deletes the matching rows and tells how many there were. */
  delete<T extends Table>(table: T, where: Match<T>): number {
    const { sql, values } = condition(table, where);
    return this.#connection.prepare(`DELETE FROM ${table.name}${sql}`).run(...values).changes;
  }

  one<T extends Table>(table: T, where: Match<T>): RecordOf<T> | null {
    return this.list(table, { where, limit: 1 })[0] ?? null;
  }

  list<T extends Table>(table: T, options: ListOptions<T> = {}): RecordOf<T>[] {
    const { where = {}, order = [], limit = -1, offset = 0 } = options;
    const { sql, values } = condition(table, where);
    const terms = order.map((term) => orderTerm(table, term));
    const orderBy = terms.length > 0 ? ` ORDER BY ${terms.join(', ')}` : '';
    const chosen = `FROM ${table.name}${sql}${orderBy} LIMIT ? OFFSET ?`;
    // Rows can be megabytes each: their keys are sorted first, and only those wanted are read whole.
    const query = orderBy
      ? `SELECT * FROM ${table.name} WHERE rowid IN (SELECT rowid ${chosen})${orderBy}`
      : `SELECT * ${chosen}`;
    return this.read(table, query, ...values, limit, offset);
  }

  count<T extends Table>(table: T, where: Match<T> = {}): number {
    const { sql, values } = condition(table, where);
    const row = this.#connection
      .prepare(`SELECT count(*) AS rows FROM ${table.name}${sql}`)
      .get(...values);
    return Number(row?.['rows']);
  }

  /**
   * The records that a hand-written statement returns. It must give every column of `table`, which
   * may be a table object made for this one query.
   */
  read<T extends Table>(table: T, sql: string, ...values: Values): RecordOf<T>[] {
    return this.#connection
      .prepare(sql)
      .all(...values)
      .map((row) => toRecord(table, row));
  }

  #write<T extends Table>(table: T, sql: string, values: SQLInputValue[]): RecordOf<T> {
    const [row] = this.read(table, `${sql} RETURNING *`, ...values);
    if (!row) throw new Error(`The database did not return the new row of ${table.name}.`);
    return row;
  }
}

function insertion(table: Table, columns: string[]): string {
  const places = columns.map(() => '?').join(', ');
  return `INSERT INTO ${table.name} (${columns.join(', ')}) VALUES (${places})`;
}

function condition(table: Table, where: object): { sql: string; values: SQLInputValue[] } {
  const terms: string[] = [];
  const values: SQLInputValue[] = [];
  for (const [property, value] of Object.entries(where)) {
    const column = columnOf(table, property);
    // An absent value must never widen a delete to every row.
    if (value === undefined) throw new Error(`The condition on ${column} has no value.`);
    if (value === null) {
      terms.push(`${column} IS NULL`);
    } else if (Array.isArray(value)) {
      terms.push(`${column} IN (SELECT value FROM json_each(?))`);
      values.push(JSON.stringify(value));
    } else {
      terms.push(`${column} = ?`);
      values.push(toStored(value));
    }
  }
  return { sql: terms.length > 0 ? ` WHERE ${terms.join(' AND ')}` : '', values };
}

function orderTerm(table: Table, term: string): string {
  const [property = '', direction] = term.split(' ');
  const column = property === 'rowid' ? property : columnOf(table, property);
  return direction === 'desc' ? `${column} DESC` : column;
}

/** Names from outside must not become SQL, so a property counts only when the table has it. */
function columnOf(table: Table, property: string): string {
  const field = table.fields.find((candidate) => candidate.property === property);
  if (!field) throw new Error(`The table ${table.name} stores no "${property}".`);
  return field.column;
}

function stored(table: Table, record: object): { columns: string[]; values: SQLInputValue[] } {
  const entries = Object.entries(stripUndefined(record));
  return {
    columns: entries.map(([property]) => columnOf(table, property)),
    values: entries.map(([, value]) => toStored(value)),
  };
}

function toStored(value: unknown): SQLInputValue {
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (value === null || typeof value === 'string' || typeof value === 'number') return value;
  throw new TypeError(`A column holds text, a number or a flag, not ${typeof value}.`);
}

function toRecord<T extends Table>(table: T, row: Row): RecordOf<T> {
  const record: Record<string, SQLOutputValue | boolean | undefined> = {};
  for (const { property, column, isFlag } of table.fields) {
    const value = row[column];
    record[property] = isFlag && value !== null ? value !== 0 : value;
  }
  // The table object created these columns, so its types hold for what they return.
  return record as RecordOf<T>;
}
