import type { DatabaseEngine, DatabaseTable } from '#shared/records/data-source';

const QUOTES: Readonly<Record<DatabaseEngine, readonly [open: string, close: string]>> = {
  postgres: ['"', '"'],
  mysql: ['`', '`'],
  oracle: ['"', '"'],
  mssql: ['[', ']'],
  sqlite: ['"', '"'],
};

/** In any language: the quotes make all letters safe. */
const NAME = /^[\p{L}_][\p{L}\p{M}\p{N}_$#]{0,127}$/u;

/** Quotes a name, or a schema and a name, for a statement. No name that passes can hold a quote. */
export function quoteDatabaseIdentifier(engine: DatabaseEngine, value: string): string {
  const parts = value.split('.');
  if (parts.length > 2 || !parts.every((part) => NAME.test(part))) {
    throw new Error(`Invalid database identifier "${value}".`);
  }
  const [open, close] = QUOTES[engine];
  return parts.map((part) => `${open}${part}${close}`).join('.');
}

/** Tables of other schemas than the usual one are found only with it. */
export const qualifiedName = ({ schema, table }: DatabaseTable): string =>
  schema ? `${schema}.${table}` : table;
