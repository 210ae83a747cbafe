/*
 * Turns an untyped answer into a design whose names, types, keys and references fit together.
 * Tables and columns are cleaned one by one first; only then are references checked, since that
 * needs the final key of every table, and sample rows matched, since that needs the final column
 * names. Bad input is cut, replaced or dropped rather than reported, so an unusable answer ends as
 * a design without tables, which the caller has to check for.
 */
import type { DatabaseTable } from '#shared/records/data-source';
import {
  PORTABLE_COLUMN_TYPES,
  type DatabaseDesign,
  type DesignTable,
  type PortableColumn,
  type PortableColumnType,
  type SampleRow,
  type SampleValue,
} from '#shared/records/database-design';
import { counted } from '#shared/text/counted';
import { isRecord, recordOf } from '#shared/workflow/json-value';

/**
 * What exceeds these is cut off without an error. Entries are cut before they are cleaned, so
 * duplicates and unusable ones count too.
 */
export const DATABASE_DESIGN_LIMITS = {
  tables: 25,
  columnsPerTable: 60,
  rowsPerTable: 200,
  identifier: 63,
  textValue: 4000,
} as const;

const MAX_SUMMARY = 600;
const MAX_TABLE_DESCRIPTION = 300;
const MAX_COLUMN_DESCRIPTION = 200;

/** What models write in place of a portable type. All else counts as a string. */
const TYPE_ALIASES: Readonly<Partial<Record<PortableColumnType, string>>> = {
  integer: 'int number smallint serial',
  bigint: 'long',
  decimal: 'float double real numeric money currency',
  boolean: 'bool',
  timestamp: 'datetime time',
  binary: 'blob',
  json: 'jsonb object',
};
/**
 * Looked up in lower case, so "Money" gives decimal. In a Map, unlike a plain object, a word such
 * as "constructor" finds nothing.
 */
const TYPES = new Map<string, PortableColumnType>(
  PORTABLE_COLUMN_TYPES.flatMap((type) =>
    [type, ...(TYPE_ALIASES[type]?.split(' ') ?? [])].map((name) => [name, type] as const),
  ),
);

/**
 * This one object is shared by all tables that need it, so it must not be changed in place.
 */
const ID_COLUMN: PortableColumn = {
  name: 'id',
  type: 'integer',
  nullable: false,
  primaryKey: true,
  autoIncrement: true,
};

/** A name that every engine takes, in lower snake case. Empty when nothing can be made of it. */
export function designIdentifier(value: unknown): string {
  // The underscores between words go in before lower-casing, which removes the capitals that mark
  // them: "userID" becomes "user_ID", then "user_id".
  const name = textOf(value)
    .replace(/([a-z\d])(?=[A-Z])/g, '$1_')
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '_')
    .replace(/^_|_$/g, '');
  // The prefix is added before the cut, so the limit holds with it. An empty name gets none,
  // because callers tell by its emptiness that it is unusable.
  return (!name || /^[a-z]/.test(name) ? name : `t_${name}`).slice(
    0,
    DATABASE_DESIGN_LIMITS.identifier,
  );
}

export function sampleValue(value: unknown): SampleValue {
  if (value == null) return null;
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value === 'boolean') return value;
  // Objects and arrays are kept as JSON text, since a sample value is a single value.
  const text = typeof value === 'object' ? JSON.stringify(value) : String(value);
  return text.slice(0, DATABASE_DESIGN_LIMITS.textValue);
}

/** What a model wrote, or a window sent, as a design that can be built beside the existing tables. */
export function normalizeDatabaseDesign(
  raw: unknown,
  existing: readonly DatabaseTable[] = [],
): DatabaseDesign {
  const { summary, tables: proposed, sampleRows } = recordOf(raw);
  // Of 25 entries with 3 repeated names 22 remain; a 26th is not looked at to fill the gap.
  const tables = uniqueByName(
    listOf(proposed).slice(0, DATABASE_DESIGN_LIMITS.tables).map(normalizeTable),
  );
  const names = tables.map(({ name }) => name);
  return {
    summary:
      textOf(summary).slice(0, MAX_SUMMARY) ||
      `${counted(names.length, 'table')}: ${names.join(', ')}.`,
    tables: withSoundReferences(tables, existing),
    sampleRows: normalizeRows(sampleRows, tables),
  };
}

function normalizeTable(raw: unknown): DesignTable {
  const { name, description, columns: proposed } = recordOf(raw);
  const columns = uniqueByName(
    listOf(proposed).slice(0, DATABASE_DESIGN_LIMITS.columnsPerTable).map(normalizeColumn),
  );
  return {
    name: designIdentifier(name),
    ...described(description, MAX_TABLE_DESCRIPTION),
    columns: withOneKey(columns),
  };
}

