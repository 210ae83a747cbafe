/*
 * Recognises a table by its header and the separator row below it, then reads rows until a line
 * without cells or the header of another table.
 */
import { renderInline } from './inline-markdown';

/**
 * Needs at least one dash, of any width from U+2010 to U+2015: "–|–" passes, "| |" doesn't.
 */
const SEPARATOR_ROW = /^(?=.*[-\u2010-\u2015])[\s|:\-\u2010-\u2015]+$/;
const hasCells = (line: string | undefined): line is string => /(?<!\\)\|/.test(line ?? '');

export const beginsTable = (lines: readonly string[], index: number): boolean =>
  hasCells(lines[index]) && SEPARATOR_ROW.test(lines[index + 1] ?? '');

/** The table whose header is the given line, and the line after it. */
export function renderTable(
  lines: readonly string[],
  start: number,
): { html: string; next: number } {
  const header = cellsOf(lines[start] ?? '');
  const rows: string[] = [];
  let next = start + 2;
  for (let index = next; index < lines.length; index++) {
    const line = lines[index] ?? '';
    if (!line.trim()) continue;
    if (!hasCells(line) || beginsTable(lines, index)) break;
    // The header sets the width: under two columns, a third cell is dropped and a missing one
    // stays empty.
    const cells = cellsOf(line);
    rows.push(
      row(
        'td',
        header.map((_, column) => cells[column] ?? ''),
      ),
    );
    // Moves only past rows, so blank lines behind the table are left to the caller.
    next = index + 1;
  }
  const body = rows.length > 0 ? `<tbody>${rows.join('')}</tbody>` : '';
  return { html: `<table><thead>${row('th', header)}</thead>${body}</table>`, next };
}

const row = (tag: 'th' | 'td', cells: readonly string[]): string =>
  `<tr>${cells.map((cell) => `<${tag}>${renderInline(cell)}</${tag}>`).join('')}</tr>`;

function cellsOf(line: string): string[] {
  const cells = line.trim().split(/(?<!\\)\|/);
  // Outer pipes leave an empty text at either end: "| a | b |" splits into four parts.
  if (cells[0] === '') cells.shift();
  if (cells.at(-1) === '') cells.pop();
  return cells.map((cell) => cell.replaceAll('\\|', '|').trim());
}
