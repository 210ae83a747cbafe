import { type DataRecord, isBlank } from '#shared/dashboards/record-value';

/** "31/01/2027" or "31-01-2027", perhaps with a time. */
const WRITTEN_DAY =
  /^(\d{1,2})(?:\/(\d{1,2})\/(\d{4}|\d{2})|-(\d{1,2})-(\d{4}))(?:,?\s+(\d{1,2}:\d{2}(?::\d{2})?))?$/;

const partsOf = (value: unknown) => {
  const written = typeof value === 'string' && WRITTEN_DAY.exec(value.trim());
  if (!written) return undefined;
  const [, day = '', slashed, shortYear, dashed, longYear = '', time = ''] = written;
  return { day, month: slashed ?? dashed ?? '', year: shortYear ?? longYear, time };
};

/**
 * The records with their days as everybody reads them, such as "2027-01-05", where a column writes the
 * day first: the language would take "05/01/2027" for a day of May.
 */
export function withPlainDays(records: readonly DataRecord[]): readonly DataRecord[] {
  const fields = Object.keys(records[0] ?? {}).filter((field) => hasDayFirst(records, field));
  if (fields.length === 0) return records;
  return records.map((record) => ({
    ...record,
    ...Object.fromEntries(fields.map((field) => [field, plainDay(record[field])])),
    [WRITTEN]: Object.fromEntries(fields.map((field) => [field, record[field]])),
  }));
}

/** Goes along with copies of a record, and is seen by nobody else. */
const WRITTEN = Symbol('days as they were written');

/** The records as their source has them: somebody may write them back there. */
export const withWrittenDays = (records: readonly DataRecord[]): readonly DataRecord[] =>
  records.map((record) => {
    const written = Object(record)[WRITTEN];
    return written ? { ...record, ...written } : record;
  });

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
  return time ? `${date} ${time.replace(/^(?=\d:)/, '0')}` : date;
}
