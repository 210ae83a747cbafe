import { columnReader, plainNumber, type ReadValue } from '#shared/dashboards/column-reader';
import type { WidgetFilter, WidgetQuery } from '#shared/dashboards/definition';
import { choices, matchingRecords } from '#shared/dashboards/filters';
import { executeQueryPipeline } from '#shared/dashboards/query-pipeline';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { type DataRecord, resolveRecordFieldKey, valueText } from '#shared/dashboards/record-value';

/** Answers a query whose conditions may name values as the source writes them. */
export function queryWritten(
  records: readonly DataRecord[],
  query: WidgetQuery,
  widgetType: string,
): WidgetQueryResult {
  const readers = readersOf(records);
  const keyOf = ({ field }: { readonly field: string }) =>
    resolveRecordFieldKey(records[0], field) ?? '';
  const isComputed = (key: string) =>
    query.metricFields.some(
      (metric) => keyOf(metric) === key && !metric.aggregation?.startsWith('count'),
    );
  const plain = (filter: WidgetFilter): WidgetFilter => {
    const { operator, value } = filter;
    const read = readers.get(keyOf(filter));
    if (!read) return filter;
    // "7,5" is one number, and "31/01/2027, 01/02/2027" are two days.
    const isList = valueText(value).includes(',') && read(value) === value;
    const several = isList && operator.endsWith('in') ? choices(value) : value;
    return { ...filter, value: Array.isArray(several) ? several.map(read) : read(several) };
  };
  const found = matchingRecords(records, query.filters.filter(looksForText));
  const filters = query.filters.filter((filter) => !looksForText(filter)).map(plain);
  const matching = matchingRecords(readBy(readers, found), filters);
  // Groups such as the size "7,5" keep their names.
  const names = query.dimensionFields
    .map(keyOf)
    .filter((key) => readers.get(key) === plainNumber && !isComputed(key));
  const named = names.length > 0 ? matching.map((record) => asWritten(record, names)) : matching;
  return executeQueryPipeline(named, { ...query, filters: [] }, widgetType);
}

const looksForText = ({ operator }: WidgetFilter) =>
  operator === 'contains' || operator === 'not_contains';

/** The records with days such as "2027-01-05" and numbers such as "1250.5", however they are written. */
export const withPlainValues = (records: readonly DataRecord[]): readonly DataRecord[] =>
  readBy(readersOf(records), records);

function readersOf(records: readonly DataRecord[]): ReadonlyMap<string, ReadValue> {
  const readers = new Map<string, ReadValue>();
  for (const field of Object.keys(records[0] ?? {})) {
    const read = columnReader(records.map((record) => record[field]));
    if (read) readers.set(field, read);
  }
  return readers;
}

function readBy(
  readers: ReadonlyMap<string, ReadValue>,
  records: readonly DataRecord[],
): readonly DataRecord[] {
  if (readers.size === 0) return records;
  const columns = [...readers];
  return records.map((record) => ({
    ...record,
    ...Object.fromEntries(columns.map(([field, read]) => [field, read(record[field])])),
    [WRITTEN]: Object.fromEntries(columns.map(([field]) => [field, record[field]])),
  }));
}

/** Goes along with copies of a record, and is seen by nobody else. */
const WRITTEN = Symbol('values as they were written');

const asWritten = (record: DataRecord, fields: readonly string[]): DataRecord => ({
  ...record,
  ...Object.fromEntries(fields.map((field) => [field, Object(record)[WRITTEN][field]])),
});

/** The records as their source has them: somebody may write them back there. */
export const withWrittenValues = (records: readonly DataRecord[]): readonly DataRecord[] =>
  records.map((record) => ({ ...record, ...Object(record)[WRITTEN] }));

/** The same, but with days that can be put in order. */
export const withPlainDays = (records: readonly DataRecord[]): readonly DataRecord[] =>
  withWrittenValues(records).map((written, at) => {
    const days = Object.entries(records[at] ?? {}).filter(([, value]) => isPlainDay(value));
    return { ...written, ...Object.fromEntries(days) };
  });

const isPlainDay = (value: unknown) => /^\d{4}-\d\d-\d\d/.test(valueText(value));
