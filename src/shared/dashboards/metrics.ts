import type { Aggregation, MetricField } from '#shared/dashboards/definition';
import {
  type DataRecord,
  recordFieldValue,
  toRecord,
  valueNumber,
  valueText,
} from '#shared/dashboards/record-value';

/**
 * One value for many. Without any values it is 0; where numbers are asked for and none is there, it is
 * null, so that a chart shows a gap and not a zero.
 */
export function calculateAggregation(
  values: readonly unknown[],
  aggregation: Aggregation = 'sum',
): unknown {
  if (values.length === 0) return 0;
  switch (aggregation) {
    case 'count':
      return values.length;
    case 'count_distinct':
      return new Set(values.map(valueText)).size;
    case 'first':
      return values[0] ?? null;
    case 'last':
      return values.at(-1) ?? null;
  }
  const numbers = values.map(valueNumber).filter((number) => !Number.isNaN(number));
  if (numbers.length === 0) return null;
  const sum = () => numbers.reduce((total, number) => total + number, 0);
  switch (aggregation) {
    case 'sum':
      return sum();
    case 'avg':
      return sum() / numbers.length;
    case 'min':
      return numbers.reduce((least, number) => Math.min(least, number));
    case 'max':
      return numbers.reduce((most, number) => Math.max(most, number));
    default:
      return 0;
  }
}

/** A metric over records, by its own function or else the one that its widget expects. */
export const aggregateMetric = (
  records: readonly DataRecord[],
  { field, aggregation }: MetricField,
  usual: Aggregation,
): unknown =>
  (aggregation || usual) === 'count'
    ? records.length
    : calculateAggregation(
        records.map((record) => recordFieldValue(record, field)),
        aggregation || usual,
      );

/**
 * The columns of metrics beside the column of their group. A name that is taken says how its values
 * were made, such as "status (count)".
 */
export function metricColumns(
  metrics: readonly MetricField[],
  groupColumn: string,
  usual: Aggregation,
): string[] {
  const columns = [groupColumn];
  for (const { alias, field, aggregation } of metrics) {
    const name = alias || field;
    columns.push(columns.includes(name) ? `${name} (${aggregation || usual})` : name);
  }
  return columns.slice(1);
}

/** The values of metrics, as formulas know them: by field and by alias. */
export const formulaContext = (
  metrics: readonly MetricField[],
  values: readonly unknown[],
): DataRecord =>
  toRecord(
    metrics.flatMap(({ field, alias }) => [field, alias || field]),
    values.flatMap((value) => [value, value]),
  );
