import type { DashboardDefinition, WidgetDataSource } from '#shared/dashboards/definition';

// Headers may hold keys, which no model gets to see.

/** The dashboard as a model may see it. */
export function withoutHeaders(dashboard: DashboardDefinition): DashboardDefinition {
  const hide = <Item extends { readonly dataSource?: WidgetDataSource }>(item: Item): Item =>
    item.dataSource
      ? { ...item, dataSource: { ...item.dataSource, requestHeaders: undefined } }
      : item;
  return {
    ...dashboard,
    widgets: dashboard.widgets.map(hide),
    globalFilters: dashboard.globalFilters.map(hide),
  };
}

/** Headers belong to the server that they were given for: a source that moves to another loses them. */
export function withHeadersOf(
  source: WidgetDataSource,
  before: WidgetDataSource | undefined,
): WidgetDataSource {
  const { requestHeaders, requestUrl } = before ?? {};
  return requestHeaders && serverOf(source.requestUrl) === serverOf(requestUrl)
    ? { ...source, requestHeaders }
    : source;
}

const serverOf = (address = ''): string => /^\w+:\/+[^/?#\\]*/.exec(address.trim())?.[0] ?? address;
