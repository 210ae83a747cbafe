import type { DatabaseEngine } from '#shared/records/data-source';

import { sqlParts } from './lexer';

/** A statement with the engine's own markers, and their values in order. */
export interface CompiledSql {
  readonly sql: string;
  readonly params: readonly unknown[];
}

const MARKERS: Readonly<Record<DatabaseEngine, (index: number) => string>> = {
  postgres: (index) => `$${index}`,
  mysql: () => '?',
  oracle: (index) => `:${index}`,
  mssql: (index) => `@p${index}`,
  sqlite: () => '?',
};

/** What stands in a statement for its value number `index`, counted from 1. */
export const marker = (engine: DatabaseEngine, index: number): string => MARKERS[engine](index);

/** `a::text` and `:=` hold no placeholder. */
const PLACEHOLDER = /(?<!:):([A-Za-z_]\w*)(\s+IS\s+(?:NOT\s+)?NULL\b)?/gi;

/**
 * Puts markers in place of `:name`. Every placeholder needs a value and every value a placeholder,
 * unless `strict` is false: then what has no partner stays as it is.
 */
export function compileNamedSql(
  engine: DatabaseEngine,
  sql: string,
  parameters: Readonly<Record<string, unknown>>,
  { strict = true } = {},
): CompiledSql {
  const params: unknown[] = [];
  const used = new Set<string>();
  const compiled = sqlParts(engine, sql).map(({ text, isProtected }) =>
    isProtected
      ? text
      : text.replace(PLACEHOLDER, (placeholder, name: string, nullTest = '') => {
          if (!Object.hasOwn(parameters, name)) {
            if (!strict) return placeholder;
            throw new Error(
              `Custom SQL requires parameter ":${name}". Add "${name}" to the parameters object.`,
            );
          }
          used.add(name);
          // PostgreSQL refuses to ask whether a value is null before it knows its type.
          const type = nullTest && engine === 'postgres' ? '::text' : '';
          return marker(engine, params.push(parameters[name])) + type + nullTest;
        }),
  );
  const unused = Object.keys(parameters).filter((name) => !used.has(name));
  if (strict && unused.length > 0) {
    const names = unused.map((name) => `:${name}`).join(', ');
    throw new Error(`Custom SQL parameter${unused.length > 1 ? 's' : ''} not used: ${names}.`);
  }
  return { sql: compiled.join(''), params };
}
