import type { DashboardDefinition } from '#shared/dashboards/definition';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';
import { recordOf } from '#shared/workflow/json-value';

import { withHeadersOf } from './request-headers';

/** The dashboard with what a model changed. What the model does not mention of a widget stays. */
export function readRefined(answer: unknown, current: DashboardDefinition): DashboardDefinition {
  const given = recordOf(answer);
  const widgetsBefore = new Map(current.widgets.map((widget) => [widget.id, widget]));
  const filtersBefore = new Map(current.globalFilters.map((filter) => [filter.id, filter]));
  const refined = normalizeDashboard({
    ...current,
    ...given,
    id: current.id,
    createdAt: current.createdAt,
    widgets: withOwnWidgetIds(given.widgets).map((widget) => ({
      ...widgetsBefore.get(String(widget.id)),
      ...widget,
    })),
  });
  return {
    ...refined,
    widgets: refined.widgets.map((widget) => ({
      ...widget,
      dataSource: withHeadersOf(widget.dataSource, widgetsBefore.get(widget.id)?.dataSource),
    })),
    globalFilters: refined.globalFilters.map((filter) =>
      filter.dataSource
        ? {
            ...filter,
            dataSource: withHeadersOf(filter.dataSource, filtersBefore.get(filter.id)?.dataSource),
          }
        : filter,
    ),
  };
}

/** The widgets of an answer. Models copy widgets with their ids: each copy gets one of its own. */
export function withOwnWidgetIds(widgets: unknown): Readonly<Record<string, unknown>>[] {
  const taken = new Set<unknown>();
  return (Array.isArray(widgets) ? widgets : []).map((item: unknown) => {
    const widget = recordOf(item);
    const isCopy = taken.has(widget.id);
    taken.add(widget.id);
    return isCopy ? { ...widget, id: undefined } : widget;
  });
}
