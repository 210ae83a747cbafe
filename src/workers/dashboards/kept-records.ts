import type { SQLOutputValue } from 'node:sqlite';

import type { OwnColumn } from '#shared/dashboards/query-calls';
import { type DataRecord, resolveRecordFieldKey } from '#shared/dashboards/record-value';

import { onClose, type Snapshot, type OwnTable } from './own-database';

// Widgets count, filter and sort over all rows of Orvane's tables. Some columns are large, so only
// those that widgets name are read, and kept until somebody writes to the database.

/** Characters of text that may be kept. More of it would fill the memory. */
const MOST_KEPT_TEXT = 256 * 1024 * 1024;

/** Rows that are read at once: much faster than one by one, and soon enough to stop in time. */
const ROWS_AT_ONCE = 5000;

/** A column with more different texts than these has hardly any twice. */
const MOST_SHARED_TEXTS = 500;

/** In a record, its place in the table. No field can have this name. */
export const ROW_ID = Symbol('row');

interface KeptRecord extends Record<string, unknown> {
  [ROW_ID]?: SQLOutputValue;
}

interface KeptTable extends Pick<Snapshot, 'version' | 'time'> {
  readonly records: KeptRecord[];
  /** As widgets write them. Every record has all of them. */
  readonly fields: Set<string>;
  readonly text: number;
}

const kept = new Map<string, KeptTable>();
/** What widgets name: one pass reads it for all of them. */
const expected = new Map<string, Set<string>>();

onClose(() => {
  kept.clear();
  expected.clear();
});

export function expectFields({ table }: OwnTable, names: readonly string[]): void {
  expected.set(table, new Set([...(expected.get(table) ?? []), ...names]));
}

/** All records of a table with these fields at least, as they were when the widget asked or later. */
export function keptRecords(
  snapshot: Snapshot,
  source: OwnTable,
  names: readonly string[],
): readonly DataRecord[] {
  const { table, askedAt } = source;
  const found = kept.get(table);
  const isCurrent = found?.version === snapshot.version;
  const hasAll = names.every((name) => found?.fields.has(name));
  if (found && hasAll && (isCurrent || askedAt < found.time)) return found.records;
  const known = isCurrent ? found : undefined;
  // Half read, it is of no use.
  kept.delete(table);
  const others = expected.get(table) ?? [];
  let read = readFields(snapshot, source, [...names, ...others], known);
  if (!read) {
    // What another widget names may be too much.
    expected.delete(table);
    read = readFields(snapshot, source, names);
  }
  if (!read) {
    throw new Error(
      'This widget computes with fields that hold too much text. Use shorter fields, such as names, states and dates.',
    );
  }
  kept.set(table, read);
  return read.records;
}

/** Undefined when these fields are too much to keep. */
function readFields(
  { database, version, time }: Snapshot,
  { table, columns }: OwnTable,
  names: readonly string[],
  known?: KeptTable,
): KeptTable | undefined {
  const byKey = Object.fromEntries(columns.map((column) => [column.key, column]));
  const wanted = [...new Set(names)]
    .filter((name) => !known?.fields.has(name))
    .map((name) => ({
      name,
      column: byKey[resolveRecordFieldKey(byKey, name) ?? ''],
      // Statuses and the like: one text for all records takes less memory, and groups faster.
      texts: new Map<string, string>(),
    }));
  const list = ['rowid', ...wanted.map(({ column }) => column?.column ?? 'NULL')];
  // An index may hold these columns in another order.
  const statement = database.prepare(
    `SELECT ${list.join(', ')} FROM ${table} WHERE rowid > ? ORDER BY rowid LIMIT ${ROWS_AT_ONCE}`,
  );
  statement.setReturnArrays(true);
  const records = known?.records ?? [];
  const others = [...kept.values()].reduce((sum, { text }) => sum + text, 0);
  let text = known?.text ?? 0;
  let position = 0;
  let last: SQLOutputValue = Number.MIN_SAFE_INTEGER;
  for (;;) {
    const rows = statement.all(last) as unknown as SQLOutputValue[][];
    for (const row of rows) {
      const record = (records[position++] ??= { [ROW_ID]: row[0] ?? null });
      let index = 0;
      for (const { name, column, texts } of wanted) {
        let value = row[++index];
        if (typeof value === 'string') {
          text += value.length;
          if (texts.size < MOST_SHARED_TEXTS) {
            const known = texts.get(value);
            if (known === undefined) texts.set(value, value);
            else value = known;
          }
        }
        record[name] = column?.isFlag ? ownValue(column, value) : column && value;
      }
    }
    if (others + text > MOST_KEPT_TEXT) return undefined;
    if (rows.length < ROWS_AT_ONCE) break;
    last = rows.at(-1)?.[0] ?? null;
  }
  const fields = new Set([...(known?.fields ?? []), ...wanted.map(({ name }) => name)]);
  return { records, fields, text, version, time };
}

export const ownValue = ({ isFlag }: OwnColumn, value: SQLOutputValue | undefined): unknown =>
  isFlag && value !== null ? value !== 0 : value;
