/*
 * Leads from a clicked point back to a record with the fields of the query. A cell of a grid
 * carries its place as indexes into the axis values, while other points are found by the text of
 * their category.
 */
import type { SeriesResult } from '#shared/dashboards/query-result';
import { type DataRecord, toRecord, valueText } from '#shared/dashboards/record-value';

/** What was clicked in a chart. */
export interface ChartPoint {
  readonly name?: string;
  readonly seriesName?: string;
  readonly value?: unknown;
}

/** The record that a point of a chart stands for. */
export function pointToRow(
  { dimensions, rows, metadata }: SeriesResult,
  { name = '', seriesName, value }: ChartPoint,
): DataRecord {
  // Without dimensions the field is called "category", the same fallback that `shares` uses.
  const [first = 'category', second] = dimensions;
  if (second !== undefined && Array.isArray(value) && metadata?.xValues) {
    const [x, y, amount] = value;
    return toRecord(
      [first, second, 'value'],
      [metadata.xValues[Number(x)], metadata.yValues?.[Number(y)], amount],
    );
  }
  // The first row of the category is taken whatever its series, so the split field is overwritten
  // below with the series that was clicked. A name that no row has still gives a record with that
  // name.
  const row = rows.find((candidate) => valueText(candidate[first]) === name);
  const split = metadata?.splitBy;
  return {
    ...row,
    ...toRecord([first], [name]),
    ...(split && seriesName !== undefined ? toRecord([split], [seriesName]) : {}),
  };
}
