import { columnReader, type ReadValue } from '#shared/dashboards/column-reader';
import type { WidgetFilter, WidgetQuery } from '#shared/dashboards/definition';
import { matchingRecords } from '#shared/dashboards/filters';
import { executeQueryPipeline } from '#shared/dashboards/query-pipeline';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { type DataRecord, resolveRecordFieldKey } from '#shared/dashboards/record-value';

/** Answers a query whose conditions may name values as the source writes them. */
export function queryWritten(
  records: readonly DataRecord[],
  query: WidgetQuery,
  widgetType: string,
): WidgetQueryResult {
  const readers = readersOf(records);
  const plain = ({ field, value, ...filter }: WidgetFilter): WidgetFilter => {
    const read = readers.get(resolveRecordFieldKey(records[0], field) ?? '') ?? ((given) => given);
    return { ...filter, field, value: Array.isArray(value) ? value.map(read) : read(value) };
  };
  const found = matchingRecords(records, query.filters.filter(looksForText));
  const filters = query.filters.filter((filter) => !looksForText(filter)).map(plain);
  return executeQueryPipeline(readBy(readers, found), { ...query, filters }, widgetType);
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

/** The records as their source has them: somebody may write them back there. */
export const withWrittenValues = (records: readonly DataRecord[]): readonly DataRecord[] =>
  records.map((record) => {
    const written = Object(record)[WRITTEN];
    return written ? { ...record, ...written } : record;
  });
