import { messageOf } from '#shared/errors';
import type { RecordShaping, SourceData } from '#shared/dashboards/query-calls';
import { type DataRecord, isRecord, toRecord, valueText } from '#shared/dashboards/record-value';
import { parseExactJson } from '#shared/workflow/json-value';

/** The records that a source answered, or that its answer holds. */
export function recordsIn(data: Exclude<SourceData, { kind: 'table' }>): readonly DataRecord[] {
  switch (data.kind) {
    case 'records':
      return data.records;
    case 'answer':
      return shapeRecords(resolveJsonPath(data.answer, data.shaping.jsonPath), data.shaping);
    case 'json':
      return shapeRecords(resolveJsonPath(parsed(data), data.shaping.jsonPath), data.shaping);
  }
}

function parsed({ json, invalid }: Extract<SourceData, { kind: 'json' }>): unknown {
  const text = json.replace(/^\uFEFF/, '');
  try {
    return parseExactJson(text) ?? JSON.parse(text);
  } catch (error) {
    throw new Error(`${invalid} ${messageOf(error)}`, { cause: error });
  }
}

/**
 * Follows a path such as "$.data.items.0". Where the data has no such part, the answer is the last
 * part that it has.
 */
export function resolveJsonPath(data: unknown, path = ''): unknown {
  const steps = path
    .trim()
    .replace(/^\$?\.?/, '')
    .split('.');
  let reached = data;
  for (const step of steps.filter(Boolean)) {
    if (!isRecord(reached) || !Object.hasOwn(reached, step)) break;
    reached = reached[step];
  }
  return reached;
}

/** Makes flat records of a value that an API or a file gave. */
export function shapeRecords(located: unknown, shaping: RecordShaping): DataRecord[] {
  return rowsOf(unwrapped(located), shaping).map(flattenRecord);
}

/** Some proxies put the answer into the `body` of a small object. */
function unwrapped(value: unknown): unknown {
  const isWrapper =
    isPlainRecord(value) && value['body'] !== undefined && Object.keys(value).length <= 4;
  return isWrapper ? value['body'] : value;
}

function rowsOf(value: unknown, { sheetColumns, recordShape }: RecordShaping): DataRecord[] {
  const columns = (sheetColumns ?? []).filter(Boolean);
  if (isPlainRecord(value) && recordShape === 'entries') {
    return Object.entries(value).map(([key, entry]) =>
      isPlainRecord(entry) ? { key, ...entry } : { key, value: entry },
    );
  }
  if (isPlainRecord(value) && recordShape === 'columns') return rowsOfColumns(value);
  if (Array.isArray(value)) {
    const sheetRows = columns.length > 0 ? value.filter(Array.isArray) : [];
    if (sheetRows.length > 0) {
      return sheetRows
        .filter((row, at) => at > 0 || !isHeading(columns, row))
        .map((row) => sheetRecord(columns, row));
    }
    if (value.length > 0 && !value.some(isRecord)) return value.map((entry) => ({ value: entry }));
  }
  return extractRecordArray(value, columns);
}

function rowsOfColumns(value: DataRecord): DataRecord[] {
  const columns = Object.entries(value).filter((entry): entry is [string, unknown[]] =>
    Array.isArray(entry[1]),
  );
  const length = columns.reduce((longest, [, cells]) => Math.max(longest, cells.length), 0);
  return Array.from({ length }, (_, position) =>
    Object.fromEntries(columns.map(([key, cells]) => [key, cells[position] ?? null])),
  );
}

const sheetRecord = (columns: readonly string[], row: readonly unknown[]): DataRecord =>
  toRecord(
    columns,
    columns.map((_, position) => row[position] ?? null),
  );

/** The range may begin with the names of the columns, which are no record. */
const isHeading = (columns: readonly string[], row: unknown): boolean =>
  Array.isArray(row) &&
  row.length > 0 &&
  row.every((cell, at) => valueText(cell).trim().toLowerCase() === columns[at]?.toLowerCase());

/** Where APIs put the list that was asked for. */
const LIST_FIELDS = ['data', 'items', 'rows', 'records', 'results', 'elements'];

/** The records in an answer. One without a list is a record itself. */
export function extractRecordArray(
  raw: unknown,
  sheetColumns: readonly string[] = [],
): DataRecord[] {
  if (!isRecord(raw)) return [];
  if (Array.isArray(raw)) return raw.filter(isRecord);
  if (raw['body'] !== undefined) return extractRecordArray(raw['body'], sheetColumns);
  const { majorDimension, range, values = [] } = raw;
  const isSheet =
    typeof majorDimension === 'string' && typeof range === 'string' && Array.isArray(values);
  if (isSheet && sheetColumns.length === 0) return [raw];
  if (isSheet) {
    const start = sheetRangeStartRow(range);
    const records = values.map((row, position) => ({
      ...sheetRecord(sheetColumns, Array.isArray(row) ? row : []),
      _row: start === null ? null : start + position,
    }));
    return isHeading(sheetColumns, values[0]) ? records.slice(1) : records;
  }
  const list = LIST_FIELDS.map((field) => raw[field]).find(Array.isArray);
  return list ? list.filter(isRecord) : [raw];
}

/** The row at which a range such as "Tasks!A2:H10" begins. */
export function sheetRangeStartRow(range: unknown): number | null {
  const [, row] = (typeof range === 'string' && /(?:!|^)\$?[A-Za-z]+\$?(\d+)/.exec(range)) || [];
  return row ? Number(row) : null;
}

const FLATTEN_DEPTH = 3;
const LONGEST_FLAT_LIST = 10;

/** Adds what is nested under dotted names, such as "address.city". No field is replaced. */
export function flattenRecord(record: DataRecord): DataRecord {
  const nested = Object.entries(record).filter(([, value]) => isRecord(value));
  if (nested.length === 0 && !Array.isArray(record)) return record;
  const fields = new Map(Object.entries(record));
  const add = (key: string, value: unknown) => {
    if (!fields.has(key)) fields.set(key, value);
  };
  const walk = (prefix: string, value: unknown, depth: number): void => {
    if (!isRecord(value) || depth > FLATTEN_DEPTH) return;
    const entries = Object.entries(value);
    if (Array.isArray(value)) {
      if (value.length > LONGEST_FLAT_LIST || value.some(isRecord)) return;
      for (const [index, element] of entries) add(`${prefix}.${index}`, element);
      return;
    }
    for (const [key, child] of entries) {
      add(`${prefix}.${key}`, child);
      walk(`${prefix}.${key}`, child, depth + 1);
    }
  };
  for (const [key, value] of nested) walk(key, value, 1);
  return Object.fromEntries(fields);
}

const isPlainRecord = (value: unknown): value is DataRecord =>
  isRecord(value) && !Array.isArray(value);
