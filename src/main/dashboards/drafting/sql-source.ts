import type { DashboardWidget, WidgetDataSource } from '#shared/dashboards/definition';
import { isStaticWidget } from '#shared/dashboards/widget-types';
import { quoteDatabaseIdentifier } from '#shared/data-sources/identifiers';
import type { DatabaseConnection } from '#shared/records/data-source';
import { databaseConnectorId } from '#shared/steps/database/database-connector';

import { databaseSourceService } from '../../data-sources/database-source-service';
import type { PreparedData } from './prepared-data';

/** How a widget reads a saved connection. Its statement is its own. */
export function sqlSourceOf({ id, name }: DatabaseConnection) {
  const connector = databaseConnectorId(id);
  return {
    sourceType: 'sql',
    connectorId: connector,
    connectorName: name,
    connectionId: connector,
    operation: 'query',
    parameters: {},
  } satisfies WidgetDataSource;
}

export const hasData = ({ type }: DashboardWidget): boolean => !isStaticWidget(type);

/** Nothing for a name that no statement may hold. */
export function quoted({ connection }: PreparedData, name: string): string | undefined {
  try {
    return quoteDatabaseIdentifier(connection.engine, name);
  } catch {
    return undefined;
  }
}

/** The first value of each row; none when the statement fails. */
export async function readValues(
  { connection }: PreparedData,
  sql: string,
  maxRows: number,
  signal: AbortSignal | undefined,
): Promise<readonly unknown[]> {
  const options = { maxRows, ...(signal && { signal }) };
  try {
    const { rows } = await databaseSourceService.query(connection.id, sql, [], options);
    return rows.map((row) => Object.values(row)[0]);
  } catch {
    signal?.throwIfAborted();
    return [];
  }
}
