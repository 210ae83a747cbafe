/*
 * Defines a dashboard over the sample tables `app_logs` and `incidents` as widget specs that carry
 * their own SQL. The statements are put together from shared fragments, so the window and the
 * three choices narrow the log widgets alike, while the incident list reads its table unfiltered.
 * That text is built while the module loads, so the fragments and `windowCountSql` must stand
 * above the widgets that use them. `logsDashboard` may stand above the widgets because it reads
 * them only when it is called.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';

import { button, crossFilter, inspect, openUrl } from '../demo-dashboard-kit/actions';
import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { optionsFilter } from '../demo-dashboard-kit/filters';
import { badges, col, INT, unit } from '../demo-dashboard-kit/formats';
import { d, m } from '../demo-dashboard-kit/query';
import { inPreviousWindow, inWindow, matches, sql } from '../demo-dashboard-kit/sources';
import { ENGINEERING_DELIVERY_ID, LOGS_DASHBOARD_ID } from '../engineering/scope';
import { columnFilter } from './columns';
import { comparedCard } from './compared-card';
import { INFRASTRUCTURE_ID } from './infrastructure';
import { windowFilter } from './live-window';

/**
 * These columns belong to `app_logs`, so the condition fits only statements that read that table.
 * A filter without a value lets all lines through, even those where the column is NULL.
 */
const CHOSEN = [
  matches('service', 'service'),
  matches('level', 'level'),
  matches('environment', 'environment'),
].join(' AND ');
/**
 * Ends inside a WHERE clause. A statement can go on with `AND …`, GROUP BY or ORDER BY, but not
 * with a second WHERE.
 */
const EVENTS = `app_logs WHERE ${inWindow('ts')} AND ${CHOSEN}`;
/**
 * SQLite gives 1 or 0 for this, so it serves both as a condition and as something to sum.
 */
const IS_ERROR = "level IN ('ERROR', 'FATAL')";
/**
 * A percentage: 1 error in 200 lines gives 100.0 * 1 / 200 = 0.5. The 100.0 keeps the division
 * from being done in whole numbers, and without any lines the result is NULL, not 0.
 */
const ERROR_RATE = `round(100.0 * sum(${IS_ERROR}) / nullif(count(*), 0), 2)`;
/**
 * Cuts the timestamp after the hour and fills it up again: 2025-03-10T12:34:56 becomes
 * 2025-03-10T12:00:00, which still reads as a time and sorts as text.
 */
const HOUR = "substr(ts, 1, 13) || ':00:00'";

const LEVEL = badges({
  DEBUG: 'neutral',
  INFO: 'info',
  WARN: 'warning',
  ERROR: 'danger',
  FATAL: 'danger',
});

/** What seven services log, and the incidents behind it. */
export const logsDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: LOGS_DASHBOARD_ID,
      name: 'Application Logs & Observability',
      description:
        'Event volume, errors, latency and the incidents behind them for seven production services — with a payments outage to investigate.',
      category: 'DevOps & IT',
      tags: ['sample', 'logs', 'observability', 'sql'],
      refreshInterval: 60,
      filters: [
        windowFilter(),
        columnFilter('service', 'Service', 'app_logs'),
        optionsFilter('level', 'Level', ['FATAL', 'ERROR', 'WARN', 'INFO', 'DEBUG']),
        optionsFilter('environment', 'Environment', [
          { label: 'Production', value: 'production' },
          { label: 'Staging', value: 'staging' },
        ]),
      ],
    },
    [
      [actions],
      [events, errors, errorRate, latency],
      [eventsByLevel, levels],
      [errorHotspots, slowestEndpoints],
      [traffic, statusCodes],
      [warningsAndErrors, incidents],
    ],
  );

/** Counts the lines of the window, and of the one before. */
const windowCountSql = (condition: string, where: string): string => `
  SELECT
    (SELECT count(*) FROM app_logs WHERE ${inWindow('ts')} AND ${condition} AND ${where}) AS value,
    (SELECT count(*) FROM app_logs
      WHERE ${inPreviousWindow('ts')} AND ${condition} AND ${where}) AS previous`;

