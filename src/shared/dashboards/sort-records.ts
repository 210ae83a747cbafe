import type { SortSpec } from '#shared/dashboards/definition';
import { isBlank, recordFieldValue, valueNumber, valueText } from '#shared/dashboards/record-value';

/** The records in the order of one field, as numbers or else as texts; those without it go last. */
export function sortRecords<Item extends object>(
  records: readonly Item[],
  { field, direction }: SortSpec,
): Item[] {
  const sign = direction === 'desc' ? -1 : 1;
  return records
    .map((record) => ({ record, value: recordFieldValue(record, field) }))
    .sort((a, b) => {
      const blanksLast = Number(isBlank(a.value)) - Number(isBlank(b.value));
      return blanksLast || sign * compareValues(a.value, b.value);
    })
    .map(({ record }) => record);
}

function compareValues(a: unknown, b: unknown): number {
  const difference = valueNumber(a) - valueNumber(b);
  return Number.isNaN(difference) ? valueText(a).localeCompare(valueText(b)) : difference;
}
