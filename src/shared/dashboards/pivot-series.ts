import { type MetricField, PRESET_LIMIT, type WidgetQuery } from '#shared/dashboards/definition';
import { dimensionKey, limitGroups, orderDimensionValues } from '#shared/dashboards/dimensions';
import { aggregateMetric } from '#shared/dashboards/metrics';
import type { SeriesResult } from '#shared/dashboards/query-result';
import { type DataRecord, toRecord, valueNumber } from '#shared/dashboards/record-value';

/** In a larger matrix, cells without records are left out: they could fill the memory. */
const LARGEST_FULL_MATRIX = 100_000;

/**
 * One metric over two dimensions: a heatmap gets a row for each of its cells, every other widget a row
 * for each value of the first dimension, with a column for each value of the second.
 */
export function pivotSeries(
  records: readonly DataRecord[],
  query: WidgetQuery,
  widgetType: string,
): SeriesResult {
  const isHeatmap = widgetType === 'heatmap';
  const [x, y] = query.dimensionFields;
  const xName = x?.alias || x?.field || '';
  const yField = y?.alias || y?.field || '';
  // A date may be grouped twice, such as by hour and by weekday.
  const yName = yField === xName ? `${yField} (2)` : yField;
  const metric: MetricField = query.metricFields[0] ?? { field: 'id', aggregation: 'count' };

  const placed = records.map((record) => ({
    record,
    xKey: dimensionKey(record, x),
    yKey: dimensionKey(record, y),
  }));
  const byX = Map.groupBy(placed, ({ xKey }) => xKey);
  const allX = orderDimensionValues([...byX.keys()], x);
  const xValues = isHeatmap ? allX : limitGroups(allX, query.limit, x);
  const yValues = orderDimensionValues([...new Set(placed.map(({ yKey }) => yKey))], y);
  const isFull = xValues.length * yValues.length <= LARGEST_FULL_MATRIX;
  const matrix = xValues.map((xValue) => {
    const byY = Map.groupBy(byX.get(xValue) ?? [], ({ yKey }) => yKey);
    const cells = (isFull ? yValues : [...byY.keys()]).map((yValue) => {
      const members = byY.get(yValue)?.map(({ record }) => record);
      return {
        yValue,
        value: members && (valueNumber(aggregateMetric(members, metric, 'count')) || 0),
      };
    });
    return { xValue, cells };
  });

  if (isHeatmap) {
    return {
      type: 'series',
      dimensions: [xName, yName],
      metrics: ['value'],
      rows: matrix.flatMap(({ xValue, cells }) =>
        cells.map(({ yValue, value = 0 }) =>
          toRecord([xName, yName, 'value'], [xValue, yValue, value]),
        ),
      ),
      metadata: { xValues, yValues },
    };
  }
  return {
    type: 'series',
    dimensions: [xName],
    metrics: yValues,
    rows: matrix.map(({ xValue, cells }) =>
      toRecord(
        [xName, ...cells.map(({ yValue }) => yValue)],
        [xValue, ...cells.map(({ value = null }) => value)],
      ),
    ),
    metadata: {
      splitBy: yName,
      ...(query.limit === PRESET_LIMIT &&
        xValues.length < allX.length && { totalGroups: allX.length }),
    },
  };
}
