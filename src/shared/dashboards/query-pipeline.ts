/*
 * Filters the records once and then hands them to the one builder that fits the widget type and
 * the shape of the query. Single values are computed here, while pages of records, grouped tables,
 * pivots and plain series come from other modules. The checks run from the most specific to the
 * most general, so their order is part of the result. Nothing is kept between calls.
 */
import type { WidgetQuery } from '#shared/dashboards/definition';
import { matchingRecords } from '#shared/dashboards/filters';
import { evaluateFormula } from '#shared/dashboards/formula';
import { aggregateMetric, formulaContext } from '#shared/dashboards/metrics';
import { pivotSeries } from '#shared/dashboards/pivot-series';
import type { ScalarResult, WidgetQueryResult } from '#shared/dashboards/query-result';
import type { DataRecord } from '#shared/dashboards/record-value';
import { groupedTable, recordsPage } from '#shared/dashboards/records-result';
import { scalarSparkline } from '#shared/dashboards/scalar-summary';
import { seriesResult } from '#shared/dashboards/series-result';
import { sortRecords } from '#shared/dashboards/sort-records';
import { withTimelineSort } from '#shared/dashboards/timeline-sort';

const SCALAR_TYPES = ['kpi', 'kpi_grid', 'progress', 'gauge'];
const RECORDS_TYPES = ['table', 'list', 'timeline', 'action_bar'];

/**
 * A limit of 0 stands for no limit where records are paged.
 */
const EMPTY_QUERY: WidgetQuery = {
  metricFields: [],
  calculatedFormulas: [],
  dimensionFields: [],
  filters: [],
  sort: [],
  limit: 0,
  offset: 0,
};

/** Answers a widget's query from the records of its source, whatever that source is. */
export function executeQueryPipeline(
  records: readonly DataRecord[],
  givenQuery: Partial<WidgetQuery>,
  widgetType: string,
): WidgetQueryResult {
  // Defaults fill in absent settings, but a setting that is present as undefined would replace its
  // default.
  const query = { ...EMPTY_QUERY, ...givenQuery };
  const matching = matchingRecords(records, query.filters);
  if (SCALAR_TYPES.includes(widgetType)) return scalarResult(matching, query);
  if (showsRecords(query, widgetType)) {
    return recordsPage(matching, withTimelineSort(query, widgetType, matching[0]), widgetType);
  }
  // A table that gets here has both a dimension and a metric, since one that lacks either was
  // answered above.
  if (widgetType === 'table') return groupedTable(matching, query);
  if (query.dimensionFields.length > 1) return pivotSeries(matching, query, widgetType);
  return seriesResult(matching, query, widgetType);
}

/** Whether a widget shows the records themselves, and neither groups nor values of them. */
export const showsRecords = (
  { dimensionFields, metricFields }: Pick<WidgetQuery, 'dimensionFields' | 'metricFields'>,
  widgetType: string,
): boolean =>
  RECORDS_TYPES.includes(widgetType) &&
  (widgetType !== 'table' || dimensionFields.length === 0 || metricFields.length === 0);

/** The sort decides which values are the first, the last and the latest. */
function scalarResult(records: readonly DataRecord[], query: WidgetQuery): ScalarResult {
  const { metricFields, sort } = query;
  const ordered = sort[0] ? sortRecords(records, sort[0]) : records;
  // The fallback to "value" also serves the sparkline, which needs a field even when no metric is
  // given.
  const main = { ...metricFields[0], field: metricFields[0]?.field || 'value' };
  // Kept in the order of the metrics, because names and values are matched by position below.
  const values = metricFields.map((metric) => aggregateMetric(ordered, metric, 'sum'));
  const [formula] = query.calculatedFormulas;
  // A formula wins over the first metric, and that over the fallback: with revenue 125 and cost
  // 36, "[revenue] - [cost]" gives 89 instead of 125.
  return {
    type: 'scalar',
    value: formula
      ? evaluateFormula(formula.expression, formulaContext(metricFields, values))
      : metricFields[0]?.field
        ? values[0]
        : aggregateMetric(ordered, main, 'sum'),
    previousValue: null,
    percentageChange: null,
    trend: 'neutral',
    sparklineSeries: scalarSparkline(ordered, main.field),
    metrics: metricFields.map(({ alias, field }, position) => {
      const name = alias || field;
      return { key: name, label: name, value: values[position] };
    }),
    metadata: { totalRecords: records.length },
  };
}
