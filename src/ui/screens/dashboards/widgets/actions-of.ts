import type { DashboardWidget, WidgetAction } from '#shared/dashboards/definition';
import { recordsOf } from '#shared/dashboards/record-value';

/** What clicks in a widget do. An empty list in its display options switches them off. */
export const actionsOf = ({ displayOptions, actions }: DashboardWidget): readonly WidgetAction[] =>
  recordsOf(displayOptions.actions ?? actions);

/** What a click on a point of a chart does. */
export const pointAction = (widget: DashboardWidget): WidgetAction | undefined =>
  actionsOf(widget).find(({ trigger }) => trigger === 'on_click' || trigger === 'on_row_click');
