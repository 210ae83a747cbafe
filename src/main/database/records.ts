import type { SQLInputValue, SQLOutputValue } from 'node:sqlite';

import type { Connection, Row, Values } from './connection';
import { columnName, type NewRecordOf, type RecordOf, type Table } from './table';
import { stripUndefined } from './values';

/** Which rows: a property equals the value, is NULL for null, or is one of a list. `{}` is every row. */
export type Match<T extends Table> = {
  readonly [Key in keyof RecordOf<T>]?: RecordOf<T>[Key] | readonly RecordOf<T>[Key][];
};

export interface ListOptions<T extends Table> {
  where?: Match<T>;
  /** By the first entry first. `rowid` is the order in which rows were inserted. */
  order?: readonly `${Extract<keyof T['columns'], string> | 'rowid'} ${'asc' | 'desc'}`[];
  limit?: number;
  offset?: number;
}

/**
 * Reads and writes whole records of the tables. Values are always bound, never written into the
 * SQL. Each call prepares its statement anew, because that is when a write is reported.
 */
export class Records {
  readonly #connection: Connection;

  constructor(connection: Connection) {
    this.#connection = connection;
  }

  /** Inserts a row and returns it as stored, defaults included. */
  insert<T extends Table>(table: T, record: NewRecordOf<T>): RecordOf<T> {
    const entries = Object.entries(stripUndefined(record));
    const columns = entries.map(([property]) => columnName(property)).join(', ');
    const places = entries.map(() => '?').join(', ');
    const [row] = this.read(
      table,
      `INSERT INTO ${table.name} (${columns}) VALUES (${places}) RETURNING *`,
      ...entries.map(([, value]) => toStored(value)),
    );
    if (!row) throw new Error(`The database returned no row for the insert into ${table.name}.`);
    return row;
  }

  /** Writes the fields that the patch holds, null included, and tells how many rows matched. */
  update<T extends Table>(table: T, where: Match<T>, patch: Partial<RecordOf<T>>): number {
    const entries = Object.entries(stripUndefined(patch));
    if (entries.length === 0) return 0;
    const assignments = entries.map(([property]) => `${columnName(property)} = ?`).join(', ');
    const { sql, values } = condition(where);
    return this.#connection
      .prepare(`UPDATE ${table.name} SET ${assignments}${sql}`)
      .run(...entries.map(([, value]) => toStored(value)), ...values).changes;
  }

  /** Deletes the matching rows and tells how many there were. */
  delete<T extends Table>(table: T, where: Match<T>): number {
    const { sql, values } = condition(where);
    return this.#connection.prepare(`DELETE FROM ${table.name}${sql}`).run(...values).changes;
  }

  one<T extends Table>(table: T, where: Match<T>): RecordOf<T> | null {
    return this.list(table, { where, limit: 1 })[0] ?? null;
  }

  list<T extends Table>(table: T, options: ListOptions<T> = {}): RecordOf<T>[] {
    const { where = {}, order = [], limit = -1, offset = 0 } = options;
    const { sql, values } = condition(where);
    const orderBy = order.length > 0 ? ` ORDER BY ${order.map(orderTerm).join(', ')}` : '';
    return this.read(
      table,
      `SELECT * FROM ${table.name}${sql}${orderBy} LIMIT ? OFFSET ?`,
      ...values,
      limit,
      offset,
    );
  }

  count<T extends Table>(table: T, where: Match<T> = {}): number {
    const { sql, values } = condition(where);
    const row = this.#connection
      .prepare(`SELECT count(*) AS rows FROM ${table.name}${sql}`)
      .get(...values);
    return Number(row?.['rows']);
  }

  /** The records that a hand-written statement returns; it must select whole rows of the table. */
  read<T extends Table>(table: T, sql: string, ...values: Values): RecordOf<T>[] {
    return this.#connection
      .prepare(sql)
      .all(...values)
      .map((row) => toRecord(table, row));
  }
}

function condition(where: object): { sql: string; values: SQLInputValue[] } {
  const terms: string[] = [];
  const values: SQLInputValue[] = [];
  for (const [property, value] of Object.entries(where)) {
    const column = columnName(property);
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

function orderTerm(term: string): string {
  const [property = '', direction = ''] = term.split(' ');
  return `${columnName(property)} ${direction}`;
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
