import {
  type FormatResult,
  margin,
  NOTHING_TO_READ,
  written,
} from '#shared/templates/documents/format-result';

/** Lays SQL out with one clause per line. Reads no grammar, so it takes every dialect. */

/**
 * In the order in which they are placed: a clause of several words comes before the clause that it
 * ends with, so that it stays whole.
 */
const SQL_CLAUSES = [
  'SELECT',
  'FROM',
  'WHERE',
  'GROUP BY',
  'ORDER BY',
  'HAVING',
  'LIMIT',
  'OFFSET',
  'INSERT INTO',
  'VALUES',
  'UPDATE',
  'SET',
  'DELETE FROM',
  'UNION ALL',
  'UNION',
  'INNER JOIN',
  'LEFT OUTER JOIN',
  'RIGHT OUTER JOIN',
  'FULL OUTER JOIN',
  'LEFT JOIN',
  'RIGHT JOIN',
  'FULL JOIN',
  'CROSS JOIN',
  'JOIN',
  'ON',
  'AND',
  'OR',
];

const CLAUSES = SQL_CLAUSES.map((clause) => ({
  clause,
  pattern: new RegExp(
    // The end of a longer join is no clause of its own.
    (clause === 'JOIN' ? '(?<!\\b(?:INNER|OUTER|LEFT|RIGHT|FULL|CROSS))' : '') +
      `\\s+${clause.replaceAll(' ', '\\s+')}\\s+`,
    'gi',
  ),
}));

const STARTS_WITH_CLAUSE = new RegExp(`^(?:${SQL_CLAUSES.join('|')})\\b`, 'i');

export function formatSql(text: string, indent = 2): FormatResult {
  if (!text.trim()) return { ok: false, error: NOTHING_TO_READ, format: 'sql' };
  return written('sql', () => layOut(text, indent));
}

function layOut(text: string, indent: number): string {
  const literals: string[] = [];
  let sql = '';
  for (const { literal, code } of splitLiterals(text)) {
    sql += code;
    if (literal) sql += `\0${literals.push(literal) - 1}\0`;
  }
  sql = sql
    .replace(/(\0(\d+)\0)?\s+/g, (_, mark = '', number?: string) => {
      const isLineComment = literals[Number(number)]?.startsWith('--');
      return mark + (isLineComment ? '\n' : ' ');
    })
    .trim();
  for (const { clause, pattern } of CLAUSES) sql = sql.replace(pattern, `\n${clause} `);
  return sql
    .split('\n')
    .map((line) => line.trim())
    .map((line, index) => {
      const isFlush = index === 0 || STARTS_WITH_CLAUSE.test(line);
      return isFlush ? line : margin(indent, 1) + line;
    })
    .join('\n')
    .replace(/\0(\d+)\0/g, (mark, number) => literals[Number(number)] ?? mark);
}

/** Where a literal ends that begins with these characters; -1 when it is never closed. */
const LITERAL_ENDS = new Map<string, (text: string, start: number) => number>([
  ["'", (text, start) => endOfQuoted(text, start, "'")],
  ['"', (text, start) => endOfQuoted(text, start, '"')],
  ['--', (text, start) => start + text.slice(start).search(/\r?\n|$/)],
  ['/*', (text, start) => endOf('*/', text, start + 2)],
]);

function endOf(mark: string, text: string, start: number): number {
  const at = text.indexOf(mark, start);
  return at < 0 ? -1 : at + mark.length;
}

/** A doubled quote stands for one in the text. */
function endOfQuoted(text: string, start: number, quote: string): number {
  let end = endOf(quote, text, start + 1);
  while (text[end] === quote) end = endOf(quote, text, end + 1);
  return end;
}

/** Cuts the text behind each literal. One that is never closed is code like the rest. */
function* splitLiterals(text: string): Generator<{ code: string; literal?: string }> {
  const unclosed = new Set<string>();
  const openings = /'|"|--|\/\*/g;
  let cut = 0;
  for (let opening = openings.exec(text); opening; opening = openings.exec(text)) {
    const [mark] = opening;
    const end = unclosed.has(mark) ? -1 : (LITERAL_ENDS.get(mark)?.(text, opening.index) ?? -1);
    if (end < 0) {
      unclosed.add(mark);
    } else {
      yield { code: text.slice(cut, opening.index), literal: text.slice(opening.index, end) };
      cut = openings.lastIndex = end;
    }
  }
  yield { code: text.slice(cut) };
}
