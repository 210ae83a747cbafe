import { readAmount } from '#shared/text/grouped-number';

/** A flat record from any source: a row of a table, an answer of an API, an entry of a file. */
export type DataRecord = Readonly<Record<string, unknown>>;

/**
 * The key that a field name means in a record: the name itself, or else the only key that equals it
 * in lower case. A dot is part of the name.
 */
export function resolveRecordFieldKey(record: unknown, field: unknown): string | undefined {
  if (!isRecord(record) || typeof field !== 'string' || !field) return undefined;
  if (Object.hasOwn(record, field)) return field;
  const name = field.toLowerCase();
  const keys = Object.keys(record).filter((key) => key.toLowerCase() === name);
  return keys.length === 1 ? keys[0] : undefined;
}

export function recordFieldValue(record: unknown, field: unknown): unknown {
  const key = resolveRecordFieldKey(record, field);
  return key !== undefined && isRecord(record) ? record[key] : undefined;
}

export const isRecord = (value: unknown): value is DataRecord =>
  typeof value === 'object' && value !== null;

/** The entries of a list that have fields. Definitions come from outside, where a list may be anything. */
export const recordsOf = <Item>(list: readonly Item[] | null | undefined): readonly Item[] =>
  Array.isArray(list) ? list.filter((entry): boolean => isRecord(entry)) : [];

export const isBlank = (value: unknown): boolean =>
  value === undefined || value === null || value === '';

/** The value as text; a missing one is empty. */
export function valueText(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? '' : value.toISOString();
  if (Array.isArray(value)) return value.map(valueText).join(',');
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

/** The value as a number; NaN when it is none. */
export function valueNumber(value: unknown): number {
  if (typeof value === 'string') return textNumber(value.trim());
  return typeof value === 'object' || value === undefined ? Number.NaN : Number(value);
}

function textNumber(text: string): number {
  const number = text ? Number(text) : Number.NaN;
  // "10.100.200.100" is an address in a network.
  return Number.isNaN(number) && !/^[\d.]*$/.test(text) ? (readAmount(text) ?? number) : number;
}

/** A record of these fields. Any name can be one, because none of them is assigned. */
export const toRecord = (fields: readonly string[], values: readonly unknown[]): DataRecord =>
  Object.fromEntries(fields.map((field, position) => [field, values[position]]));
