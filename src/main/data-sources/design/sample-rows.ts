import type {
  DesignTable,
  PortableColumn,
  PortableColumnType,
  SampleRow,
  SampleValue,
} from '#shared/records/database-design';

/** What each new table has at least, so that charts and lists show something. */
export const MIN_SAMPLE_ROWS = 14;

const GIVEN_NAMES = 'Ana Ben Chloe David Elena Farid Grace Hiro Ines Jonas Leila Marco'.split(' ');
const FAMILY_NAMES = 'Andersen Brown Costa Dubois Khan Meyer Novak Silva'.split(' ');
const VERBS = 'Review Design Update Fix Plan Test Document Improve Launch Migrate'.split(' ');
const SUBJECTS =
  'onboarding,reporting,billing,search,dashboard,mobile app,API,checkout,notifications,settings'.split(
    ',',
  );

const CATEGORICAL = /status|priority|stage|state|type|category|role|level|department|severity/;
const MAX_CATEGORIES = 6;
const PEOPLE = /member|user|people|person|employee|contact|customer|owner|team/;
const PERSON = /(?:^|_)(?:name|full_name|assignee|owner)$/;
const DAY = 24 * 60 * 60 * 1000;
const MAX_INTEGER = 2 ** 31 - 1;

/** By table, the keys of its rows. */
export type KnownKeys = ReadonlyMap<string, readonly SampleValue[]>;

interface Place {
  readonly table: DesignTable;
  readonly keys: KnownKeys;
  readonly rows: readonly SampleRow[];
  readonly draw: () => number;
  /** Of the row that is made: its number, counted from 1, and its key. */
  readonly number: number;
  readonly key: SampleValue;
}

/**
 * The rows that a new table begins with: the given ones, as far as the database can take them, and
 * made-up ones up to the least number. Every row has all columns. A table that must refer to rows
 * of another one stays empty while that one is.
 */
export function withSampleRowsToppedUp(
  table: DesignTable,
  given: readonly SampleRow[],
  keys: KnownKeys,
): SampleRow[] {
  const keyColumn = table.columns.find(({ primaryKey }) => primaryKey);
  if (!keyColumn) return [];
  const draw = seeded(table.name);
  const numbers = given.map((row) => Number(row[keyColumn.name])).filter(Number.isFinite);
  let nextId = Math.trunc(Math.max(0, ...numbers)) + 1;
  const taken = new Set<SampleValue>();
  const rows: SampleRow[] = [];

  const add = (row: SampleRow | null): void => {
    let key = row && fitting(keyColumn, row[keyColumn.name]);
    if (key === null || taken.has(key)) key = newKey(keyColumn.type, nextId++);
    taken.add(key);
    const place: Place = { table, keys, rows, draw, number: rows.length + 1, key };
    const entries = table.columns.map((column) => {
      if (column === keyColumn) return [column.name, key] as const;
      const value = row && knownTarget(column, fitting(column, row[column.name]), place, taken);
      const isMissing = value === null && (!row || !column.nullable);
      return [column.name, isMissing ? madeUp(column, place) : value] as const;
    });
    rows.push(Object.fromEntries(entries));
  };

  for (const row of given) add(row);
  while (rows.length < MIN_SAMPLE_ROWS) add(null);
  const required = table.columns.filter(({ nullable }) => !nullable);
  return rows.filter((row) => required.every(({ name }) => row[name] !== null));
}

/** A key is shown with zeros where it has a fixed form. */
const newKey = (type: PortableColumnType, id: number): SampleValue =>
  type === 'uuid' ? uuidOf(id) : fitting({ type }, id);

const uuidOf = (id: number) => `00000000-0000-4000-8000-${String(id).padStart(12, '0')}`;

/** A reference to a row that is not there would fail. */
function knownTarget(
  { references }: PortableColumn,
  value: SampleValue,
  { table, keys }: Place,
  own: ReadonlySet<SampleValue>,
): SampleValue {
  if (!references || value === null) return value;
  const isKnown =
    references.table === table.name
      ? own.has(value)
      : keys.get(references.table)?.some((key) => String(key) === String(value));
  return isKnown ? value : null;
}

