import type { DashboardWidget, WidgetAction } from '#shared/dashboards/definition';
import { recordsOf } from '#shared/dashboards/record-value';

/** What clicks in a widget do. An empty list in its display options switches them off. */
export const actionsOf = ({ displayOptions, actions }: DashboardWidget): readonly WidgetAction[] =>
  recordsOf(displayOptions.actions ?? actions);

/** What a click on a point of a chart does. */
export const pointAction = (widget: DashboardWidget): WidgetAction | undefined =>
  actionsOf(widget).find(({ trigger }) => trigger === 'on_click' || trigger === 'on_row_click');

const LOOKS = new Map([
  ['primary', 'qx-button-primary'],
  ['ghost', 'qx-button-ghost'],
  ['success', 'qx-button-success'],
  ['danger', 'qx-button-danger'],
]);

/** The class of an action's button. Those without a style stay quiet: a table has one in each row. */
export const buttonLook = ({ variant = '' }: WidgetAction): string => LOOKS.get(variant) ?? '';
