import type { WidgetAction } from '#shared/dashboards/definition';

type Trigger = NonNullable<WidgetAction['trigger']>;

/** Opens another dashboard with values for its filters, such as `{{ row.assignee }}`. */
export const drillTo = (
  id: string,
  targetDashboardId: string,
  label: string,
  drillParameters: Readonly<Record<string, string>> = {},
  trigger: Trigger = 'on_row_click',
): WidgetAction => ({
  id,
  trigger,
  label,
  targetType: 'drill_through',
  targetDashboardId,
  drillParameters,
});

/** Filters this dashboard by a field of what was clicked. */
export const crossFilter = (
  id: string,
  targetFilterKey: string,
  sourceFieldKey: string,
  trigger: Trigger = 'on_click',
): WidgetAction => ({
  id,
  trigger,
  label: 'Filter',
  targetType: 'cross_filter',
  targetFilterKey,
  sourceFieldKey,
});

/** Opens an address in the browser. */
export const openUrl = (
  id: string,
  url: string,
  label: string,
  trigger: Trigger = 'on_row_click',
  variant = 'secondary',
): WidgetAction => ({
  id,
  trigger,
  label,
  targetType: 'open_url',
  url,
  openInNewWindow: true,
  variant,
});

/** A button on each row that shows all of its record. */
export const inspect = (id: string, label = 'Inspect'): WidgetAction => ({
  id,
  trigger: 'on_row_button',
  label,
  targetType: 'view_payload',
  variant: 'ghost',
});

/** A button that opens another dashboard as it is. */
export const button = (
  id: string,
  label: string,
  targetDashboardId: string,
  variant = 'secondary',
  icon?: string,
): WidgetAction => ({
  id,
  trigger: 'on_click',
  label,
  targetType: 'drill_through',
  targetDashboardId,
  drillParameters: {},
  variant,
  ...(icon && { icon }),
});
