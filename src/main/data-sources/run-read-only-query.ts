import type { DatabaseEngine, DatabaseQueryResult } from '#shared/records/data-source';
import { messageOf } from '#shared/errors';

import { createLogger } from '../core/logger';
import { isQueryInterruption } from './interruptions';
import type { ResolvedDatabaseConnection } from './resolved-connection';
import { readSql, type ReadOptions } from './run-sql';
import { withPlainLines } from './sql/lexer';
import type { CompiledSql } from './sql/named-parameters';
import { assertReadOnlyQuery } from './sql/read-only-check';

/**
 * The values for a statement's markers, in order. Who does not know the engine gives a function that
 * makes statement and values once it is known.
 */
export type QueryValues =
  readonly unknown[] | ((engine: DatabaseEngine, sql: string) => CompiledSql);

const log = createLogger('data-sources');

/** Runs a statement that somebody wrote: it may be one SELECT or WITH, and nothing else. */
export async function runReadOnlyQuery(
  connection: ResolvedDatabaseConnection,
  sql: string,
  values: QueryValues = [],
  options: ReadOptions = {},
): Promise<DatabaseQueryResult> {
  const { engine } = connection;
  const text = withPlainLines(sql);
  const query = typeof values === 'function' ? values(engine, text) : { sql: text, params: values };
  assertReadOnlyQuery(query.sql, engine);
  try {
    return await readSql(connection, query.sql, query.params, options);
  } catch (error) {
    if (isQueryInterruption(error)) throw error;
    const message = messageOf(error);
    if (/cannot find (?:module|package)/i.test(message)) {
      log.error('Database driver missing', { engine, message });
      throw new Error(`The ${engine} driver is not installed in this build.`, { cause: error });
    }
    throw new Error(message, { cause: error });
  }
}
