import { DatabaseSync, type SQLOutputValue } from 'node:sqlite';

import type { WidgetQuery } from '#shared/dashboards/definition';
import type { OwnColumn, SourceData } from '#shared/dashboards/query-calls';
import { executeQueryPipeline, showsRecords } from '#shared/dashboards/query-pipeline';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { type DataRecord, resolveRecordFieldKey, toRecord } from '#shared/dashboards/record-value';

// Widgets count, filter and sort over all rows of Orvane's tables. Some of their columns are large, so
// only those that widgets name are read, and kept until somebody writes to the database.

export type OwnTable = Extract<SourceData, { kind: 'table' }>;

/** Characters of text that may be kept. More of it would fill the memory. */
const MOST_KEPT_TEXT = 256 * 1024 * 1024;
/** The most records that a widget shows at once. */
const MOST_SHOWN = 5000;
const SAMPLE = 10;
const IDLE_MS = 60_000;

/** In a record, its place in the table. No field can have this name. */
const ROW_ID = Symbol('row');

interface KeptRecord extends Record<string, unknown> {
  [ROW_ID]: SQLOutputValue;
}

interface KeptTable {
  readonly records: KeptRecord[];
  /** As widgets write them. Every record has all of them. */
  readonly fields: Set<string>;
}

let opened: { readonly filePath: string; readonly database: DatabaseSync } | undefined;
let version: SQLOutputValue | undefined;
const kept = new Map<string, KeptTable>();
/** What widgets asked for since the file was opened: after a write, one pass reads all of it again. */
const asked = new Map<string, ReadonlySet<string>>();
let keptText = 0;
let idle: NodeJS.Timeout | undefined;

export function queryOwnRecords(
  table: OwnTable,
  query: WidgetQuery,
  widgetType: string,
): WidgetQueryResult {
  return reading(table, (database) => {
    if (!showsRecords(query, widgetType)) {
      return executeQueryPipeline(
        keptRecords(database, table, namedFields(query)),
        query,
        widgetType,
      );
    }
    const { calculatedFormulas, filters, sort } = query;
    const records = keptRecords(
      database,
      table,
      [...filters, ...sort].map(({ field }) => field),
    );
    const limit = Math.min(query.limit > 0 ? query.limit : records.length, MOST_SHOWN);
    const page = executeQueryPipeline(
      records,
      { ...query, limit, calculatedFormulas: [] },
      widgetType,
    );
    if (page.type !== 'records') return page;
    const rows = wholeRecords(database, table, page.rows);
    const shown = executeQueryPipeline(rows, { calculatedFormulas }, widgetType);
    const isCut = limit === MOST_SHOWN && query.limit !== limit && page.totalRows > limit;
    return {
      ...page,
      ...(shown.type === 'records' && {
        rows: shown.rows,
        columns: rows.length > 0 ? shown.columns : table.columns.map(({ key }) => key),
      }),
      ...(isCut && { sourceRowLimit: limit }),
    };
  });
}

export const firstOwnRecords = (table: OwnTable): DataRecord[] =>
  reading(table, (database) =>
    database
      .prepare(`SELECT * FROM ${table.table} ORDER BY rowid LIMIT ${SAMPLE}`)
      .all()
      .map((row) => toOwnRecord(table.columns, row)),
  );

/** Lets `work` read the database as it is at one moment. */
function reading<Result>({ filePath }: OwnTable, work: (database: DatabaseSync) => Result): Result {
  clearTimeout(idle);
  if (opened?.filePath !== filePath) close();
  const { database } = (opened ??= open(filePath));
  database.exec('BEGIN');
  try {
    // The first read begins the transaction in truth, and finds out about the writes of others.
    database.prepare('SELECT count(*) FROM sqlite_schema').get();
    const now = database.prepare('PRAGMA data_version').get()?.['data_version'];
    if (now !== version) forget();
    version = now;
    return work(database);
  } finally {
    database.exec('COMMIT');
    idle = setTimeout(close, IDLE_MS).unref();
  }
}

function open(filePath: string) {
  const database = new DatabaseSync(filePath, { readOnly: true, timeout: 5000 });
  database.exec('PRAGMA mmap_size = 30000000000');
  return { filePath, database };
}

function forget(): void {
  kept.clear();
  keptText = 0;
}

function close(): void {
  forget();
  asked.clear();
  opened?.database.close();
  opened = undefined;
}

/** Whatever a query that counts or groups may look at in a record. */
const namedFields = ({ metricFields, dimensionFields, filters, sort }: WidgetQuery): string[] => [
  ...[...metricFields, ...dimensionFields, ...filters, ...sort].map(({ field }) => field),
  ...metricFields.flatMap((metric) => (metric.filters ?? []).map(({ field }) => field)),
  // What is meant when a query names nothing.
  'id',
  'value',
  'category',
];

/** All records of a table, with these fields at least. */
function keptRecords(
  database: DatabaseSync,
  { table, columns }: OwnTable,
  names: readonly string[],
): readonly KeptRecord[] {
  const found = kept.get(table);
  const wantedNames = new Set([...names, ...(found ? [] : (asked.get(table) ?? []))]);
  const missing = [...wantedNames].filter(
    (name) => typeof name === 'string' && name && !found?.fields.has(name),
  );
  if (found && missing.length === 0) return found.records;

  const byKey = Object.fromEntries(columns.map((column) => [column.key, column]));
  const wanted = missing.map((name) => ({
    name,
    column: byKey[resolveRecordFieldKey(byKey, name) ?? ''],
  }));
  const list = ['rowid', ...wanted.map(({ column }) => column?.column ?? 'NULL')];
  // An index may hold these columns in another order.
  const statement = database.prepare(`SELECT ${list.join(', ')} FROM ${table} ORDER BY rowid`);
  statement.setReturnArrays(true);
  const { records, fields }: KeptTable = found ?? { records: [], fields: new Set() };
  let position = 0;
  try {
    for (const row of statement.iterate() as Iterable<SQLOutputValue[]>) {
      const record = (records[position++] ??= { [ROW_ID]: row[0] ?? null });
      for (let index = 0; index < wanted.length; index++) {
        const value = row[index + 1];
        const { name, column } = wanted[index] ?? {};
        if (typeof value === 'string') keptText += value.length;
        if (name) record[name] = column ? ownValue(column, value) : undefined;
      }
      if (keptText > MOST_KEPT_TEXT) {
        throw new Error(
          'This widget computes with fields that hold too much text. Use shorter fields, such as names, states and dates.',
        );
      }
    }
  } catch (error) {
    // Some of the records have the new fields and others do not.
    forget();
    asked.delete(table);
    throw error;
  }
  for (const name of missing) fields.add(name);
  kept.set(table, { records, fields });
  asked.set(table, fields);
  return records;
}

/** The same records with all that the table has of them. */
function wholeRecords(
  database: DatabaseSync,
  { table, columns }: OwnTable,
  records: readonly DataRecord[],
): DataRecord[] {
  const statement = database.prepare(`SELECT * FROM ${table} WHERE rowid = ?`);
  return records.flatMap((record) => {
    const row = statement.get((record as KeptRecord)[ROW_ID]);
    return row ? [toOwnRecord(columns, row)] : [];
  });
}

const toOwnRecord = (
  columns: readonly OwnColumn[],
  row: Readonly<Record<string, SQLOutputValue>>,
): DataRecord =>
  toRecord(
    columns.map(({ key }) => key),
    columns.map((column) => ownValue(column, row[column.column])),
  );

const ownValue = ({ isFlag }: OwnColumn, value: SQLOutputValue | undefined): unknown =>
  isFlag && value !== null ? value !== 0 : value;
