/*
 * Turns records into the rows of a chart: it groups them by one dimension, aggregates the metrics
 * of each group and evaluates the formulas on those results. The groups are ordered first and cut
 * to the limit afterwards, and which of them survive depends on the sort, the widget type and the
 * kind of key. What the cut removed is worked out from the full rows, so these must stay at hand
 * until the end.
 */
import { toDate } from '#shared/dashboards/date-value';
import { type DimensionField, PRESET_LIMIT, type WidgetQuery } from '#shared/dashboards/definition';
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

const LINES = ['line_chart', 'area_chart', 'combo_chart'];
/** They can show what is left out as one part, so that the whole is right. */
const PARTS_OF_A_WHOLE = ['pie_donut', 'status_distribution'];
const GREATEST_FIRST = [...PARTS_OF_A_WHOLE, 'bar_chart'];

/** One row for each value of the first dimension, with a column for each metric and formula. */
export function seriesResult(
  records: readonly DataRecord[],
  query: WidgetQuery,
  widgetType: string,
): SeriesResult {
  const { metricFields, calculatedFormulas, sort, limit } = query;
  const [dimension] = query.dimensionFields;
  // Without a dimension, records are grouped by `category`, and those that lack it share the
  // UNKNOWN group.
  const field = dimension?.field || 'category';
  const name = dimension?.alias || field;
  const isRange = Boolean(dimension?.dateBucket || dimension?.binSize);
  const metrics = [
    ...metricColumns(metricFields, name, 'sum'),
    ...calculatedFormulas.map((formula) => formula.alias || formula.name),
  ];
  // Groups stand in the order in which their keys first occur, which is also the final order when
  // nothing below sorts them.
  const groups = Map.groupBy(records, (record) =>
    isRange
      ? dimensionKey(record, dimension)
      : valueText(recordFieldValue(record, field) ?? UNKNOWN),
  );
  const rows = Array.from(groups, ([key, members]) => {
    const values = metricFields.map((metric) => aggregateMetric(members, metric, 'sum'));
    // Formulas read the aggregated metrics of the group, so `values` has to be complete first.
    const context = formulaContext(metricFields, values);
    const results = calculatedFormulas.map((formula) =>
      evaluateFormula(formula.expression, context),
    );
    return toRecord([name, ...metrics], [key, ...values, ...results]);
  });
  // Plain years such as "2023" and "2024" have no date bucket, but a line must still run through
  // them in order of time.
  const isOverYears =
    LINES.includes(widgetType) && !isRange && rows.every((row) => isYear(row[name]));
  const scale = isOverYears ? ({ field, dateBucket: 'year' } as const) : dimension;
  const inOrder = (): readonly DataRecord[] => {
    if (sort[0]) return sortRecords(rows, sort[0]);
    if (isRange || isOverYears) {
      return rows.toSorted((a, b) => compareKeys(a[name], b[name], scale));
    }
    // A funnel without a sort runs from the greatest first metric to the least.
    const [size] = metricFields.length > 0 && widgetType === 'funnel' ? metrics : [];
    return size ? rows.toSorted((a, b) => numberOrZero(b[size]) - numberOrZero(a[size])) : rows;
  };
  const ordered = inOrder();
  const [size] = metrics;
  const isPreset = limit === PRESET_LIMIT;
  const hasRest = isPreset && size !== undefined && PARTS_OF_A_WHOLE.includes(widgetType);
  // With a rest to show, the greatest are kept even under a sort; otherwise a sort, ranges or keys
  // that are all dates rule this out.
  const keepsGreatest =
    hasRest ||
    (!sort[0] && !isRange && GREATEST_FIRST.includes(widgetType) && !isOverTime(rows, name));
  const shown =
    size && keepsGreatest
      ? greatest(ordered, size, limit)
      : limitGroups(ordered, limit, sort[0] ? undefined : scale);
  // Only the preset limit reports what it removed.
  const leftOut = isPreset && shown.length < rows.length;
  return {
    type: 'series',
    dimensions: [name],
    metrics,
    rows: shown,
    ...(leftOut && {
      metadata: hasRest
        ? { rest: sumOf(rows, size) - sumOf(shown, size) }
        : { totalGroups: rows.length },
    }),
  };
}

/** Those with the largest values, in the order in which they stand. */
function greatest(rows: readonly DataRecord[], field: string, limit: number) {
  // A limit of 0, below 0 or NaN keeps all rows.
  if (!(limit > 0) || rows.length <= limit) return rows;
  // Values 5, 9, 3 and 7 with a limit of 2 keep 9 and 7 where they stood, and a pie's rest is 24 -
  // 16 = 8.
  const kept = new Set(sortRecords(rows, { field, direction: 'desc' }, limit));
  return rows.filter((row) => kept.has(row));
}

/**
 * UNKNOWN counts as a year, so that one group without a value does not undo the order of the
 * others.
 */
const isYear = (key: unknown) => key === UNKNOWN || /^\d{4}$/.test(valueText(key));

const isOverTime = (rows: readonly DataRecord[], field: string) =>
  rows.every((row) => row[field] === UNKNOWN || toDate(row[field]));

const sumOf = (rows: readonly DataRecord[], field: string) =>
  rows.reduce((sum, row) => sum + numberOrZero(row[field]), 0);

/**
 * Keys without an order between them count as equal, and the stable sort leaves them as they were.
 */
const compareKeys = (a: unknown, b: unknown, dimension: DimensionField | undefined) =>
  compareDimensionValues(valueText(a), valueText(b), dimension) ?? 0;

/**
 * NaN becomes 0, as it would spoil a whole sum or comparison.
 */
const numberOrZero = (value: unknown) => valueNumber(value) || 0;
