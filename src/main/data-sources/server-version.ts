/*
 * Asks the server for its version through an ordinary one-row read and takes the first column;
 * where that gives no value, the driver's label stands in.
 */
import { driverFor } from './engines/drivers';
import type { ResolvedDatabaseConnection } from './resolved-connection';
import { readSql } from './run-sql';

/** The name and version that the server gives itself. */
export async function serverVersion(
  connection: ResolvedDatabaseConnection,
  signal?: AbortSignal,
): Promise<string> {
  const { versionQuery, label } = driverFor(connection.engine);
  const { rows, columns } = await readSql(connection, versionQuery, [], { maxRows: 1, signal });
  return String(rows[0]?.[columns[0] ?? ''] ?? label).trim();
}
