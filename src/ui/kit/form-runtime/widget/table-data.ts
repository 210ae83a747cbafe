import { parseCsv } from '#shared/templates/text-tools/csv';
import { type JsonRecord, isRecord, parseJson } from '#shared/workflow/json-value';

export interface TableData {
  readonly columns: readonly string[];
  readonly rows: readonly JsonRecord[];
  readonly totalRows: number;
}

/** A value as a table: a list of records, one record, JSON, or a text with a row in each line. */
export function parseTableData(value: unknown): TableData {
  if (!value) return tableOf([]);
  if (Array.isArray(value)) {
    return tableOf(value.map((row: unknown) => (isRecord(row) ? row : { value: row })));
  }
  if (isRecord(value)) return tableOf([value]);
  if (typeof value !== 'string') return tableOf([{ value }]);
  const text = value.trim();
  const parsed = /^[[{]/.test(text) ? parseJson(text) : undefined;
  return parsed === undefined ? delimitedTable(text) : parseTableData(parsed);
}

const tableOf = (rows: readonly JsonRecord[]): TableData => ({
  columns: [...new Set(rows.flatMap(Object.keys))],
  rows,
  totalRows: rows.length,
});

function delimitedTable(text: string): TableData {
  const [header, ...lines] = text.split(/\r?\n/).filter((line) => line.trim() !== '');
  if (header === undefined) return tableOf([]);
  // Spreadsheets copy their cells with tabs between them.
  const delimiter = header.includes('\t') ? '\t' : ',';
  const columns = splitDelimitedLine(header, delimiter);
  const rows = lines.map((line) => {
    const cells = splitDelimitedLine(line, delimiter);
    return Object.fromEntries(columns.map((column, index) => [column, cells[index] ?? '']));
  });
  return { columns: [...new Set(columns)], rows, totalRows: rows.length };
}

function splitDelimitedLine(line: string, delimiter: string): string[] {
  if (delimiter === ',') {
    try {
      return (parseCsv(line)[0] ?? []).map((cell) => cell.trim());
    } catch {
      // A quote that never ends is a part of the text.
    }
  }
  return line.split(delimiter).map((cell) => cell.trim());
}
