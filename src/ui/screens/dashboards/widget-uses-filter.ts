import type { DashboardWidget } from '#shared/dashboards/definition';

const PLACEHOLDER = /\{\{\s*(?:filters\.)?([^{}]*?)\s*\}\}/g;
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
    // Such as `{{ filters.period.from }}`
    [...JSON.stringify(dataSource).matchAll(PLACEHOLDER)].some(([, name]) =>
      PARTS.some((part) => name === key + part),
    )
  );
}