function normalizeColumn(raw: unknown): PortableColumn {
  const column = recordOf(raw);
  const type = TYPES.get(textOf(column['type']).toLowerCase()) ?? 'string';
  // Only a real true counts; the text "true" does not make a key.
  const primaryKey = column['primaryKey'] === true;
  const counts = primaryKey && (type === 'integer' || type === 'bigint');
  const references = column['references'];
  // A column is nullable unless it is a key or the answer says false, so leaving the property out
  // means optional. Only whole-number keys can count up by themselves.
  return {
    name: designIdentifier(column['name']),
    type,
    nullable: !primaryKey && column['nullable'] !== false,
    ...(primaryKey && { primaryKey }),
    ...(counts && column['autoIncrement'] === true && { autoIncrement: true }),
    ...(isRecord(references) && {
      references: {
        table: designIdentifier(references['table']),
        column: designIdentifier(references['column']) || 'id',
      },
    }),
    ...described(column['description'], MAX_COLUMN_DESCRIPTION),
  };
}

/** The first key stays the only one. One that refers to another table would allow one row for each. */
function withOneKey(columns: readonly PortableColumn[]): PortableColumn[] {
  const first = columns.find(({ primaryKey }) => primaryKey);
  // In a table of order tags keyed by order_id, keeping that key would allow a single tag per
  // order. It becomes a plain column and the table gets its own id.
  const key = first?.references ? undefined : first;
  const others = columns.map((column) => {
    if (column === key) return column;
    const { primaryKey: _, autoIncrement: __, ...plain } = column;
    return plain;
  });
  // Any proposed "id" makes way for the added one, as a table cannot have two columns of that
  // name.
  return key ? others : [ID_COLUMN, ...others.filter(({ name }) => name !== 'id')];
}

/**
 * A database keeps a reference only to the whole key of a table, by a column of the same type. Those
 * to anything else go; their columns stay.
 */
function withSoundReferences(
  tables: readonly DesignTable[],
  existing: readonly DatabaseTable[],
): DesignTable[] {
  // By table name, the one column that a reference may point at.
  const keys = new Map<string, Pick<PortableColumn, 'name'> & Partial<PortableColumn>>();
  for (const { name, columns } of tables) {
    const key = columns.find(({ primaryKey }) => primaryKey);
    if (key) keys.set(name, key);
  }
  // Existing tables come second so that they win over a proposed one of the same name, whose key
  // will not be built. A key of several columns removes the entry, so references to that table are
  // dropped.
  for (const { table, columns } of existing) {
    const [key, ...others] = columns.filter(({ primaryKey }) => primaryKey);
    // No type is noted, so a column that refers to an existing table keeps its own.
    if (key && others.length === 0) keys.set(table.toLowerCase(), { name: key.name.toLowerCase() });
    else keys.delete(table.toLowerCase());
  }
  return tables.map((table) => ({
    ...table,
    columns: table.columns.map((column) => {
      const { references, ...plain } = column;
      const key = references && keys.get(references.table);
      // This also covers an unknown table: its key is undefined, which equals no column name.
      if (!references || key?.name !== references.column) return plain;
      // A bigint column that refers to an integer key becomes an integer.
      return { ...column, type: key.type ?? column.type };
    }),
  }));
}

function normalizeRows(raw: unknown, tables: readonly DesignTable[]): DatabaseDesign['sampleRows'] {
  const found = new Map<string, readonly SampleRow[]>();
  for (const [key, rows] of Object.entries(recordOf(raw))) {
    const table = tables.find(({ name }) => name === designIdentifier(key));
    if (!table || !Array.isArray(rows)) continue;
    const columns = new Set(table.columns.map(({ name }) => name));
    const cleaned = rows
      .slice(0, DATABASE_DESIGN_LIMITS.rowsPerTable)
      .filter(isRecord)
      .map((row) =>
        Object.entries(row)
          .map(([name, value]) => [designIdentifier(name), sampleValue(value)] as const)
          .filter(([name]) => columns.has(name)),
      )
      .filter((entries) => entries.length > 0);
    // If two keys come down to the same table, such as "Orders" and "orders", the later rows
    // replace the earlier ones.
    found.set(
      table.name,
      cleaned.map((entries) => Object.fromEntries(entries)),
    );
  }
  return Object.fromEntries(found);
}

/** The first of each name. What has none is left out. */
function uniqueByName<Named extends { readonly name: string }>(items: readonly Named[]): Named[] {
  const byName = new Map<string, Named>();
  for (const item of items) {
    if (item.name && !byName.has(item.name)) byName.set(item.name, item);
  }
  return [...byName.values()];
}

/**
 * Made to be spread: without a text the property is absent, not undefined.
 */
function described(raw: unknown, length: number): { readonly description?: string } {
  const description = textOf(raw).slice(0, length);
  return description ? { description } : {};
}

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/**
 * Numbers count as text, so a table named 2024 ends as "t_2024".
 */
const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
