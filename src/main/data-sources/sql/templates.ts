import type { DatabaseEngine } from '#shared/records/data-source';

import { sqlParts } from './lexer';

/** What a `{{ template }}` of a dashboard stands for. */
export type SqlTemplateValue =
  | { readonly kind: 'value'; readonly value: unknown }
  | { readonly kind: 'list'; readonly values: readonly unknown[] };

type Resolve = (token: string) => SqlTemplateValue;

const PARAMETER_PREFIX = '__orvane_t';
const TEMPLATE = /\{\{\s*([^{}]*?)\s*\}\}/;
const SAFE_NAME = /^[A-Za-z_][\w$ .-]*$/;

/**
 * Puts `:name` placeholders in place of `{{ }}` templates, and gives their values: none of them gets
 * into the statement as text, but for the names of columns and tables, which are checked.
 */
export function compileSqlTemplates(
  engine: DatabaseEngine,
  sql: string,
  resolve: Resolve,
): { sql: string; parameters: Record<string, unknown> } {
  const parameters: Record<string, unknown> = {};
  if (!sql.includes('{{')) return { sql, parameters };
  let count = 0;
  const bind = (value: unknown): string => {
    const name = `${PARAMETER_PREFIX}${++count}`;
    parameters[name] = value;
    return `:${name}`;
  };
  const bindTemplate = (token: string): string => {
    const value = resolve(token);
    if (value.kind === 'value') return bind(executableTemplateValue(value.value));
    // An empty list would leave its brackets empty.
    return (value.values.length > 0 ? value.values : ['']).map(bind).join(', ');
  };

  let compiled = '';
  let done = 0;
  for (const { start, end, isProtected } of runsOf(engine, sql)) {
    if (end <= done) continue;
    done = Math.max(done, start);
    if (isProtected) {
      compiled += compileProtected(engine, sql.slice(done, end), resolve, bind);
      done = end;
      continue;
    }
    while (done < end) {
      const open = sql.indexOf('{{', done);
      if (open === -1 || open >= end) {
        compiled += sql.slice(done, end);
        done = end;
        break;
      }
      compiled += sql.slice(done, open);
      // A template may hold quotes, which then belong to it.
      const template = new RegExp(TEMPLATE, 'y');
      template.lastIndex = open;
      const match = template.exec(sql);
      compiled += match ? bindTemplate(match[1] ?? '') : '{';
      done = match ? template.lastIndex : open + 1;
    }
  }
  return { sql: compiled, parameters };
}

/** The parts of a statement, with neighbours of one kind as one. */
function runsOf(engine: DatabaseEngine, sql: string) {
  const runs: { start: number; end: number; isProtected: boolean }[] = [];
  for (const { start, text, isProtected } of sqlParts(engine, sql)) {
    const last = runs.at(-1);
    const end = start + text.length;
    if (last?.isProtected === isProtected) last.end = end;
    else runs.push({ start, end, isProtected });
  }
  return runs;
}

function compileProtected(
  engine: DatabaseEngine,
  run: string,
  resolve: Resolve,
  bind: (value: unknown) => string,
): string {
  if (!run.includes('{{')) return run;
  const fill = (text: string, check = (value: string) => value) =>
    text.replace(new RegExp(TEMPLATE, 'g'), (_, token: string) => check(textOf(resolve(token))));
  const [first = ''] = run;
  if (first === "'" || (engine === 'mysql' && first === '"')) {
    const [literal = ''] = sqlParts(engine, run).map(({ text }) => text);
    const rest = run.slice(literal.length);
    if (rest.includes('{{')) {
      throw new Error(
        "A dashboard filter template sits in quoted text the SQL reader could not place. Put each template inside its own '…' string.",
      );
    }
    const content = literal.slice(1, literal.endsWith(first) ? -1 : undefined);
    return bind(fill(unescaped(engine, content, first))) + rest;
  }
  if (/^(?:--|\/\*|#)/.test(run)) return run.replace(new RegExp(TEMPLATE, 'g'), '');
  if (/^["[`]/.test(run)) return fill(run, assertSafeName);
  throw new Error(
    "Dashboard filter templates cannot be used inside dollar-quoted or q-quoted text. Use a plain '…' string.",
  );
}

/** What a quoted text means to the engine. */
function unescaped(engine: DatabaseEngine, content: string, quote: string): string {
  if (engine !== 'mysql') return content.replaceAll(quote + quote, quote);
  const named: Readonly<Record<string, string>> = { n: '\n', t: '\t', r: '\r', b: '\b', 0: '\0' };
  return content.replace(/(['"])\1|\\([^])/g, (pair, doubled?: string, escaped?: string) => {
    if (doubled) return doubled === quote ? quote : pair;
    // `\%` and `\_` stay for LIKE.
    return escaped === '%' || escaped === '_' ? pair : (named[escaped ?? ''] ?? escaped ?? '');
  });
}

function assertSafeName(value: string): string {
  if (SAFE_NAME.test(value)) return value;
  throw new Error(
    `The filter value "${value}" cannot be used as a column or table name. Use letters, digits and underscores only.`,
  );
}

function textOf(template: SqlTemplateValue): string {
  const value = template.kind === 'list' ? template.values : template.value;
  return Array.isArray(value) ? joined(value) : String(value ?? '');
}

const joined = (values: readonly unknown[]): string =>
  values.map((value) => String(value ?? '')).join(',');

/** A number as text. "007" is a code, which as a number would be another one. */
const NUMBER = /^-?(?:0|[1-9]\d*)(?:\.\d+)?$/;

/** A template's value as it is bound outside of quotes: text that is a number counts as one. */
export function executableTemplateValue(raw: unknown): unknown {
  if (raw == null || raw === '') return null;
  if (typeof raw === 'boolean') return raw ? 1 : 0;
  if (typeof raw === 'string') {
    // Longer ones would be rounded. As texts, databases take them for what they are.
    const isExact = Math.abs(Number(raw)) <= Number.MAX_SAFE_INTEGER;
    return NUMBER.test(raw.trim()) && isExact ? Number(raw) : raw;
  }
  // A list from which nothing is chosen restricts nothing.
  if (Array.isArray(raw)) return raw.length > 0 ? joined(raw) : null;
  if (raw instanceof Date) return raw.toISOString();
  return typeof raw === 'object' ? JSON.stringify(raw) : raw;
}
