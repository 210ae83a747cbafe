import type { WidgetFilter, WidgetQuery } from '#shared/dashboards/definition';
import { matchingRecords } from '#shared/dashboards/filters';
import { executeQueryPipeline } from '#shared/dashboards/query-pipeline';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { type DataRecord, isBlank, resolveRecordFieldKey } from '#shared/dashboards/record-value';
import { inDecimals, inLatin, inThousands, readAmount } from '#shared/text/grouped-number';

// "05/01/2027" may be a day of May, and "1,250" a little more than one. What the other values of a
// column are tells it, so whole columns are read here, before anything sorts, compares or adds them.

type Read = (value: unknown) => unknown;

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

function readersOf(records: readonly DataRecord[]): ReadonlyMap<string, Read> {
  const readers = new Map<string, Read>();
  for (const field of Object.keys(records[0] ?? {})) {
    if (hasDayFirst(records, field)) readers.set(field, plainDay);
    else if (hasDecimalCommas(records, field)) readers.set(field, plainNumber);
  }
  return readers;
}

function readBy(
  readers: ReadonlyMap<string, Read>,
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

/** "31/01/2027" or "31-01-2027", perhaps with a time such as "14:30" or "2:30 pm". */
const WRITTEN_DAY =
  /^(\d{1,2})(?:\/(\d{1,2})\/(\d{4}|\d{2})|-(\d{1,2})-(\d{4}))(?:,?\s+(\d{1,2})[:.](\d{2}(?:[:.]\d{2})?)(?:\s?([ap])\.?\s?m\.?)?)?$/i;

const partsOf = (value: unknown) => {
  const written = typeof value === 'string' && WRITTEN_DAY.exec(inLatin(value).trim());
  if (!written) return undefined;
  const [, day = '', slashed, shortYear, dashed, longYear = '', hour, minutes = '', half] = written;
  const hours = half ? (Number(hour) % 12) + (/p/i.test(half) ? 12 : 0) : hour;
  const time = hour && `${String(hours).padStart(2, '0')}:${minutes.replace('.', ':')}`;
  return { day, month: slashed ?? dashed ?? '', year: shortYear ?? longYear, time };
};

/** Only a day after the twelfth tells it. */
function hasDayFirst(records: readonly DataRecord[], field: string): boolean {
  let isSure = false;
  for (const record of records) {
    const value = record[field];
    if (isBlank(value)) continue;
    const written = partsOf(value);
    if (!written || Number(written.month) > 12) return false;
    isSure ||= Number(written.day) > 12;
  }
  return isSure;
}

function plainDay(value: unknown): unknown {
  const written = partsOf(value);
  if (!written) return value;
  const { day, month, year, time } = written;
  const date = [year.padStart(4, '20'), month.padStart(2, '0'), day.padStart(2, '0')].join('-');
  return time ? `${date} ${time}` : date;
}

const DIGITS = /\d[\d.,\s'’]*/;

/** The digits and marks of an amount such as "1.250,50 €". */
const digitsOf = (text: string) =>
  readAmount(text) === undefined ? '' : (DIGITS.exec(text)?.[0].replace(/[\s'’]/g, '') ?? '');

/** Only a number such as "7,5" or "1.250,50" tells it. */
function hasDecimalCommas(records: readonly DataRecord[], field: string): boolean {
  let isSure = false;
  for (const record of records) {
    const value = record[field];
    // Beside numbers there may be words such as "none".
    if (typeof value !== 'string' || !/\d/.test(value)) continue;
    const digits = digitsOf(value);
    if (inDecimals(digits) === undefined) return false;
    isSure ||= digits.includes(',') && inThousands(digits) === undefined;
  }
  return isSure;
}

const plainNumber = (value: unknown): unknown =>
  typeof value === 'string' && inDecimals(digitsOf(value)) !== undefined
    ? value.replace(DIGITS, (digits) => digits.replaceAll('.', '').replace(',', '.'))
    : value;
