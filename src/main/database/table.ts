/**
 * Tables as the program sees them. A table object is the one source of a table's columns: the SQL
 * that creates them, the names of the record's properties and the types of its values.
 */

import type { ClearCategoryId } from '#shared/channels/user-data';

/** A column: its SQL definition, and through `value` and `Constraints` the type it is read as. */
export class Column<Value = unknown, Constraints extends string = string> {
  declare readonly value: Value;
  declare readonly constraints: Constraints;

  constructor(
    /** What follows the column's name in SQL, such as "TEXT NOT NULL". */
    readonly definition: string,
    /** A flag is stored as 0 or 1 and read as false or true. */
    readonly isFlag = false,
  ) {}

  /** The same column, for values of a narrower type such as the names of an enum. */
  of<Narrow extends Value>(): Column<Narrow, Constraints> {
    return new Column(this.definition, this.isFlag);
  }
}

/** Columns take their constraints as SQL: `text("NOT NULL DEFAULT '[]'")`. */
export const text = <Constraints extends string = ''>(constraints?: Constraints) =>
  new Column<string, Constraints>(definition('TEXT', constraints));

export const integer = <Constraints extends string = ''>(constraints?: Constraints) =>
  new Column<number, Constraints>(definition('INTEGER', constraints));

export const real = <Constraints extends string = ''>(constraints?: Constraints) =>
  new Column<number, Constraints>(definition('REAL', constraints));

export const flag = <Constraints extends string = ''>(constraints?: Constraints) =>
  new Column<boolean, Constraints>(definition('INTEGER', constraints), true);

const definition = (storage: string, constraints = '') => `${storage} ${constraints}`.trim();

/** Where a record property is stored. */
export interface Field {
  readonly property: string;
  readonly column: string;
  readonly definition: string;
  readonly isFlag: boolean;
}

/** With what the user clears a table's rows. Those of `nothing` stay whatever is cleared. */
export type ClearedWith = ClearCategoryId | 'nothing';

/** A table that the database file has. Others only describe what a query answers. */
export interface StoredTable<
  Columns extends Record<string, Column> = Record<string, Column>,
> extends Table<Columns> {
  readonly clearedWith: ClearedWith;
}

export interface Table<Columns extends Record<string, Column> = Record<string, Column>> {
  readonly name: string;
  /** Columns by record property. */
  readonly columns: Columns;
  /** The same columns with their names in SQL, in order. */
  readonly fields: readonly Field[];
  /** Constraints over several columns, as SQL. */
  readonly constraints: readonly string[];
  readonly indexes: Indexes;
}

/** By index name, what follows the table's name in SQL: "(status, created_at DESC)". */
export type Indexes = Readonly<Record<string, `${'' | 'UNIQUE '}(${string}`>>;

export function table<Columns extends Record<string, Column>>(
  name: string,
  columns: Columns,
  ...constraints: string[]
): Table<Columns> {
  const fields = Object.entries(columns).map(([property, { definition, isFlag }]) => ({
    property,
    column: columnName(property),
    definition,
    isFlag,
  }));
  return { name, columns, fields, constraints, indexes: {} };
}

export function storedTable<Columns extends Record<string, Column>>(
  name: string,
  clearedWith: ClearedWith,
  columns: Columns,
  ...constraints: string[]
): StoredTable<Columns> & { withIndexes(indexes: Indexes): StoredTable<Columns> } {
  const bare = { ...table(name, columns, ...constraints), clearedWith };
  return { ...bare, withIndexes: (indexes) => ({ ...bare, indexes }) };
}

/** `chunkCount` is stored as `chunk_count`. */
const columnName = (property: string) =>
  property.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

type ValueOf<C> =
  C extends Column<infer Value, infer Constraints>
    ? Constraints extends `${string}${'NOT NULL' | 'PRIMARY KEY'}${string}`
      ? Value
      : Value | null
    : never;

/** Properties that an insert must give: those that neither may be NULL nor have a default. */
type RequiredKeys<Columns> = {
  [Key in keyof Columns]: Columns[Key] extends Column<unknown, infer Constraints>
    ? Constraints extends `${string}DEFAULT${string}`
      ? never
      : null extends ValueOf<Columns[Key]>
        ? never
        : Key
    : never;
}[keyof Columns];

/** A whole row, as it is read. */
export type RecordOf<T extends Table> = { [Key in keyof T['columns']]: ValueOf<T['columns'][Key]> };

/** A row to insert. What is left out takes the column's default, or NULL. */
export type NewRecordOf<T extends Table> = Pick<RecordOf<T>, RequiredKeys<T['columns']>> &
  Partial<RecordOf<T>>;
