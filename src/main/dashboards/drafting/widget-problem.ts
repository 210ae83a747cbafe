import type { DashboardWidget } from '#shared/dashboards/definition';
import { resolveRecordFieldKey, toRecord } from '#shared/dashboards/record-value';
import { messageOf } from '#shared/errors';

import { databaseSourceService } from '../../data-sources/database-source-service';

const PROBE_ROWS = 25;

/** Runs the statement of a widget, and says why the widget could not show its result. */
export async function widgetProblem(
  { dataSource, query }: DashboardWidget,
  connectionId: string,
  signal?: AbortSignal,
): Promise<string | undefined> {
  const sql = dataSource.sqlQuery?.trim();
  if (!sql) return 'It has no sqlQuery.';
  try {
    const options = { maxRows: PROBE_ROWS, ...(signal && { signal }) };
    const { columns } = await databaseSourceService.query(connectionId, sql, [], options);
    const record = toRecord(columns, columns);
    const missing = [...query.metricFields, ...query.dimensionFields]
      .map(({ field }) => field)
      .filter((field) => field && field !== '*' && !resolveRecordFieldKey(record, field));
    if (missing.length === 0) return undefined;
    return `The query returns ${columns.join(', ')}, but the widget uses ${missing.join(', ')}.`;
  } catch (error) {
    signal?.throwIfAborted();
    return messageOf(error);
  }
}
