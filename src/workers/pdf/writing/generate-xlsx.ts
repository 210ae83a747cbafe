import { printableText } from '#node/printable-text';
import type { DocumentSource } from '#shared/worker-calls/document';
import { parseExactJson } from '#shared/workflow/json-value';

import { textOf } from './source-text';

/** Null leaves a cell empty: formulas would count an empty text as filled. */
type Cell = string | number | boolean | null;
type Row = readonly Cell[];

/** What one cell can hold. */
const LONGEST_CELL = 32_767;

export async function generateXlsx(source: DocumentSource): Promise<Buffer> {
  const { default: excel } = await import('exceljs');
  const workbook = new excel.Workbook();
  const sheet = workbook.addWorksheet(sheetName(source.title));
  const rows = source.sourceFormat === 'json' ? jsonRows(source) : textRows(textOf(source));
  const [heading = []] = rows;
  const decimals = heading.map((_, column) => decimalsOf(rows.slice(1).map((row) => row[column])));
  for (const [column, count] of decimals.entries()) {
    if (count) sheet.getColumn(column + 1).numFmt = `0.${'0'.repeat(count)}`;
  }
  const numbered = (row: Row) =>
    row.map((cell, column) => (decimals[column] && cell !== null ? Number(cell) : cell));
  sheet.addRows(cutLongCells(heading));
  for (const row of rows.slice(1)) sheet.addRows(cutLongCells(numbered(row)));
  return Buffer.from(await workbook.xlsx.writeBuffer());
}

/** An amount as databases give it, so that no digit is lost. "1.250" may be a thousand and more. */
const DECIMAL = /^-?\d+\.(\d\d|\d{4,20})$/;

function decimalsIn(cell: Cell): number {
  const decimals = (typeof cell === 'string' && DECIMAL.exec(cell)?.[1]?.length) || 0;
  return decimals && Number(cell).toFixed(decimals) === cell ? decimals : 0;
}

/**
 * How many decimals all texts of a column have, such as "12.50" and "7.00". They become numbers,
 * which an office can add up, and look the same.
 */
function decimalsOf(cells: readonly (Cell | undefined)[]): number {
  const counts = new Set(
    cells.filter((cell) => cell !== null && cell !== undefined).map(decimalsIn),
  );
  const [count = 0] = counts;
  return counts.size === 1 ? count : 0;
}

/** An office refuses some characters and names. */
function sheetName(title = ''): string {
  const name = printableText(title)
    .replace(/[\\/?*:[\]]/g, ' ')
    .replace(/^[\s']+/, '')
    .slice(0, 31)
    .replace(/[\s'\ud800-\udbff]+$/, '');
  return !name || name.toLowerCase() === 'history' ? 'Sheet1' : name;
}

/** The rest of a text that is too long for its cell goes on in the row below. */
function cutLongCells(row: Row): Row[] {
  const columns = row.map((cell) => (typeof cell === 'string' ? piecesOf(cell) : [cell]));
  const height = Math.max(1, ...columns.map(({ length }) => length));
  return Array.from({ length: height }, (_, part) => columns.map((pieces) => pieces[part] ?? null));
}

/** No piece ends in the middle of a character. */
const piecesOf = (text: string): readonly string[] =>
  printableText(text).match(new RegExp(`[^]{1,${LONGEST_CELL}}(?![\\udc00-\\udfff])`, 'g')) ?? [];

/** A table of Markdown loses its outer bars and the line below its head. */
function textRows(text: string): Row[] {
  const rows = text
    .split(/\r?\n/)
    .filter((line) => !/^[\s|:-]+$/.test(line))
    .map((line) => {
      if (!line.includes('|')) return [line];
      const cells = line.split('|').map((cell) => cell.trim());
      return cells.slice(cells[0] ? 0 : 1, cells.at(-1) ? undefined : -1);
    });
  return rows.length > 0 ? rows : [['']];
}

/** A list of records becomes a table with a column for each of their fields. */
function jsonRows({ content }: DocumentSource): Row[] {
  const value = parseExactJson(content);
  if (value === undefined) return [[content]];
  if (typeof value !== 'object' || value === null) {
    return [[value === null ? null : String(value)]];
  }
  if (!Array.isArray(value) || !value.every((item) => typeof item === 'object' && item !== null)) {
    const members = Object.entries(value).map(([key, member]) => [key, cellValue(member)]);
    return [['Key', 'Value'], ...members];
  }
  const records = value.map((item: object) => new Map<string, unknown>(Object.entries(item)));
  const fields = [...new Set(records.flatMap((record) => [...record.keys()]))];
  return [fields, ...records.map((record) => fields.map((field) => cellValue(record.get(field))))];
}

/** Offices round whole numbers from here on, and ids with them. */
const LARGEST_NUMBER = 1e15;

function cellValue(value: unknown): Cell {
  if (Number.isInteger(value) && Math.abs(Number(value)) >= LARGEST_NUMBER) return String(value);
  if (typeof value === 'boolean' || Number.isFinite(value)) return value as boolean | number;
  if (value === undefined || value === null) return null;
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}
