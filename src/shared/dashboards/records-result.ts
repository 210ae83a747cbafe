/*
 * Builds the two kinds of results that tables and lists show: a page of the records themselves, or
 * one row for each group of them. A page is sorted first, then cut, and formulas are computed just
 * for the rows that remain. A grouped table aggregates first and sorts the finished rows, so its
 * sort sees the computed columns. Both leave the given records unchanged.
 */
import type { WidgetQuery } from '#shared/dashboards/definition';
import { compareDimensionValues, dimensionKey } from '#shared/dashboards/dimensions';
import { matchingRecords } from '#shared/dashboards/filters';
import { evaluateFormula } from '#shared/dashboards/formula';
import { aggregateMetric, metricColumns } from '#shared/dashboards/metrics';
import type { RecordsResult } from '#shared/dashboards/query-result';
import { type DataRecord, recordsOf, toRecord } from '#shared/dashboards/record-value';
import { sortByTime, sortRecords } from '#shared/dashboards/sort-records';

/** The page of records that the query asks for, each with the results of its formulas. */
export function recordsPage(
  records: readonly DataRecord[],
  query: WidgetQuery,
  widgetType?: string,
): RecordsResult {
  const { calculatedFormulas, sort } = query;
  const offset = Math.max(0, query.offset);
  const pageSize = query.limit > 0 ? query.limit : records.length;
  const sortFirst = widgetType === 'timeline' ? sortByTime : sortRecords;
  // Only the records up to the end of the page matter, so that number goes to the sort: 100 for
  // the second page of 50.
  const ordered = sort[0] ? sortFirst(records, sort[0], offset + pageSize) : records;
  const formulaColumns = calculatedFormulas.map(({ alias, name }) => alias || name);
  const withFormulas = (record: DataRecord): DataRecord => {
    const results = calculatedFormulas.map((formula) =>
      evaluateFormula(formula.expression, record),
    );
    // Results come last, so a formula named like a field replaces its value in the copy.
    return { ...record, ...toRecord(formulaColumns, results) };
  };
  // Columns come from the first record of the whole order, not of the page, so they are the same
  // on every page. For an empty list the page size is 0, and dividing by 1 instead keeps the page
  // at 1.
  return {
    type: 'records',
    columns: [...new Set([...Object.keys(ordered[0] ?? {}), ...formulaColumns])],
    rows: ordered.slice(offset, offset + pageSize).map(withFormulas),
    totalRows: records.length,
    page: Math.floor(offset / (pageSize || 1)) + 1,
    pageSize,
  };
}

/** One row for each value of the first dimension, all on one page. */
export function groupedTable(records: readonly DataRecord[], query: WidgetQuery): RecordsResult {
  const { metricFields, sort } = query;
  // Other settings name the column by its field.
  const dimension = { field: '', ...query.dimensionFields[0], alias: undefined };
  const { field } = dimension;
  const columns = [field, ...metricColumns(metricFields, field, 'count')];
  const groups = Array.from(Map.groupBy(records, (record) => dimensionKey(record, dimension)));
  if (!sort[0]) {
    const isRange = Boolean(dimension.dateBucket || dimension.binSize);
    // Values that cannot be compared keep their order.
    groups.sort(([a], [b]) =>
      isRange ? (compareDimensionValues(a, b, dimension) ?? 0) : a.localeCompare(b),
    );
  }
  const rows = groups.map(([key, members]) => {
    const values = metricFields.map((metric) => {
      // A group keeps its row even when the metric's filters match none of its members.
      const counted = matchingRecords(members, recordsOf(metric.filters));
      return aggregateMetric(counted, metric, 'count');
    });
    return toRecord(columns, [key, ...values]);
  });
  return {
    type: 'records',
    columns,
    rows: sort[0] ? sortRecords(rows, sort[0]) : rows,
    totalRows: rows.length,
    page: 1,
    pageSize: rows.length,
  };
}
