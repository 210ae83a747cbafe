import { columnReader, type ReadValue } from '#shared/dashboards/column-reader';
import type { SortSpec } from '#shared/dashboards/definition';
import { toDate } from '#shared/dashboards/date-value';
import { isBlank, recordFieldValue, valueNumber, valueText } from '#shared/dashboards/record-value';

const COLLATOR = new Intl.Collator();

interface Entry<Item> {
  readonly record: Item;
  readonly value: unknown;
  readonly isBlank: boolean;
  readonly number: number;
}

/**
 * The records in the order of one field, as numbers, as written days or else as texts; those without it
 * go last. Where only the first `count` are wanted, many records take far less time.
 */
export function sortRecords<Item extends object>(
  records: readonly Item[],
  { field, direction }: SortSpec,
  count = records.length,
): Item[] {
  const values = records.map((record) => recordFieldValue(record, field));
  const read = columnReader(values) ?? (areWrittenDays(values) ? timeOf : undefined);
  if (read) return sortBy(read, records, { field, direction }, count);
  const sign = direction === 'desc' ? -1 : 1;
  const compare = (a: Entry<Item>, b: Entry<Item>) =>
    Number(a.isBlank) - Number(b.isBlank) || sign * compareValues(a, b);
  let first: Entry<Item>[] = [];
  let last: Entry<Item> | undefined;
  for (const record of records) {
    const value = recordFieldValue(record, field);
    const entry = { record, value, isBlank: isBlank(value), number: valueNumber(value) };
    if (last && compare(entry, last) >= 0) continue;
    first.push(entry);
    if (first.length < 2 * count) continue;
    first = first.sort(compare).slice(0, count);
    last = first.at(-1);
  }
  return first
    .sort(compare)
    .slice(0, count)
    .map(({ record }) => record);
}

/** Whether no order of texts fits, as with "31.12.2026" and "02.01.2027". */
function areWrittenDays(values: readonly unknown[]): boolean {
  const isDay = (value: unknown) =>
    typeof value === 'string' &&
    !/^\s*\d{4}-/.test(value) &&
    Number.isNaN(valueNumber(value)) &&
    toDate(value) !== undefined;
  return !values.every(isBlank) && values.every((value) => isBlank(value) || isDay(value));
}

const timeOf: ReadValue = (value) => toDate(value)?.getTime() ?? value;

/** Dates can be written in many ways that no order of texts fits, such as "Sat, 02 Jan 2027". */
export const sortByTime: typeof sortRecords = (records, sort, count) =>
  sortBy(timeOf, records, sort, count);

const sortBy = <Item extends object>(
  read: ReadValue,
  records: readonly Item[],
  { field, direction }: SortSpec,
  count?: number,
): Item[] =>
  sortRecords(
    records.map((record) => ({ record, value: read(recordFieldValue(record, field)) })),
    { field: 'value', direction },
    count,
  ).map(({ record }) => record);

function compareValues<Item>(a: Entry<Item>, b: Entry<Item>): number {
  const difference = a.number - b.number;
  if (!Number.isNaN(difference)) return difference;
  return COLLATOR.compare(valueText(a.value), valueText(b.value));
}
