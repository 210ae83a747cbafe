/*
 * Builds a dashboard definition whose widgets read the tables infra_metrics and deployments
 * through SQL. The ids host and datacenter tie the filter controls to the data: CHOSEN names them,
 * and SAMPLES and LATEST_SAMPLES carry it into the widgets' statements. SAMPLES follows the
 * selected window, LATEST_SAMPLES takes the newest timestamp whatever the window, and the
 * deployment widgets read their table without a dashboard filter. The widget constants stand below
 * the function that places them, so it must not be called before the module has finished loading.
 */
import type { DashboardDefinition, WidgetDisplayOptions } from '#shared/dashboards/definition';

import { crossFilter } from '../demo-dashboard-kit/actions';
import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { optionsFilter } from '../demo-dashboard-kit/filters';
import { badges, col, INT, PCT, unit } from '../demo-dashboard-kit/formats';
import { d, m } from '../demo-dashboard-kit/query';
import { inWindow, matches, sql } from '../demo-dashboard-kit/sources';
import { columnFilter } from './columns';
import { windowFilter } from './live-window';

export const INFRASTRUCTURE_ID = 'seed-demo-infrastructure';

/**
 * Built once at load, before a viewer has picked anything, so the text cannot hold chosen values.
 * It is spliced between other conditions joined by AND; a condition with OR added here needs its
 * own parentheses.
 */
const CHOSEN = [matches('host', 'host'), matches('datacenter', 'datacenter')].join(' AND ');
/**
 * Starts with the table name and ends inside the WHERE clause: it goes straight after FROM, and
 * GROUP BY, ORDER BY or a further AND may follow, but not a second WHERE.
 */
const SAMPLES = `infra_metrics WHERE ${inWindow('ts')} AND ${CHOSEN}`;
/** One of each host. */
const LATEST_SAMPLES = `
  infra_metrics WHERE ts = (SELECT max(ts) FROM infra_metrics) AND ${CHOSEN}`;

/**
 * The keys must match the text in the status column, which the availability gauge also compares
 * with 'Healthy'.
 */
const HOST_STATUS = badges({ Healthy: 'success', Degraded: 'warning', Down: 'danger' });
const DEPLOY_STATUS = badges({ Succeeded: 'success', Failed: 'danger', 'Rolled back': 'warning' });

/** The hosts of two data centres, and what is deployed to them. */
export const infrastructureDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: INFRASTRUCTURE_ID,
      name: 'Infrastructure & DevOps',
      description:
        'Host health across the Riyadh and Jeddah data centres — CPU, memory, disk, availability — and the deployment pipeline.',
      category: 'DevOps & IT',
      tags: ['sample', 'infrastructure', 'devops', 'sql'],
      refreshInterval: 60,
      filters: [
        windowFilter(),
        columnFilter('host', 'Host', 'infra_metrics'),
        optionsFilter('datacenter', 'Data centre', [
          { label: 'Riyadh (riyadh-1)', value: 'riyadh-1' },
          { label: 'Jeddah (jeddah-1)', value: 'jeddah-1' },
        ]),
      ],
    },
    [
      [cpu, memory, disk, availability],
      [cpuByHost, memoryByHost],
      [latencyHotspots, [samplesByStatus, traffic]],
      [hosts],
      [deploymentsPerDay, recentDeployments],
      [deploymentHistory],
    ],
  );

/** How full something is, in percent, with the values above which that is worth a look, or too much. */
const utilisation = (warning: number, danger: number): WidgetDisplayOptions => ({
  valueFormatting: PCT,
  gaugeMax: 100,
  thresholds: [
    { operator: 'greater_than', value: danger, statusVariant: 'danger' },
    { operator: 'greater_than', value: warning, statusVariant: 'warning' },
    // Exactly at the limit is fine too.
    { operator: 'less_than', value: warning + 0.0001, statusVariant: 'success' },
  ],
});

/**
 * Averages over samples, so a host with more samples in the window weighs more. With limits 60 and
 * 80, a reading of 60 is success, 60.1 and 80 are warning, 80.1 is danger. Rounding to one decimal
 * also keeps values out of the sliver between 60 and 60.0001, where success and warning would both
 * match.
 */
const cpu: WidgetSpec = {
  id: 'inf-cpu',
  type: 'gauge',
  title: 'CPU',
  subtitle: 'Average utilisation',
  w: 3,
  h: 3,
  source: sql(`SELECT round(avg(cpu_pct), 1) AS cpu FROM ${SAMPLES}`),
  query: { metricFields: [m('cpu')] },
  display: utilisation(60, 80),
};

const memory: WidgetSpec = {
  id: 'inf-mem',
  type: 'gauge',
  title: 'Memory',
  subtitle: 'Average utilisation',
  w: 3,
  h: 3,
  source: sql(`SELECT round(avg(mem_pct), 1) AS mem FROM ${SAMPLES}`),
  query: { metricFields: [m('mem')] },
  display: utilisation(70, 85),
};

