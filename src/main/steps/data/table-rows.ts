import { lookupPath } from '#shared/expressions/lookup-path';
import { parseCsv } from '#shared/templates/text-tools/csv';
import { isRecord, type JsonRecord, plainText } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

import { coerceValue } from '../../step-kit/input-values';

/** The rows of any data: a list, an object that holds one, or the text of a table. */
export function tableFromValue(given: unknown): JsonRecord[] {
  const value = typeof given === 'string' ? coerceValue(given) : given;
  if (typeof value === 'string') return csvRows(value);
  if (Array.isArray(value)) {
    return value.map((item) => (typeof item === 'object' && item ? item : { value: item }));
  }
  if (!isRecord(value)) return [];
  const list = Object.values(value).find(Array.isArray);
  return list
    ? tableFromValue(list)
    : Object.entries(value).map(([key, field]) => ({ key, value: field }));
}

function csvRows(text: string): JsonRecord[] {
  const [header = [], ...rows] = parseCsv(text.trim())
    .map((row) => row.map((cell) => cell.trim()))
    .filter((row) => row.length > 1 || row[0]);
  const columns = header.map((name, index) => name || `col${index + 1}`);
  return rows.map((row) =>
    Object.fromEntries(
      columns
        .map((column, index) => [column, row[index] ?? ''] as const)
        .filter(([column]) => !unsafeVariableKeys.has(column)),
    ),
  );
}

/** What a search or a sort reads of a row. */
export const cellText = (row: JsonRecord, path: string): string => {
  const value = lookupPath(row, path);
  return isRecord(value) ? JSON.stringify(value) : plainText(value);
};

const BY_WORDS = new Intl.Collator(undefined, { numeric: true });

/** By number when there is nothing but numbers in the column; else "item2" comes before "item10". */
export function sortRows(
  rows: readonly JsonRecord[],
  path: string,
  order: 'asc' | 'desc',
): JsonRecord[] {
  const cells = rows.map((row) => ({ row, text: cellText(row, path).trim() }));
  const isNumeric = cells.every(({ text }) => Number.isFinite(Number(text)));
  const compare = isNumeric
    ? (one: string, other: string) =>
        Number(Boolean(one)) - Number(Boolean(other)) || Number(one) - Number(other)
    : BY_WORDS.compare;
  const sign = order === 'desc' ? -1 : 1;
  return cells.toSorted((one, other) => sign * compare(one.text, other.text)).map(({ row }) => row);
}