/** The value as its column takes it, or null when it cannot: databases refuse the whole insert. */
function fitting(
  { type }: Pick<PortableColumn, 'type'>,
  value: SampleValue | undefined,
): SampleValue {
  if (value == null || value === '') return null;
  switch (type) {
    case 'integer':
    case 'bigint': {
      const number = Math.round(Number(value));
      const limit = type === 'integer' ? MAX_INTEGER : Number.MAX_SAFE_INTEGER;
      return Math.abs(number) <= limit ? number : null;
    }
    case 'decimal':
      return Math.abs(Number(value)) < 1e27 ? Number(value) : null;
    case 'boolean':
      if (/^(?:true|yes|1)$/i.test(String(value))) return true;
      return /^(?:false|no|0)$/i.test(String(value)) ? false : null;
    case 'date':
      return momentOf(value)?.slice(0, 10) ?? null;
    case 'timestamp':
      return momentOf(value);
    case 'json':
      return isJson(String(value)) ? String(value) : JSON.stringify(value);
    case 'uuid':
      return String(value).slice(0, 36);
    case 'string':
      return String(value).slice(0, 255);
    default:
      return String(value);
  }
}

/** A day, with or without a time, as "2026-05-01T09:30:00Z". */
function momentOf(value: SampleValue): string | null {
  const parts = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d)(:\d\d)?)?/.exec(String(value));
  if (!parts) return null;
  const [, day, time = '00:00', seconds = ':00'] = parts;
  const moment = new Date(`${day}T${time}${seconds}Z`);
  // February 30 would become a day in March.
  const isReal = !Number.isNaN(moment.getTime()) && moment.toISOString().startsWith(`${day}`);
  return isReal ? `${day}T${time}${seconds}Z` : null;
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

/** A value that looks like what the column's name and type say. */
function madeUp(column: PortableColumn, place: Place): SampleValue {
  const { name, type, references, nullable } = column;
  const { table, keys, rows, draw, number, key } = place;
  const upTo = (count: number) => Math.trunc(draw() * count);
  const pick = <Item>(items: readonly Item[]): Item | undefined => items[upTo(items.length)];

  if (references) {
    // The first row of a table that refers to itself can only name itself.
    if (references.table === table.name) return nullable ? null : key;
    return pick(keys.get(references.table) ?? []) ?? null;
  }
  const values = rows.map((row) => row[name] ?? null).filter((value) => value !== null);
  const known = [...new Set(values)];
  // Few values that come again and again are a choice; titles and people are not.
  const isCategory =
    CATEGORICAL.test(name) || (known.length <= MAX_CATEGORIES && known.length < values.length);
  if (type === 'string' && isCategory && known.length > 0) return pick(known) ?? null;

  const today = Date.now();
  const two = (value: number) => String(value).padStart(2, '0');
  const dayAt = (time: number) => new Date(time).toISOString().slice(0, 10);
  switch (type) {
    case 'boolean':
      return draw() > 0.4;
    case 'date':
      return dayAt(today + (Math.round(draw() * 60) - 30) * DAY);
    case 'timestamp': {
      const day = dayAt(today - Math.round(draw() * 45) * DAY);
      return `${day}T${two(8 + upTo(10))}:${two(upTo(60))}:00Z`;
    }
    case 'integer':
    case 'bigint':
      return /hour|estimate|point|count|qty|quantity/.test(name) ? 1 + upTo(13) : upTo(100);
    case 'decimal':
      return Math.round(draw() * 100_000) / 100;
    case 'json':
      return '{}';
    case 'uuid':
      return uuidOf(number);
    default:
  }
  if (name.includes('email')) {
    return `${pick(GIVEN_NAMES)?.toLowerCase()}.${number}@example.com`;
  }
  if (PERSON.test(name) && PEOPLE.test(table.name)) {
    return `${pick(GIVEN_NAMES)} ${pick(FAMILY_NAMES)}`;
  }
  // Among pupils or dishes, words about software would look like a mistake.
  const again = pick(known);
  if (again !== undefined && !/url|link|website/.test(name)) return again;
  if (/title|name|subject|summary/.test(name)) return `${pick(VERBS)} ${pick(SUBJECTS)}`;
  if (/description|notes|body|comment|details/.test(name)) {
    return `Follow-up on ${pick(SUBJECTS)} for the team.`;
  }
  if (/url|link|website/.test(name)) return `https://example.com/${table.name}/${number}`;
  return nullable ? null : `${table.name} ${number}`;
}

/** The same numbers for the same name, between 0 and 1. */
function seeded(name: string): () => number {
  let seed = 7;
  for (const character of name) seed = seed * 31 + (character.codePointAt(0) ?? 0);
  let state = seed % 2 ** 32 || 1;
  return () => {
    state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32;
    return state / 2 ** 32;
  };
}
