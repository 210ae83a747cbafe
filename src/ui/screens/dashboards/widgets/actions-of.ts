import type { DashboardWidget, WidgetAction } from '#shared/dashboards/definition';
import { recordsOf } from '#shared/dashboards/record-value';

/** What clicks in a widget do. An empty list in its display options switches them off. */
export const actionsOf = ({ displayOptions, actions }: DashboardWidget): readonly WidgetAction[] =>
  recordsOf(displayOptions.actions ?? actions);
