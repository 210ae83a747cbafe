import type { DimensionField, WidgetQuery } from '#shared/dashboards/definition';
import {
  compareDimensionValues,
  dimensionKey,
  limitGroups,
  UNKNOWN,
} from '#shared/dashboards/dimensions';
import { evaluateFormula } from '#shared/dashboards/formula';
import { aggregateMetric, formulaContext, metricColumns } from '#shared/dashboards/metrics';
import type { SeriesResult } from '#shared/dashboards/query-result';
import {
  type DataRecord,
  recordFieldValue,
  toRecord,
  valueNumber,
  valueText,
} from '#shared/dashboards/record-value';
import { sortRecords } from '#shared/dashboards/sort-records';

/** One row for each value of the first dimension, with a column for each metric and formula. */
export function seriesResult(
  records: readonly DataRecord[],
  query: WidgetQuery,
  widgetType: string,
): SeriesResult {
  const { metricFields, calculatedFormulas, sort, limit } = query;
  const [dimension] = query.dimensionFields;
  const field = dimension?.field || 'category';
  const name = dimension?.alias || field;
  const isRange = Boolean(dimension?.dateBucket || dimension?.binSize);
  const metrics = [
    ...metricColumns(metricFields, name, 'sum'),
    ...calculatedFormulas.map((formula) => formula.alias || formula.name),
  ];
  const groups = Map.groupBy(records, (record) =>
    isRange
      ? dimensionKey(record, dimension)
      : valueText(recordFieldValue(record, field) ?? UNKNOWN),
  );
  const rows = Array.from(groups, ([key, members]) => {
    const values = metricFields.map((metric) => aggregateMetric(members, metric, 'sum'));
    const context = formulaContext(metricFields, values);
    const results = calculatedFormulas.map((formula) =>
      evaluateFormula(formula.expression, context),
    );
    return toRecord([name, ...metrics], [key, ...values, ...results]);
  });
  const inOrder = (): readonly DataRecord[] => {
    if (sort[0]) return sortRecords(rows, sort[0]);
    if (isRange) return rows.toSorted((a, b) => compareKeys(a[name], b[name], dimension));
    const [size] = metricFields.length > 0 && widgetType === 'funnel' ? metrics : [];
    return size ? rows.toSorted((a, b) => numberOrZero(b[size]) - numberOrZero(a[size])) : rows;
  };
  return {
    type: 'series',
    dimensions: [name],
    metrics,
    rows: limitGroups(inOrder(), limit, sort[0] ? undefined : dimension),
  };
}

const compareKeys = (a: unknown, b: unknown, dimension: DimensionField | undefined) =>
  compareDimensionValues(valueText(a), valueText(b), dimension) ?? 0;

const numberOrZero = (value: unknown) => valueNumber(value) || 0;
