import type { DashboardWidget, WidgetDataSource } from '#shared/dashboards/definition';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { isStaticWidget } from '#shared/dashboards/widget-types';

import type { WidgetState } from './widget-queries';

/**
 * `{{ filters.region }}`, `{{ input.params.region }}` and `{{ filters["region"] }}`; `:region`,
 * `@region`, `$region` or `{region}` as statements and addresses have it.
 */
const PLACEHOLDER =
  /\{\{\s*(?:filters\.|input\.params\.|filters\[\\?["'])?([^{}]*?)(?:\\?["']\])?\s*\}\}|[:@$](\w+)|\{(\w+)\}/g;
/** Parts of a value that has several. */
const PARTS = ['', '.from', '.to', '.start', '.end', '.list'];

/** Whether the widget shows other data once the filter has another value. `result` is its last data. */
export function widgetUsesFilter(
  { filterBindings, query, dataSource }: DashboardWidget,
  key: string,
  result?: WidgetQueryResult,
): boolean {
  return (
    filterBindings.some(({ globalFilterKey }) => globalFilterKey === key) ||
    query.filters.some((filter) => filter.isDynamic && filter.dynamicFilterKey === key) ||
    takesUnasked(dataSource, key, result) ||
    // Such as `{{ filters.period.from }}`
    [...JSON.stringify(dataSource).matchAll(PLACEHOLDER)].some(([, ...names]) =>
      PARTS.some((part) => names.includes(key + part)),
    )
  );
}

/** Tasks are narrowed by their status, and tools get the filters that are named as their arguments. */
function takesUnasked(
  { sourceType, connectorId }: WidgetDataSource,
  key: string,
  result: WidgetQueryResult | undefined,
): boolean {
  if (sourceType === 'internal') return connectorId === 'tasks' && key === 'status';
  if (sourceType !== 'api' && sourceType !== 'mcp') return false;
  // Which arguments a tool has is not known before its first answer.
  return result === undefined || result.openArguments?.includes(key) === true;
}

/** Whether any widget shows other data once the filter has another value. */
export const isFilterInUse = (
  key: string,
  widgets: readonly DashboardWidget[],
  states: ReadonlyMap<string, WidgetState>,
): boolean =>
  widgets.some(
    (widget) =>
      !isStaticWidget(widget.type) && widgetUsesFilter(widget, key, states.get(widget.id)?.result),
  );
