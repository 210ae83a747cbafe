/*
 * Reduces a filled template to the plain shapes that the preview draws: rows of cells for a table,
 * titles with bullets for slides. Text that begins like JSON and can be parsed becomes a table of
 * its records, and other text is read as CSV. Unfinished input still gives a result, as the
 * preview follows the typing.
 */
import { renderedText } from '#shared/templates/rendered-text';
import { parseCsv } from '#shared/templates/text-tools/csv';
import { isRecord, parseJson } from '#shared/workflow/json-value';

const SAMPLE_TABLE = 'Name,Value\nCustomer,Layla Haddad\nAmount,12,450 SAR';

/** The filled template as the rows of a table. */
export function tablePreview(filled: string): string[][] {
  const text = filled.trim() || SAMPLE_TABLE;
  // JSON that does not parse gives undefined and is shown as CSV rows instead. A single object
  // counts as a list of one record.
  const data = /^[[{]/.test(text) ? parseJson(text) : undefined;
  return data === undefined ? csvRows(text) : jsonRows(Array.isArray(data) ? data : [data]);
}

/**
 * A row of one empty cell, such as a blank line, is dropped, while `,` has two cells and stays.
 */
const csvRows = (text: string): string[][] =>
  csvCells(text)
    .filter((row) => row.length > 1 || row[0] !== '')
    .map((row) => row.map((cell) => cell.trim()));

function csvCells(text: string): string[][] {
  try {
    return parseCsv(text);
  } catch {
    // Somebody is still writing what stands in quotes.
    return text.split(/\r?\n/).map((line) => line.split(','));
  }
}

function jsonRows(records: readonly unknown[]): string[][] {
  // Collects the keys of all records in order of first appearance: `[{"a":1},{"b":2}]` gives the
  // columns a and b. `Object` turns null into an empty object, on which `Object.keys` does not
  // throw.
  const columns = [...new Set(records.flatMap((record) => Object.keys(Object(record))))];
  const rows = records.map((record) =>
    columns.map((column) => renderedText(isRecord(record) ? record[column] : undefined)),
  );
  return [columns, ...rows];
}

/** A, B … Z, AA, as sheets name their columns. */
export function columnLetter(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26));
  // There is no letter for zero, hence the `- 1`: 25 is Z, 26 is A followed by A, and 702 is AAA.
  return index < 26 ? letter : columnLetter(Math.floor(index / 26) - 1) + letter;
}

export interface Slide {
  readonly title: string;
  readonly bullets: readonly string[];
}

const MOST_BULLETS = 5;

export const slidesOf = (filled: string): Slide[] =>
  filled.split(/\r?\n---\r?\n/).map((part, index) => {
    const lines = part
      .split(/\r?\n/)
      .map((line) => line.trim())
      .filter((line) => line !== '' && line !== '---');
    // The first line with `#` is the title even if it is not on top; without one the first line
    // serves. An empty part has neither and is named by its position, such as `Slide 2`.
    const heading = lines.find((line) => line.startsWith('#')) ?? lines[0];
    return {
      title: heading?.replace(/^#+\s*/, '').trim() || `Slide ${index + 1}`,
      bullets: lines
        .filter((line) => line !== heading)
        .map((line) => line.replace(/^[-*+]\s*/, ''))
        .slice(0, MOST_BULLETS),
    };
  });