const actions: WidgetSpec = {
  id: 'log-actions',
  type: 'action_bar',
  title: 'Observability',
  subtitle:
    'A payments incident happened yesterday afternoon — widen the window to 3 days to see it.',
  w: 12,
  h: 1,
  display: {
    actions: [
      button('log-infra', 'Infrastructure', INFRASTRUCTURE_ID, 'primary'),
      button('log-delivery', 'Engineering delivery', ENGINEERING_DELIVERY_ID),
      openUrl(
        'log-sre',
        'https://sre.google/sre-book/monitoring-distributed-systems/',
        'Monitoring guide',
        'on_click',
        'ghost',
      ),
    ],
  },
};

/**
 * The condition `1` holds for every line, so this counts all levels. The choices apply to both
 * windows, which keeps the comparison like for like.
 */
const events = comparedCard({
  id: 'log-events',
  title: 'Events',
  statement: windowCountSql('1', CHOSEN),
  display: {
    icon: 'activity',
    valueFormatting: { type: 'compact' },
    kpiComparisonLabel: 'vs previous window',
  },
});

/**
 * The level filter applies here too: with INFO chosen, no line can meet both conditions and the
 * card counts 0. Fewer errors are better, so a fall has to read as an improvement.
 */
const errors = comparedCard({
  id: 'log-errors',
  title: 'Errors',
  subtitle: 'ERROR and FATAL',
  statement: windowCountSql(IS_ERROR, CHOSEN),
  display: {
    icon: 'bug',
    valueFormatting: INT,
    colorTheme: 'danger',
    kpiLowerIsBetter: true,
    kpiComparisonLabel: 'vs previous window',
  },
});

/**
 * The level filter works before the ratio is taken, so choosing INFO gives 0 and choosing ERROR
 * gives 100. A rate of 6 meets the first two rules, 3 only the second, and exactly 2 only the
 * last. As the rate has two decimals, none can fall between 2 and 2.0001.
 */
const errorRate: WidgetSpec = {
  id: 'log-error-rate',
  type: 'kpi',
  title: 'Error rate',
  w: 3,
  h: 2,
  source: sql(`SELECT ${ERROR_RATE} AS rate FROM ${EVENTS}`),
  query: { metricFields: [m('rate')] },
  display: {
    icon: 'alert',
    valueFormatting: { type: 'percent', decimals: 2 },
    thresholds: [
      { operator: 'greater_than', value: 5, statusVariant: 'danger', badgeLabel: 'Critical' },
      { operator: 'greater_than', value: 2, statusVariant: 'warning', badgeLabel: 'Elevated' },
      // Exactly 2 is normal too.
      { operator: 'less_than', value: 2.0001, statusVariant: 'success', badgeLabel: 'Normal' },
    ],
    alert: { enabled: true, channels: ['desktop', 'toast'] },
  },
};

/**
 * Sorts the latencies and skips to the one at 95 percent. Of 200 lines it skips 200 * 95 / 100 - 1
 * = 189 and takes the 190th. The division drops fractions, so a single line gives 0 - 1 = -1,
 * which `max` lifts to 0 to take that line. The metric's `max` only passes on the one row that is
 * left.
 */
const latency: WidgetSpec = {
  id: 'log-p95',
  type: 'kpi',
  title: 'p95 latency',
  subtitle: '95th percentile, all requests',
  w: 3,
  h: 2,
  source: sql(`
    WITH events AS (SELECT latency_ms FROM ${EVENTS})
    SELECT latency_ms FROM events ORDER BY latency_ms
    LIMIT 1 OFFSET max((SELECT count(*) FROM events) * 95 / 100 - 1, 0)`),
  query: { metricFields: [m('latency_ms', 'max')] },
  display: {
    icon: 'clock',
    valueFormatting: unit(' ms'),
    thresholds: [
      { operator: 'greater_than', value: 1500, statusVariant: 'danger', badgeLabel: 'Slow' },
      { operator: 'greater_than', value: 800, statusVariant: 'warning', badgeLabel: 'Watch' },
      // Exactly 800 are fast too.
      { operator: 'less_than', value: 800.0001, statusVariant: 'success', badgeLabel: 'Fast' },
    ],
  },
};

