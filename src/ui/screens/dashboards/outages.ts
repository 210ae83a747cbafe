import { needsPermission, type WidgetState } from './widget-queries';

/** One cause that keeps several widgets from their data. */
export interface Outage {
  readonly error: string;
  readonly errorCode: string | undefined;
  readonly widgetIds: readonly string[];
}

/** Those of before stay while their widgets try again, so that nothing below them moves. */
export function outagesOf(
  widgetIds: readonly string[],
  states: ReadonlyMap<string, WidgetState>,
  before: readonly Outage[] = [],
): readonly Outage[] {
  const failed = widgetIds.filter((id) => {
    const state = states.get(id);
    return state?.error && !needsPermission(state);
  });
  const now = [...Map.groupBy(failed, (id) => states.get(id)?.error ?? '')]
    .filter(([, ids]) => ids.length > 1)
    .map(([error, ids]) => ({
      error,
      errorCode: states.get(ids[0] ?? '')?.errorCode,
      widgetIds: ids,
    }));
  const loading = new Set(widgetIds.filter((id) => states.get(id)?.loading));
  const underWay = before.filter(
    ({ error, widgetIds: ids }) =>
      !now.some((outage) => outage.error === error) && ids.some((id) => loading.has(id)),
  );
  return [...underWay, ...now];
}
