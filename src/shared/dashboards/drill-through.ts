import type { DashboardDefinition, WidgetAction } from '#shared/dashboards/definition';
import { recordsOf } from '#shared/dashboards/record-value';

/** The other dashboards that clicks in this one lead to, in the order in which they come up. */
export function drillThroughTargetIds({ id, widgets }: DashboardDefinition): string[] {
  const targets = widgets
    .flatMap(({ displayOptions, actions }) => [
      ...recordsOf(displayOptions.actions),
      ...actions,
      ...recordsOf(displayOptions.tableColumns).map(({ actionConfig }) => actionConfig),
    ])
    .filter(isDrillThrough)
    .map((action) => action.targetDashboardId);
  return [...new Set(targets)].filter((target) => target !== id);
}

const isDrillThrough = (
  action: WidgetAction | undefined,
): action is WidgetAction & { targetDashboardId: string } =>
  action?.targetType === 'drill_through' &&
  Boolean(action.targetDashboardId) &&
  action.isReturnLink !== true;