/**
 * The CASE orders levels by severity, which the alphabet would not; DEBUG falls under ELSE. There
 * is one row for each hour and level that occurs: three days touch at most 73 hours, so five
 * levels make at most 365 rows, within the limit of 400.
 */
const eventsByLevel: WidgetSpec = {
  id: 'log-volume',
  type: 'area_chart',
  title: 'Events by level',
  subtitle: 'Hourly',
  w: 8,
  h: 4,
  source: sql(`
    SELECT ${HOUR} AS hour, level, count(*) AS events FROM ${EVENTS} GROUP BY hour, level
    ORDER BY hour, CASE level WHEN 'FATAL' THEN 0 WHEN 'ERROR' THEN 1 WHEN 'WARN' THEN 2
      WHEN 'INFO' THEN 3 ELSE 4 END`),
  query: {
    metricFields: [m('events')],
    dimensionFields: [d('hour', { dateBucket: 'hour' }), d('level')],
    limit: 400,
  },
  display: { chartStacked: true, valueFormatting: INT },
};

/**
 * The action names the same `level` filter that CHOSEN reads, so a click narrows the widgets built
 * on EVENTS, this one included.
 */
const levels: WidgetSpec = {
  id: 'log-levels',
  type: 'pie_donut',
  title: 'Level mix',
  subtitle: 'Click a level to filter',
  w: 4,
  h: 4,
  source: sql(`
    SELECT level, count(*) AS events FROM ${EVENTS} GROUP BY level ORDER BY events DESC`),
  query: { metricFields: [m('events', 'sum', 'Events')], dimensionFields: [d('level')] },
  display: {
    chartInnerRadius: 55,
    actions: [crossFilter('log-level-filter', 'level', 'level')],
  },
};

/**
 * The statement hands over one row for each error and leaves the counting to the query. Bucketing
 * by hour of day lays the same hour of different days together, so a window of three days still
 * has at most 24 hours.
 */
const errorHotspots: WidgetSpec = {
  id: 'log-error-heatmap',
  type: 'heatmap',
  title: 'Error hotspots',
  subtitle: 'Errors by hour of day and service',
  w: 8,
  h: 5,
  source: sql(`SELECT ts, service FROM ${EVENTS} AND ${IS_ERROR} ORDER BY service`),
  query: {
    metricFields: [m('service', 'count')],
    dimensionFields: [d('ts', { dateBucket: 'hour_of_day', alias: 'hour' }), d('service')],
  },
};

/**
 * The label joins service, method and path, so the same path in two services stays two bars.
 * `GROUP BY 1` means that label; the name `endpoint` would mean the table's own column, and would
 * merge them.
 */
const slowestEndpoints: WidgetSpec = {
  id: 'log-slow',
  type: 'bar_chart',
  title: 'Slowest endpoints',
  subtitle: 'Average latency, top 10',
  w: 4,
  h: 5,
  source: sql(`
    SELECT service || ' ' || method || ' ' || endpoint AS endpoint, round(avg(latency_ms)) AS avg_ms
    FROM ${EVENTS} GROUP BY 1 ORDER BY avg_ms DESC LIMIT 10`),
  query: {
    metricFields: [m('avg_ms', 'sum', 'Avg latency')],
    dimensionFields: [d('endpoint')],
  },
  display: { chartHorizontal: true, valueFormatting: unit(' ms') },
};

/**
 * Each hour is already a single row, so `sum` and `avg` pass its figures on unchanged. The rate
 * has an axis of its own because a percentage would lie flat beside request counts. Hours without
 * lines have no row.
 */
