import type { WidgetDisplayOptions } from '#shared/dashboards/definition';

import type { WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { m } from '../demo-dashboard-kit/query';
import { inPeriod, inPreviousPeriod, sql } from '../demo-dashboard-kit/sources';

interface CardSpec {
  readonly id: string;
  readonly title: string;
  readonly subtitle?: string;
  /** A statement with the columns `value` and `previous`. */
  readonly statement: string;
  readonly display: WidgetDisplayOptions;
}

/** A metric card that shows how its value has changed since the period before. */
export const comparedCard = ({ statement, display, ...spec }: CardSpec): WidgetSpec => ({
  ...spec,
  type: 'kpi',
  w: 3,
  h: 2,
  source: sql(statement),
  query: { metricFields: [m('value'), m('previous', 'sum', 'previous')] },
  display: { ...display, kpiComparisonValueField: 'previous' },
});

/** For what adds up from day to day, such as a sum: a row for each day draws the sparkline. */
export const periodKpiSql = (
  table: string,
  dateColumn: string,
  valueExpression: string,
  where: string,
): string => `
  SELECT NULL AS day, NULL AS value, ${valueExpression} AS previous
  FROM ${table} WHERE ${inPreviousPeriod(dateColumn)} AND ${where}
  UNION ALL
  SELECT substr(${dateColumn}, 1, 10), ${valueExpression}, NULL
  FROM ${table} WHERE ${inPeriod(dateColumn)} AND ${where} GROUP BY 1
  ORDER BY day`;

/** For what does not add up, such as a ratio, an average or a difference. */
export const ratioKpiSql = (
  table: string,
  dateColumn: string,
  ratioExpression: string,
  where: string,
): string => `
  SELECT
    (SELECT ${ratioExpression} FROM ${table} WHERE ${inPeriod(dateColumn)} AND ${where}) AS value,
    (SELECT ${ratioExpression} FROM ${table}
      WHERE ${inPreviousPeriod(dateColumn)} AND ${where}) AS previous`;
