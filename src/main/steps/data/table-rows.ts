import { columnNames } from '#shared/data-sources/collected-rows';
import { lookupPath } from '#shared/expressions/lookup-path';
import { type CsvSeparator, parseCsv } from '#shared/templates/text-tools/csv';
import { isRecord, type JsonRecord, plainText } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

import { coerceValue, rowsOfAnswer } from '../../step-kit/input-values';
import { columnReading } from './column-order';

/** Lists that services send along with the one that was asked for. */
const BESIDE_THE_DATA = new Set(['errors', 'warnings', 'links', 'included']);

/** The rows of any data: a list, an object that holds one, or the text of a table. */
export function tableFromValue(given: unknown): JsonRecord[] {
  const value = rowsOfAnswer(typeof given === 'string' ? coerceValue(given) : given);
  if (typeof value === 'string') return csvRows(value);
  if (Array.isArray(value)) {
    return value.map((item) => (typeof item === 'object' && item ? item : { value: item }));
  }
  if (!isRecord(value)) return [];
  const lists = Object.entries(value).filter(([, field]) => Array.isArray(field));
  const [, list] = lists.find(([key]) => !BESIDE_THE_DATA.has(key.toLowerCase())) ?? lists[0] ?? [];
  return list
    ? tableFromValue(list)
    : Object.entries(value).map(([key, field]) => ({ key, value: field }));
}

function csvRows(text: string): JsonRecord[] {
  const table = text.trimEnd().replace(/^[\uFEFF\r\n]+/, '');
  const [header = [], ...rows] = parseCsv(table, separatorOf(table))
    .map((row) => row.map((cell) => cell.trim()))
    .filter((row) => row.length > 1 || row[0]);
  const width = rows.reduce((most, row) => Math.max(most, row.length), header.length);
  const names = Array.from({ length: width }, (_, index) => header[index] || `col${index + 1}`);
  const columns = columnNames(names);
  return rows.map((row) => {
    // A row such as "17,1234,50" may have more cells than the header: what they hold is not left out.
    const count = Math.max(header.length, row.findLastIndex(Boolean) + 1);
    return Object.fromEntries(
      columns
        .slice(0, count)
        .map((column, index) => [column, row[index] ?? ''] as const)
        .filter(([column]) => !unsafeVariableKeys.has(column)),
    );
  });
}

/** The one that divides the first line into the most cells. */
function separatorOf(table: string): CsvSeparator {
  const [line = ''] = table
    .slice(0, 10_000)
    .replace(/"[^"]*"/g, '')
    .split('\n');
  const count = (separator: CsvSeparator) => line.split(separator).length;
  return ([';', '\t'] as const).reduce<CsvSeparator>(
    (best, other) => (count(other) > count(best) ? other : best),
    ',',
  );
}

/** What a search or a sort reads of a row. */
export const cellText = (row: JsonRecord, path: string): string => {
  const value = lookupPath(row, path);
  return isRecord(value) ? JSON.stringify(value) : plainText(value);
};

const BY_WORDS = new Intl.Collator(undefined, { numeric: true });

/**
 * By number, amount or day when the column can be read as nothing else; else "item2" comes before
 * "item10".
 */
export function sortRows(
  rows: readonly JsonRecord[],
  path: string,
  order: 'asc' | 'desc',
): JsonRecord[] {
  const cells = rows.map((row) => ({ row, text: cellText(row, path).trim() }));
  const isNumeric = cells.every(({ text }) => Number.isFinite(Number(text)));
  const read = isNumeric ? Number : columnReading(cells.map(({ text }) => text));
  const compare = read
    ? (one: string, other: string) =>
        Number(Boolean(one)) - Number(Boolean(other)) || (read(one) ?? 0) - (read(other) ?? 0)
    : BY_WORDS.compare;
  const sign = order === 'desc' ? -1 : 1;
  return cells.toSorted((one, other) => sign * compare(one.text, other.text)).map(({ row }) => row);
}