/**
 * Takes the maximum because an average would hide one full volume: readings of 40, 50 and 96 show
 * 96, not 62. The window does not apply, and a host without a row at the newest timestamp in the
 * table is not counted.
 */
const disk: WidgetSpec = {
  id: 'inf-disk',
  type: 'gauge',
  title: 'Disk',
  subtitle: 'Fullest volume now',
  w: 3,
  h: 3,
  source: sql(`SELECT max(disk_pct) AS disk FROM ${LATEST_SAMPLES}`),
  query: { metricFields: [m('disk')] },
  display: utilisation(70, 85),
};

/**
 * The comparison yields 1 or 0, so its sum counts the healthy samples: 1437 of 1440 gives 99.79.
 * The factor 100.0 forces decimal division; with integers the quotient would drop to 0 or 1. No
 * samples gives NULL instead of 0, which would read as a total outage. The scale starts at 95, so
 * the target of 99.5 sits nine tenths of the way along.
 */
const availability: WidgetSpec = {
  id: 'inf-availability',
  type: 'gauge',
  title: 'Availability',
  subtitle: 'Healthy samples · SLO 99.5%',
  w: 3,
  h: 3,
  source: sql(`
    SELECT round(100.0 * sum(status = 'Healthy') / nullif(count(*), 0), 2) AS availability
    FROM ${SAMPLES}`),
  query: { metricFields: [m('availability')] },
  display: {
    valueFormatting: { type: 'percent', decimals: 2 },
    gaugeMin: 95,
    gaugeMax: 100,
    gaugeTarget: 99.5,
  },
};

/**
 * Returns raw samples and leaves the averaging to the query, which groups by hour and host:
 * readings of 40 and 60 within one hour become a point at 50. Both dimensions are needed, since
 * without host the lines would merge into one.
 */
const cpuByHost: WidgetSpec = {
  id: 'inf-cpu-trend',
  type: 'line_chart',
  title: 'CPU by host',
  subtitle: 'Hourly average, %',
  w: 6,
  h: 4,
  source: sql(`SELECT ts, host, cpu_pct FROM ${SAMPLES} ORDER BY host, ts`),
  query: {
    metricFields: [m('cpu_pct', 'avg')],
    dimensionFields: [d('ts', { dateBucket: 'hour' }), d('host')],
    limit: 400,
  },
  display: { valueFormatting: PCT },
};

/**
 * Kept apart by host so that a slow climb stays visible: one host of five going from 50 to 90
 * would move a common average by just 8 points.
 */
const memoryByHost: WidgetSpec = {
  id: 'inf-mem-trend',
  type: 'line_chart',
  title: 'Memory by host',
  subtitle: 'Hourly average, % — watch worker-01 creep up',
  w: 6,
  h: 4,
  source: sql(`SELECT ts, host, mem_pct FROM ${SAMPLES} ORDER BY host, ts`),
  query: {
    metricFields: [m('mem_pct', 'avg')],
    dimensionFields: [d('ts', { dateBucket: 'hour' }), d('host')],
    limit: 400,
  },
  display: { valueFormatting: PCT },
};

/**
 * The hour_of_day bucket folds days together, so over seven days the 10 o'clock cell of a host
 * averages its 10 o'clock samples from the whole week. The cell is a mean of stored p95 values,
 * not a p95 computed over the requests.
 */
const latencyHotspots: WidgetSpec = {
  id: 'inf-latency',
  type: 'heatmap',
  title: 'Latency hotspots',
  subtitle: 'p95 latency (ms) by hour of day and host',
  w: 8,
  h: 5,
  source: sql(`SELECT ts, host, p95_latency_ms FROM ${SAMPLES} ORDER BY host`),
  query: {
    metricFields: [m('p95_latency_ms', 'avg')],
    dimensionFields: [d('ts', { dateBucket: 'hour_of_day', alias: 'hour' }), d('host')],
  },
  display: { valueFormatting: unit(' ms') },
};

/**
 * Counts samples, not hosts: a host that was Degraded for part of the window adds to two statuses.
 */
const samplesByStatus: WidgetSpec = {
  id: 'inf-status',
  type: 'status_distribution',
  title: 'Samples by status',
  w: 4,
  h: 2,
  source: sql(`SELECT status, count(*) AS samples FROM ${SAMPLES} GROUP BY status`),
  query: { metricFields: [m('samples')], dimensionFields: [d('status')] },
};

/**
 * Requests add up across samples, while rates have to be averaged: two samples at 2% error are
 * still 2%, not 4%. Each sample counts the same in the averages, however many requests it covers.
 */
const traffic: WidgetSpec = {
  id: 'inf-requests',
  type: 'kpi_grid',
  title: 'Traffic',
  subtitle: 'In the window',
  w: 4,
  h: 3,
  source: sql(`SELECT requests, error_rate, net_in_mbps, net_out_mbps FROM ${SAMPLES}`),
  query: {
    metricFields: [
      m('requests', 'sum', 'Requests'),
      m('error_rate', 'avg', 'Avg error %'),
      m('net_in_mbps', 'avg', 'Avg in (Mbps)'),
      m('net_out_mbps', 'avg', 'Avg out (Mbps)'),
    ],
  },
  display: { valueFormatting: { type: 'compact' } },
};

