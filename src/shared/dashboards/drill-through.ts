import type { DashboardDefinition, WidgetAction } from '#shared/dashboards/definition';

/** The other dashboards that clicks in this one lead to, in the order in which they come up. */
export function drillThroughTargetIds({ id, widgets }: DashboardDefinition): string[] {
  const targets = widgets
    .flatMap(({ displayOptions, actions }) => [
      ...listOf(displayOptions.actions),
      ...actions,
      ...listOf(displayOptions.tableColumns).map((column) => column?.actionConfig),
    ])
    .filter(isDrillThrough)
    .map((action) => action.targetDashboardId);
  return [...new Set(targets)].filter((target) => target !== id);
}

/** Display options are stored as they were given, so that a list may be anything. */
const listOf = <Item>(items: readonly Item[] | undefined): readonly (Item | undefined)[] =>
  Array.isArray(items) ? items : [];

const isDrillThrough = (
  action: WidgetAction | undefined,
): action is WidgetAction & { targetDashboardId: string } =>
  action?.targetType === 'drill_through' &&
  Boolean(action.targetDashboardId) &&
  action.isReturnLink !== true;
