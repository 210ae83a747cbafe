/*
 * Describes the fields of a data source by one sample value each, taken from its first few
 * records. The type follows from the JavaScript type of the sample, and texts are tried as an
 * amount first and as a date after that.
 */
import { toDate } from '#shared/dashboards/date-value';
import { humanizeFieldName } from '#shared/dashboards/field-name';
import type { FieldType, SchemaField } from '#shared/dashboards/query-calls';
import { type DataRecord, valueNumber } from '#shared/dashboards/record-value';
import { readAmount } from '#shared/text/grouped-number';

const RECORDS_LOOKED_AT = 5;
const LONGEST_SAMPLE = 500;
/** "2027-01-02", "1/2/2027", "31. 1. 2027", "2027年1月2日", "Sat, 02 Jan 2027". */
const DATE_START = /^\d{1,4}[-/.年]\s?\d|^[a-z]+[,.]? .*\d/i;

/** The fields of the first records, each as the first record shows it that has a value there. */
export function describeFields(records: readonly DataRecord[]): SchemaField[] {
  const fields = new Map<string, SchemaField>();
  for (const record of records.slice(0, RECORDS_LOOKED_AT)) {
    for (const [key, value] of Object.entries(record)) {
      const known = fields.get(key);
      // A later record replaces a sample only while that is null: null followed by 5 gives a
      // number with the sample 5. The field keeps its place in the order.
      if (known && (value === null || known.sampleValue !== null)) continue;
      fields.set(key, {
        key,
        label: humanizeFieldName(key),
        dataType: typeOf(value),
        sampleValue: typeof value === 'string' ? value.slice(0, LONGEST_SAMPLE) : value,
      });
    }
  }
  return [...fields.values()];
}

function typeOf(value: unknown): FieldType {
  if (typeof value === 'number' || typeof value === 'boolean') {
    return typeof value === 'number' ? 'number' : 'boolean';
  }
  if (value instanceof Date) return 'date';
  if (Array.isArray(value)) return 'array';
  if (typeof value === 'object' && value !== null) return 'object';
  // Null and undefined end here too, and count as strings.
  if (typeof value !== 'string') return 'string';
  // Databases give exact decimals, such as sums of money, as texts, and sheets "$1,234.50".
  const isAmount = /\D/.test(value) && readAmount(value) !== undefined;
  if (isAmount && !Number.isNaN(valueNumber(value))) return 'number';
  // Both tests are needed: "Marathon 5" fits the pattern, and only `toDate` turns it down.
  return DATE_START.test(value) && toDate(value) ? 'date' : 'string';
}
