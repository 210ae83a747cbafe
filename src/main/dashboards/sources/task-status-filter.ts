/*
 * Narrows the query of a widget that reads tasks to the statuses chosen in the dashboard, and
 * returns other queries unchanged.
 */
import type { WidgetDataSource, WidgetQuery } from '#shared/dashboards/definition';
import type { GlobalFilterValues } from '#shared/dashboards/filters';
import { valueText } from '#shared/dashboards/record-value';

/** A dashboard's filter with the key "status" holds for every widget that reads tasks. */
export function withTaskStatus(
  { sourceType, connectorId }: WidgetDataSource,
  query: WidgetQuery,
  { status }: GlobalFilterValues,
): WidgetQuery {
  if (sourceType !== 'internal' || connectorId !== 'tasks') return query;
  // A list and a text with commas come to the same: "open, done" gives OPEN and DONE.
  const chosen = (Array.isArray(status) ? status.map(valueText) : valueText(status).split(','))
    .map((one) => one.trim().toUpperCase())
    .filter(Boolean);
  if (chosen.length === 0 || chosen.includes('ALL')) return query;
  // The widget's own filters stay, and the query passed in is not changed.
  return {
    ...query,
    filters: [...query.filters, { field: 'status', operator: 'in', value: chosen }],
  };
}
