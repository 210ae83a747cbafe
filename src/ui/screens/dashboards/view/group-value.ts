import type { DashboardWidget } from '#shared/dashboards/definition';
import { UNKNOWN } from '#shared/dashboards/dimensions';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { recordFieldValue, valueText } from '#shared/dashboards/record-value';

/**
 * Whether records hold what a click has chosen. A month, a range of numbers, "Other" and "Unknown"
 * name groups: no record would equal them.
 */
export function standsForOneValue(
  { query }: DashboardWidget,
  result: WidgetQueryResult | undefined,
  field: string,
  chosen: unknown,
): boolean {
  if (result?.type !== 'series') return true;
  const dimension = query.dimensionFields.find(
    ({ alias, field: source }) => alias === field || source === field,
  );
  if (dimension?.dateBucket || dimension?.binSize) return false;
  const text = valueText(chosen);
  if (text === UNKNOWN) return false;
  return (
    text !== 'Other' || result.rows.some((row) => valueText(recordFieldValue(row, field)) === text)
  );
}
