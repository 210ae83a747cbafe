import type { TableColumn, WidgetDisplayOptions } from '#shared/dashboards/definition';
import type { RecordsResult } from '#shared/dashboards/query-result';
import {
  type DataRecord,
  recordFieldValue,
  recordsOf,
  valueText,
} from '#shared/dashboards/record-value';
import { sortRecords } from '#shared/dashboards/sort-records';

export interface TableSort {
  readonly key: string;
  readonly direction: 'asc' | 'desc';
}

/** All fields of the records. Numbers stand below each other. */
export function automaticColumns(records: RecordsResult | undefined): TableColumn[] {
  const { columns = [], rows = [] } = records ?? {};
  const holdsNumbers = (key: string) => {
    const values = rows.map((row) => row[key]).filter((value) => value != null && value !== '');
    return values.length > 0 && values.every((value) => typeof value === 'number');
  };
  return columns.map((key) => ({ key, align: holdsNumbers(key) ? 'right' : 'left' }));
}

/** A column sorts up, then down, then no more. */
export function nextSort(sort: TableSort | undefined, key: string): TableSort | undefined {
  if (sort?.key !== key) return { key, direction: 'asc' };
  return sort.direction === 'asc' ? { key, direction: 'desc' } : undefined;
}

/** The records that hold the text in any field, shown or not, in the order that was asked for. */
export function findRows(
  rows: readonly DataRecord[],
  search: string,
  sort: TableSort | undefined,
): readonly DataRecord[] {
  const wanted = search.trim().toLowerCase();
  const found = wanted
    ? rows.filter((row) =>
        Object.values(row).some((value) => valueText(value).toLowerCase().includes(wanted)),
      )
    : rows;
  return sort ? sortRecords(found, { field: sort.key, direction: sort.direction }) : found;
}

const asPercent = (value: unknown) => Number(valueText(value).replace('%', ''));

/** The progress columns that hold parts of one, such as 0.25, and not percentages. */
export function ratioColumns(
  rows: readonly DataRecord[],
  { tableColumns }: WidgetDisplayOptions,
): ReadonlySet<string> {
  const isRatio = (key: string) => {
    const numbers = rows
      .map((row) => asPercent(recordFieldValue(row, key)))
      .filter(Number.isFinite);
    return (
      numbers.every((number) => number >= 0 && number <= 1) &&
      numbers.some((number) => number > 0 && number < 1)
    );
  };
  const keys = recordsOf(tableColumns)
    .filter(({ type }) => type === 'progress_bar')
    .map(({ key }) => key);
  return new Set(keys.filter(isRatio));
}

/** How far a value is, in percent with one decimal. */
export function percentOf(value: unknown, isRatio: boolean): number {
  const number = asPercent(value);
  if (!Number.isFinite(number)) return 0;
  const percent = isRatio && !valueText(value).includes('%') ? number * 100 : number;
  return Math.round(percent * 10) / 10;
}
