/*
 * Answers widget queries on Orvane's own tables in two stages. The query first runs over kept
 * records that need hold only the fields it names. If the widget shows records, the rows of its
 * page are then read whole by their row id, and the calculated formulas run on those. The row id
 * travels through the pipeline under the `ROW_ID` symbol and links the two stages.
 */
import type { DatabaseSync, SQLOutputValue } from 'node:sqlite';

import type { WidgetQuery } from '#shared/dashboards/definition';
import type { OwnColumn } from '#shared/dashboards/query-calls';
import { executeQueryPipeline, showsRecords } from '#shared/dashboards/query-pipeline';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { type DataRecord, recordsOf, toRecord } from '#shared/dashboards/record-value';
import { withTimelineSort } from '#shared/dashboards/timeline-sort';

import { expectFields, keptRecords, ownValue, ROW_ID } from './kept-records';
import { readSnapshot, type OwnTable } from './own-database';

/** The most records that a widget shows at once. */
const MOST_SHOWN = 5000;
const SAMPLE = 10;

/** Takes note of a query that comes soon. */
export const expectQuery = (table: OwnTable, query: WidgetQuery, widgetType: string): void =>
  expectFields(table, namedFields(withOwnSort(table, query, widgetType), widgetType));

export function queryOwnRecords(
  table: OwnTable,
  givenQuery: WidgetQuery,
  widgetType: string,
): WidgetQueryResult {
  // `expectQuery` adds the sort in the same way, so the fields announced are the ones read here.
  const query = withOwnSort(table, givenQuery, widgetType);
  return readSnapshot(table.filePath, (snapshot) => {
    const records = keptRecords(snapshot, table, namedFields(query, widgetType));
    if (!showsRecords(query, widgetType)) return executeQueryPipeline(records, query, widgetType);
    const { calculatedFormulas } = query;
    // A limit of 0 or less asks for all records, still held to 5000: of 12,000 records, limit 0
    // gives 5000 and limit 20 gives 20.
    const limit = Math.min(query.limit > 0 ? query.limit : records.length, MOST_SHOWN);
    // The formulas wait until the rows are whole, because the fields they use may be absent from
    // the kept records.
    const page = executeQueryPipeline(
      records,
      { ...query, limit, calculatedFormulas: [] },
      widgetType,
    );
    if (page.type !== 'records') return page;
    const rows = wholeRecords(snapshot.database, table, page.rows);
    // Names the formulas alone: filters, sort and limit have already done their work on the page.
    const shown = executeQueryPipeline(rows, { calculatedFormulas }, widgetType);
    // Tells a cut made here from one the query asked for. With limit 0 and 12,000 matches it is
    // true, with a limit of exactly 5000 it is false.
    const isCut = limit === MOST_SHOWN && query.limit !== limit && page.totalRows > limit;
    // The total stays that of the first stage, as the second sees just one page. An empty page has
    // no record to take columns from, so the table's are named.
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

/** The records that a timeline looks through hold no more than the fields that its query names. */
const withOwnSort = ({ columns }: OwnTable, query: WidgetQuery, widgetType: string) =>
  withTimelineSort(query, widgetType, Object.fromEntries(columns.map(({ key }) => [key, key])));

export const firstOwnRecords = ({ filePath, table, columns }: OwnTable): DataRecord[] =>
  readSnapshot(filePath, ({ database }) =>
    database
      .prepare(`SELECT * FROM ${table} ORDER BY rowid LIMIT ${SAMPLE}`)
      .all()
      .map((row) => toOwnRecord(columns, row)),
  );

/** What a query looks at in every record. The records that a widget shows are read whole later. */
function namedFields(query: WidgetQuery, widgetType: string): string[] {
  // For a widget that shows records, filters and sort are enough to choose the page. The others
  // also need what they count and group by, including the fields in the filters of single metrics.
  const { metricFields, dimensionFields, filters, sort } = query;
  const conditions = [...filters, ...sort];
  const computed = showsRecords(query, widgetType)
    ? []
    : [
        ...metricFields,
        ...metricFields.flatMap((metric) => recordsOf(metric.filters)),
        ...dimensionFields,
        // What is meant when a query names nothing.
        { field: 'id' },
        { field: 'value' },
        { field: 'category' },
      ];
  return [...conditions, ...computed]
    .map(({ field }) => field)
    .filter((name) => typeof name === 'string' && name);
}

/** The same records with all that the table has of them. */
function wholeRecords(
  database: DatabaseSync,
  { table, columns }: OwnTable,
  records: readonly { readonly [ROW_ID]?: SQLOutputValue }[],
): DataRecord[] {
  const statement = database.prepare(`SELECT * FROM ${table} WHERE rowid = ?`);
  return records.flatMap((record) => {
    // The kept records may be older than this snapshot, so a row can be gone by now and is left
    // out. A record without a row id looks for null, which equals no row id.
    const row = statement.get(record[ROW_ID] ?? null);
    return row ? [toOwnRecord(columns, row)] : [];
  });
}

/**
 * Values are found by column name and stored under the field's key. Flags turn from 0 and 1 into
 * false and true.
 */
const toOwnRecord = (
  columns: readonly OwnColumn[],
  row: Readonly<Record<string, SQLOutputValue>>,
): DataRecord =>
  toRecord(
    columns.map(({ key }) => key),
    columns.map((column) => ownValue(column, row[column.column])),
  );
