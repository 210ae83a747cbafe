import type { DatabaseTable } from '#shared/records/data-source';

import type { ResolvedDatabaseConnection } from './resolved-connection';

/** The user's own tables and views, with their columns. */
export async function introspectTables(
  connection: ResolvedDatabaseConnection,
  _signal?: AbortSignal,
): Promise<DatabaseTable[]> {
  throw new Error(`Cannot list tables for engine "${connection.engine}".`);
}
