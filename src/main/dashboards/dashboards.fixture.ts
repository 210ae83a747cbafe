import { afterEach } from 'vitest';

import type { DashboardDefinition, WidgetDataSource } from '#shared/dashboards/definition';
import { createDefaultDashboard } from '#shared/dashboards/new-dashboard';

import { useTemporaryDatabase } from '../database/database.fixture';
import { useWorkerPrograms } from '../workers/worker-programs.fixture';
import { dashboardService } from './dashboard-service';
import { stopComputing } from './queries/query-thread';

/**
 * Lets the tests of a file query widgets as windows do, and call the other `programs` that they name.
 * Gives the temporary data folder.
 */
export function useDashboards(programs: Readonly<Record<string, string>> = {}): string {
  const folder = useTemporaryDatabase();
  useWorkerPrograms(folder, {
    dashboards: './dashboards/entry.ts',
    sqlite: './sqlite/entry.ts',
    ...programs,
  });
  afterEach(stopComputing);
  return folder;
}

export const dashboard = (fields: Partial<DashboardDefinition> = {}): DashboardDefinition => ({
  ...createDefaultDashboard('Sales'),
  ...fields,
});

/** What a table shows that reads a source. */
export async function rowsOf(
  source: Partial<WidgetDataSource>,
  globalFilterValues: Readonly<Record<string, unknown>> = {},
): Promise<readonly unknown[]> {
  const result = await dashboardService.queryData(source, {}, 'table', { globalFilterValues });
  return result.type === 'scalar' ? [] : result.rows;
}
