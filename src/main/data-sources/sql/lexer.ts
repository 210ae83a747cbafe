import type { DatabaseEngine } from '#shared/records/data-source';

/**
 * A stretch of a statement. Comments, texts and quoted names are protected: nothing in them is ever a
 * keyword, a placeholder or the end of a statement.
 */
export interface SqlPart {
  readonly text: string;
  readonly start: number;
  readonly isProtected: boolean;
}

/** Finds a protected part that begins at a position, and tells where it ends. */
type Region = (sql: string, at: number) => number | undefined;

/** A pattern that matches wherever its opening does: what is never closed protects all that follows. */
function region(pattern: RegExp): Region {
  const sticky = new RegExp(pattern, 'y');
  return (sql, at) => {
    sticky.lastIndex = at;
    return sticky.test(sql) ? sticky.lastIndex : undefined;
  };
}

const LINE_COMMENT = region(/--[^\n]*\n?/);
const BLOCK_COMMENT = region(/\/\*[^]*?(?:\*\/|$)/);
const TEXT = region(/'(?:[^']+|'')*'?/);
const DOUBLE_QUOTED = region(/"(?:[^"]+|"")*"?/);
const BACKTICKED = region(/`(?:[^`]+|``)*`?/);

const NESTED_COMMENT: Region = (sql, at) => {
  if (!sql.startsWith('/*', at)) return undefined;
  let depth = 0;
  const edge = /\/\*|\*\//g;
  edge.lastIndex = at;
  for (let match = edge.exec(sql); match; match = edge.exec(sql)) {
    depth += match[0] === '/*' ? 1 : -1;
    if (depth === 0) return edge.lastIndex;
  }
  return sql.length;
};

/** How each engine itself reads a statement: what it takes for a comment, we must not take for SQL. */
const REGIONS: Readonly<Record<DatabaseEngine, readonly Region[]>> = {
  postgres: [
    region(/--[^\n\r]*[\n\r]?/),
    NESTED_COMMENT,
    // `$` may also stand inside a name: `a$x$` opens nothing.
    region(/(?<![\w$\x80-\uffff])\$((?:[A-Za-z_\x80-\uffff][\w\x80-\uffff]*)?)\$[^]*?(?:\$\1\$|$)/),
    region(/(?<![\w$\x80-\uffff])[eE]'(?:[^'\\]+|''|\\[^])*'?/),
    TEXT,
    DOUBLE_QUOTED,
  ],
  mysql: [
    // Two hyphens need a blank after them: `3--1` is a sum.
    region(/--(?=[\0-\x20]|$)[^\n]*\n?/),
    region(/#[^\n]*\n?/),
    // The server runs what stands in `/*! … */`.
    region(/\/\*(?!M?!)[^]*?(?:\*\/|$)/),
    region(/'(?:[^'\\]+|''|\\[^])*'?/),
    region(/"(?:[^"\\]+|""|\\[^])*"?/),
    BACKTICKED,
  ],
  oracle: [
    LINE_COMMENT,
    BLOCK_COMMENT,
    region(
      /(?<![\w$#\x80-\uffff])[nN]?[qQ]'(?:\[[^]*?(?:\]'|$)|\([^]*?(?:\)'|$)|\{[^]*?(?:\}'|$)|<[^]*?(?:>'|$)|([^])[^]*?(?:\1'|$))/,
    ),
    TEXT,
    DOUBLE_QUOTED,
  ],
  mssql: [LINE_COMMENT, NESTED_COMMENT, region(/\[(?:[^\]]+|\]\])*\]?/), TEXT, DOUBLE_QUOTED],
  sqlite: [LINE_COMMENT, BLOCK_COMMENT, region(/\[[^\]]*\]?/), TEXT, DOUBLE_QUOTED, BACKTICKED],
};

/** Any protected part begins with one of these. */
const OPENING = /[-/#$eEnNqQ'"`[]/g;

/** Cuts a statement into its parts, in order and without a gap. */
export function sqlParts(engine: DatabaseEngine, sql: string): SqlPart[] {
  const parts: SqlPart[] = [];
  const add = (start: number, end: number, isProtected: boolean) => {
    if (end > start) parts.push({ text: sql.slice(start, end), start, isProtected });
  };
  let done = 0;
  OPENING.lastIndex = 0;
  for (let match = OPENING.exec(sql); match; match = OPENING.exec(sql)) {
    const { index } = match;
    const end = REGIONS[engine].reduce<number | undefined>(
      (found, find) => found ?? find(sql, index),
      undefined,
    );
    if (end === undefined) continue;
    add(done, index, false);
    add(index, end, true);
    done = OPENING.lastIndex = end;
  }
  add(done, sql.length, false);
  return parts;
}

/** The statement with blanks for all that is protected. Positions and line breaks stay. */
export const executableSqlMask = (engine: DatabaseEngine, sql: string): string =>
  sqlParts(engine, sql)
    .map(({ text, isProtected }) => (isProtected ? text.replace(/[^\r\n]/g, ' ') : text))
    .join('');

/** A statement without the semicolons after it. */
export const withoutEnd = (sql: string): string => sql.trim().replace(/[;\s]+$/, '');

/** Engines differ in whether a lone carriage return ends a comment, so nobody gets one. */
export const withPlainLines = (sql: string): string => sql.replace(/\r\n?/g, '\n');
