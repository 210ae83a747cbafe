import { renderedText } from '#shared/templates/rendered-text';
import { csvEscapeField } from '#shared/templates/text-tools/escapes';
import type { ValuePlace } from '#shared/templates/value-places';

/** Characters that no text contains. */
const START = '\uFDD0';
const END = '\uFDD1';

/** Whoever uses these writes commas and quotes on purpose. */
const WRITES_CELLS: ReadonlySet<string | undefined> = new Set(['csvEscape', 'join']);

/** A table: marks where each value begins and ends, for `csvCells`. */
export const inCsv = (): ValuePlace => ({
  text: (written) => written,
  value(value, helper) {
    const text = renderedText(value);
    return WRITES_CELLS.has(helper) ? text : START + text.replace(MARKS, '') + END;
  },
});

const MARKS = /[\uFDD0\uFDD1]/g;
/** A value with its marks, a character that ends or quotes a cell, or what stands between them. */
const PIECES = /\uFDD0[^\uFDD1]*\uFDD1|\r?\n|[",]|[^\uFDD0",\r\n]+|\r/g;

/**
 * The rendered table without marks. A value that is one cell of several stays one, whatever is in it.
 * A value that has a line for itself may be a whole table, and stays as it is.
 */
export function csvCells(marked: string): string {
  let table = '';
  let row: string[] = [''];
  let isQuoted = false;
  const endRow = (lineEnd: string) => {
    table += (row.length > 1 ? row.map(oneCell) : row).join(',').replace(MARKS, '') + lineEnd;
    row = [''];
  };
  for (const [piece] of marked.matchAll(PIECES)) {
    const isValue = piece.startsWith(START);
    if (piece === '"') isQuoted = !isQuoted;
    if (!isQuoted && piece === ',') row.push('');
    else if (!isQuoted && /^\r?\n$/.test(piece)) endRow(piece);
    else row[row.length - 1] += isValue && isQuoted ? piece.replaceAll('"', '""') : piece;
  }
  endRow('');
  return table;
}

const ONE_VALUE = /^\s*\uFDD0([^\uFDD0\uFDD1]*)\uFDD1\s*$/;
const IS_QUOTED = /^"(?:[^"]|"")*"$/;

function oneCell(cell: string): string {
  const value = ONE_VALUE.exec(cell)?.[1];
  if (value === undefined || IS_QUOTED.test(value)) return cell;
  const escaped = csvEscapeField(value);
  return escaped === value ? cell : escaped;
}
