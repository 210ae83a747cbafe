import type { DashboardDefinition, DashboardWidget } from '#shared/dashboards/definition';
import { resolveRecordFieldKey, toRecord } from '#shared/dashboards/record-value';
import { messageOf } from '#shared/errors';

import { readSqlSource } from '../sources/sql-source';

export interface WidgetProblem {
  readonly text: string;
  /** The widget shows something, but not of all records. */
  readonly isPartial?: boolean;
}

/**
 * Runs the statement of a widget, without values of the dashboard's filters, and says why the widget
 * could not show its result, or only a part of it.
 */
export async function widgetProblem(
  { dataSource, query }: DashboardWidget,
  { globalFilters }: DashboardDefinition,
  signal?: AbortSignal,
): Promise<WidgetProblem | undefined> {
  const sql = dataSource.sqlQuery?.trim();
  if (!sql) return { text: 'It has no sqlQuery.' };
  if (sql.includes('{{') && globalFilters.length === 0) {
    return { text: 'The dashboard has no filter that gives {{ }} a value.' };
  }
  const fields = [...query.metricFields, ...query.dimensionFields].map(({ field }) => field);
  try {
    const { columns = [], rowLimit } = await readSqlSource(dataSource, {
      filterValues: {},
      signal,
      isProbe: fields.length === 0,
    });
    const record = toRecord(columns, columns);
    const missing = fields.filter(
      (field) => field && field !== '*' && !resolveRecordFieldKey(record, field),
    );
    if (missing.length > 0) {
      const text = `The query returns ${columns.join(', ')}, but the widget uses ${missing.join(', ')}.`;
      return { text };
    }
    if (rowLimit === undefined || fields.length === 0) return undefined;
    const text = `The query returns more than ${rowLimit} rows, and the widget sees no more of them. Sum, count and group in the SELECT, and let the widget take its columns.`;
    return { text, isPartial: true };
  } catch (error) {
    signal?.throwIfAborted();
    return { text: messageOf(error) };
  }
}
