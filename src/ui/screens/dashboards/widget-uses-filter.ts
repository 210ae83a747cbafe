import type { DashboardWidget, WidgetDataSource } from '#shared/dashboards/definition';
import { isBlank } from '#shared/dashboards/record-value';

/** `{{ filters.region }}`, and `:region` or `{region}` as statements and addresses have it. */
const PLACEHOLDER = /\{\{\s*(?:filters\.)?([^{}]*?)\s*\}\}|:(\w+)|\{(\w+)\}/g;
/** Parts of a value that has several. */
const PARTS = ['', '.from', '.to', '.start', '.end', '.list'];

/** Whether the widget shows other data once the filter has another value. */
export function widgetUsesFilter(
  { filterBindings, query, dataSource }: DashboardWidget,
  key: string,
): boolean {
  return (
    filterBindings.some(({ globalFilterKey }) => globalFilterKey === key) ||
    query.filters.some((filter) => filter.isDynamic && filter.dynamicFilterKey === key) ||
    takesUnasked(dataSource, key) ||
    // Such as `{{ filters.period.from }}`
    [...JSON.stringify(dataSource).matchAll(PLACEHOLDER)].some(([, ...names]) =>
      PARTS.some((part) => names.includes(key + part)),
    )
  );
}

/** Tasks are narrowed by their status, and tools get the filters that are named as their arguments. */
function takesUnasked(
  { sourceType, connectorId, parameters }: WidgetDataSource,
  key: string,
): boolean {
  if (sourceType === 'internal') return connectorId === 'tasks' && key === 'status';
  return (sourceType === 'api' || sourceType === 'mcp') && isBlank(parameters[key]);
}