const traffic: WidgetSpec = {
  id: 'log-traffic',
  type: 'combo_chart',
  title: 'Traffic and error rate',
  subtitle: 'Requests per hour against the share that failed',
  w: 8,
  h: 4,
  source: sql(`
    SELECT ${HOUR} AS hour, count(*) AS requests, ${ERROR_RATE} AS error_rate
    FROM ${EVENTS} GROUP BY hour ORDER BY hour`),
  query: {
    metricFields: [
      m('requests', 'sum', 'Requests', { axis: 'left' }),
      m('error_rate', 'avg', 'Error rate %', { axis: 'right' }),
    ],
    dimensionFields: [d('hour')],
    limit: 400,
  },
  display: { valueFormatting: INT },
};

/**
 * The codes become text so that they serve as labels, but they are grouped and sorted by the
 * original column.
 */
const statusCodes: WidgetSpec = {
  id: 'log-codes',
  type: 'bar_chart',
  title: 'HTTP status codes',
  w: 4,
  h: 4,
  source: sql(`
    SELECT CAST(status_code AS TEXT) AS code, count(*) AS responses
    FROM ${EVENTS} GROUP BY status_code ORDER BY status_code`),
  query: { metricFields: [m('responses', 'sum', 'Responses')], dimensionFields: [d('code')] },
  display: { valueFormatting: INT },
};

/**
 * Fetches more than the columns show, such as host, region and trace id, for the Inspect button.
 * `_inspect` is no column of the statement; it only holds that button. The row limit stands in
 * both the SQL and the query, so raising one alone changes nothing.
 */
const warningsAndErrors: WidgetSpec = {
  id: 'log-recent',
  type: 'table',
  title: 'Warnings & errors',
  subtitle: 'Newest first · Inspect for the full event',
  w: 8,
  h: 7,
  source: sql(`
    SELECT ts, level, service, method, endpoint, status_code, latency_ms, message, host, environment,
      region, trace_id
    FROM ${EVENTS} AND level IN ('WARN', 'ERROR', 'FATAL') ORDER BY ts DESC LIMIT 400`),
  query: { limit: 400 },
  display: {
    tableColumns: [
      col('ts', 'Time', 'date_time', { formatting: { type: 'short_datetime' }, width: 130 }),
      col('level', 'Level', 'status_badge', { badgeMap: LEVEL, width: 80 }),
      col('service', 'Service', 'code'),
      col('message', 'Message'),
      col('endpoint', 'Endpoint', 'code'),
      col('status_code', 'Code', 'number', { align: 'right', width: 60 }),
      col('latency_ms', 'Latency', 'number', { align: 'right', formatting: unit(' ms') }),
      col('_inspect', '', 'action_button', {
        sortable: false,
        width: 90,
        actionConfig: inspect('log-inspect'),
      }),
    ],
  },
};

/**
 * `status = 'Resolved'` is 0 for open incidents and 1 for resolved ones, so ascending order puts
 * the open ones first, each group with its latest on top.
 */
const incidents: WidgetSpec = {
  id: 'log-incidents',
  type: 'list',
  title: 'Incidents',
  subtitle: 'Open first, then most recent',
  w: 4,
  h: 7,
  // The columns that the list doesn't show are for its details.
  source: sql(`
    SELECT incident_key || ' · ' || title AS title,
      severity || ' · ' || service || ' · ' || owner AS detail, status, opened_at, acknowledged_at,
      resolved_at, root_cause, customers_affected
    FROM incidents ORDER BY status = 'Resolved', opened_at DESC LIMIT 25`),
  query: { limit: 25 },
  display: {
    fieldMap: { title: 'title', subtitle: 'detail', status: 'status', time: 'opened_at' },
    actions: [
      {
        id: 'log-incident-inspect',
        trigger: 'on_row_click',
        label: 'Details',
        targetType: 'view_payload',
      },
    ],
  },
};