/**
 * A click sets the host filter, and LATEST_SAMPLES contains that filter, so the table narrows
 * along with the widgets built on SAMPLES. Changing the window leaves these rows as they are.
 */
const hosts: WidgetSpec = {
  id: 'inf-hosts',
  type: 'table',
  title: 'Host health',
  subtitle: 'Latest sample per host · click a host to filter',
  w: 12,
  h: 5,
  source: sql(`
    SELECT host, role, datacenter, cpu_pct, mem_pct, disk_pct, requests, error_rate, p95_latency_ms,
      status, ts
    FROM ${LATEST_SAMPLES} ORDER BY status DESC, cpu_pct DESC`),
  display: {
    tableColumns: [
      col('host', 'Host', 'code'),
      col('role', 'Role'),
      col('datacenter', 'Data centre'),
      col('cpu_pct', 'CPU', 'progress_bar', { width: 130 }),
      col('mem_pct', 'Memory', 'progress_bar', { width: 130 }),
      col('disk_pct', 'Disk', 'progress_bar', { width: 130 }),
      col('p95_latency_ms', 'p95', 'number', { align: 'right', formatting: unit(' ms') }),
      col('status', 'Status', 'status_badge', { badgeMap: HOST_STATUS }),
    ],
    actions: [crossFilter('inf-host-filter', 'host', 'host', 'on_row_click')],
  },
};

/**
 * The 30 days are fixed in the statement and do not follow the window filter. The cutoff is a bare
 * date, so a deployment at any time on that first day is included when deployed_at is ISO text.
 * The CASE puts successes first, then rollbacks, then whatever remains.
 */
const deploymentsPerDay: WidgetSpec = {
  id: 'inf-deploys',
  type: 'bar_chart',
  title: 'Deployments per day',
  subtitle: 'Last 30 days, by outcome',
  w: 8,
  h: 4,
  source: sql(`
    SELECT deployed_at, status FROM deployments
    WHERE deployed_at >= date('now', 'localtime', '-30 days')
    ORDER BY CASE status WHEN 'Succeeded' THEN 0 WHEN 'Rolled back' THEN 1 ELSE 2 END`),
  query: {
    metricFields: [m('status', 'count')],
    dimensionFields: [d('deployed_at', { dateBucket: 'day' }), d('status')],
  },
  display: { chartStacked: true, valueFormatting: INT },
};

/**
 * The limit of 25 stands in both the SQL and the query, so raising one alone shows no more
 * entries. Joining with || gives NULL as soon as one part is NULL, which would blank the whole
 * line. Whole seconds divide without a fraction: 150 becomes 2 min. The names in fieldMap are the
 * aliases of the SELECT.
 */
const recentDeployments: WidgetSpec = {
  id: 'inf-deploy-log',
  type: 'timeline',
  title: 'Recent deployments',
  w: 4,
  h: 4,
  source: sql(`
    SELECT service || ' ' || version || ' → ' || environment AS title,
      deployed_by || ' · ' || change_summary || ' · ' || (duration_sec / 60) || ' min' AS detail,
      status, deployed_at
    FROM deployments ORDER BY deployed_at DESC LIMIT 25`),
  query: { limit: 25 },
  display: {
    fieldMap: { title: 'title', subtitle: 'detail', status: 'status', time: 'deployed_at' },
  },
};

/**
 * Passes duration_sec on in seconds because the column's duration format does the conversion,
 * unlike the timeline, which divides in SQL. Rows come newest first, so a cap of 200 keeps the
 * latest.
 */
const deploymentHistory: WidgetSpec = {
  id: 'inf-deploy-table',
  type: 'table',
  title: 'Deployment history',
  subtitle: 'Failures and rollbacks highlighted',
  w: 12,
  h: 5,
  source: sql(`
    SELECT deployed_at, service, version, environment, deployed_by, status, duration_sec, commit_sha,
      change_summary
    FROM deployments ORDER BY deployed_at DESC`),
  query: { limit: 200 },
  display: {
    tableColumns: [
      col('deployed_at', 'When', 'date_time', { formatting: { type: 'short_datetime' } }),
      col('service', 'Service', 'code'),
      col('version', 'Version', 'code'),
      col('environment', 'Environment'),
      col('deployed_by', 'By', 'user_avatar'),
      col('status', 'Outcome', 'status_badge', { badgeMap: DEPLOY_STATUS }),
      col('duration_sec', 'Duration', 'number', {
        align: 'right',
        formatting: { type: 'duration' },
      }),
      col('commit_sha', 'Commit', 'code'),
      col('change_summary', 'Change'),
    ],
  },
};
