import { columnNames } from '#shared/data-sources/collected-rows';
import { readJson } from '#shared/templates/documents/json-document';
import { csvEscapeField } from '#shared/templates/text-tools/escapes';
import { isRecord, plainText } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

/** Tables as CSV and as JSON. */

/** A quoted part with its closing quote, the rest of the field, and what ends it. */
const FIELDS = {
  ',': /(?:([^\S\n]*)"([^"]*(?:""[^"]*)*)("?))?([^,\n]*)(,|\n|$)/g,
  ';': /(?:([^\S\n]*)"([^"]*(?:""[^"]*)*)("?))?([^;\n]*)(;|\n|$)/g,
  '\t': /(?:( *)"([^"]*(?:""[^"]*)*)("?))?([^\t\n]*)(\t|\n|$)/g,
};
export type CsvSeparator = keyof typeof FIELDS;

/** Only at its start does a quote hold a field together: further on it is text, as in 5" or 6'2". */
export function parseCsv(text: string, separator: CsvSeparator = ','): string[][] {
  const rows: string[][] = [];
  let row: string[] = [];
  const lines = text.replaceAll('\r\n', '\n');
  for (const [, space = '', quoted, closing, rest = '', end] of lines.matchAll(FIELDS[separator])) {
    if (quoted !== undefined && !closing) {
      throw new Error('Malformed CSV: an unterminated quoted field.');
    }
    row.push(space + (quoted ?? '').replaceAll('""', '"') + rest);
    if (end === separator) continue;
    if (end || !isBlankRow(row)) rows.push(row);
    if (!end) break;
    row = [];
  }
  return rows;
}

const isBlankRow = (row: readonly string[]) => row.length === 1 && row[0] === '';

/** One object per row, with the fields of the header. */
export function csvToJson(text: string): string {
  const [header = [], ...rows] = parseCsv(text);
  const columns = columnNames(header.map((name, index) => name.trim() || `column${index + 1}`));
  const records = rows
    .filter((row) => !isBlankRow(row))
    .map((row) => {
      const fields = columns.map((column, index) => [column, row[index] ?? ''] as const);
      return Object.fromEntries(fields.filter(([column]) => !unsafeVariableKeys.has(column)));
    });
  return JSON.stringify(records, null, 2);
}

/** One row per object, with the fields of them all as columns. */
export function jsonToCsv(text: string): string {
  const value = readJson(text);
  const rows: unknown[] = Array.isArray(value) ? value : [value];
  if (rows.length === 0) return '';
  const columns = [...new Set(rows.filter(isRecord).flatMap(Object.keys))].filter(
    (column) => !unsafeVariableKeys.has(column),
  );
  if (columns.length === 0) {
    throw new Error('JSON must be an array (or object) of plain objects with at least one field.');
  }
  const cells = (row: unknown) =>
    columns.map((column) =>
      isRecord(row) && Object.hasOwn(row, column) ? formatCsvCell(row[column]) : '',
    );
  return [columns, ...rows.map(cells)].map((row) => row.map(csvEscapeField).join(',')).join('\r\n');
}

export function formatCsvCell(value: unknown): string {
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : plainText(value);
}
