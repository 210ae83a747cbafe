import { humanizeFieldName } from '#shared/dashboards/field-name';
import type { FieldType, SchemaField } from '#shared/dashboards/query-calls';
import type { DataRecord } from '#shared/dashboards/record-value';

const RECORDS_LOOKED_AT = 5;
const LONGEST_SAMPLE = 500;
/** "2027-01-02", "1/2/2027", "Sat, 02 Jan 2027": the language also takes "auth-service-1" for one. */
const DATE_START =
  /^\d{1,4}[-/]\d|^(?:sun|mon|tue|wed|thu|fri|sat|jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]{0,6}[,.]? .*\d/i;

/** The fields of the first records, each as the first record shows it that has a value there. */
export function describeFields(records: readonly DataRecord[]): SchemaField[] {
  const fields = new Map<string, SchemaField>();
  for (const record of records.slice(0, RECORDS_LOOKED_AT)) {
    for (const [key, value] of Object.entries(record)) {
      const known = fields.get(key);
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
  if (typeof value !== 'string') return 'string';
  // Databases give exact decimals, such as sums of money, as texts.
  if (/^-?\d+\.\d+$/.test(value)) return 'number';
  return DATE_START.test(value) && !Number.isNaN(Date.parse(value)) ? 'date' : 'string';
}
