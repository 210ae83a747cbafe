/*
 * Builds the definition of one dashboard over the support_tickets table: three column filters and
 * a period, then four rows of widgets. The widgets share SQL fragments: TICKETS follows the chosen
 * period, OPEN leaves it out, and both carry the conditions of CHOSEN. The compared cards take
 * CHOSEN alone, with the date column named separately. supportDashboard reads the widget constants
 * only when it is called, which is why they can stand below it; calling it while this module is
 * still loading would fail.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';

import { crossFilter, inspect } from '../demo-dashboard-kit/actions';
import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { optionsFilter, periodFilter } from '../demo-dashboard-kit/filters';
import { badges, col, DEC1, INT, PCT, unit } from '../demo-dashboard-kit/formats';
import { d, f, m } from '../demo-dashboard-kit/query';
import { inPeriod, matches, sql } from '../demo-dashboard-kit/sources';
import { columnFilter } from './columns';
import { comparedCard, periodKpiSql, ratioKpiSql } from './compared-card';

const SUPPORT_ID = 'seed-demo-support';

/**
 * Has to name the same keys as the channel, priority and agent filters of the dashboard. A filter
 * that is added there but not here would show up without narrowing any widget.
 */
const CHOSEN = [
  matches('channel', 'channel'),
  matches('priority', 'priority'),
  matches('agent', 'agent'),
].join(' AND ');
/**
 * Goes straight after FROM and already holds a WHERE, so a widget can go on with AND or GROUP BY,
 * but not with a second WHERE.
 */
const TICKETS = `support_tickets WHERE ${inPeriod('created_at')} AND ${CHOSEN}`;
/**
 * Without a period on purpose of the count: a ticket from last year that is still pending belongs
 * to the backlog even when the period filter says 30 days.
 */
const OPEN = `support_tickets WHERE status IN ('Open', 'In Progress', 'Pending') AND ${CHOSEN}`;

/**
 * The keys have to match the status values in the SQL letter for letter, including the space in
 * 'In Progress'.
 */
const TICKET_STATUS = badges({
  Open: 'warning',
  'In Progress': 'info',
  Pending: 'neutral',
  Resolved: 'success',
  Closed: 'success',
});
/**
 * The same four names occur in the priority filter and in the CASE that sorts the queue, so a new
 * priority has to be added in all three places.
 */
const TICKET_PRIORITY = badges({
  Urgent: 'danger',
  High: 'warning',
  Normal: 'info',
  Low: 'neutral',
});

/** The tickets of a support team. */
export const supportDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: SUPPORT_ID,
      name: 'Customer Support Desk',
      description:
        'Volume, backlog, first response, SLA and CSAT across WhatsApp, email, live chat and phone — Arabic and English.',
      category: 'Operations',
      tags: ['sample', 'support', 'sla', 'sql'],
      refreshInterval: 300,
      filters: [
        periodFilter('30d'),
        optionsFilter('channel', 'Channel', ['WhatsApp', 'Email', 'Live chat', 'Phone', 'Portal']),
        optionsFilter('priority', 'Priority', ['Urgent', 'High', 'Normal', 'Low']),
        columnFilter('agent', 'Agent', 'support_tickets'),
      ],
    },
    [
      [volume, backlog, firstResponse, satisfaction],
      [byDay, serviceLevel, categories],
      [arrivals, agents],
      [queue, [byStatus, unhappyCustomers]],
    ],
  );

/**
 * Gets CHOSEN instead of TICKETS, because TICKETS is already tied to the chosen period. A rise in
 * tickets counts as a change for the worse here.
 */
const volume = comparedCard({
  id: 'sup-volume',
  title: 'Tickets',
  statement: periodKpiSql('support_tickets', 'created_at', 'count(*)', CHOSEN),
  display: {
    icon: 'ticket',
    valueFormatting: INT,
    kpiShowSparkline: true,
    kpiLowerIsBetter: true,
  },
});

/**
 * OPEN has no period, so this is a plain card without a comparison. A backlog of 45 meets both of
 * the first two thresholds, and the higher bound is listed first; 30 meets only the second.
 */
const backlog: WidgetSpec = {
  id: 'sup-backlog',
  type: 'kpi',
  title: 'Open backlog',
  subtitle: 'Open, in progress or pending',
  w: 3,
  h: 2,
  source: sql(`SELECT count(*) AS tickets FROM ${OPEN}`),
  query: { metricFields: [m('tickets')] },
  display: {
    icon: 'layers',
    valueFormatting: INT,
    thresholds: [
      { operator: 'greater_than', value: 40, statusVariant: 'danger', badgeLabel: 'Overloaded' },
      { operator: 'greater_than', value: 20, statusVariant: 'warning', badgeLabel: 'Busy' },
      // Exactly 20 are healthy too.
      { operator: 'less_than', value: 20.0001, statusVariant: 'success', badgeLabel: 'Healthy' },
    ],
    alert: { enabled: true, channels: ['desktop', 'toast'] },
  },
};

/**
 * SQL's avg() skips rows where first_response_min is null, so tickets without a value don't pull
 * the average down. With no values at all it gives null, not 0.
 */
const firstResponse = comparedCard({
  id: 'sup-frt',
  title: 'First response',
  subtitle: 'Average minutes',
  statement: ratioKpiSql('support_tickets', 'created_at', 'avg(first_response_min)', CHOSEN),
  display: { icon: 'clock', valueFormatting: unit(' min'), kpiLowerIsBetter: true },
});

/**
 * 3.9 is below target and 4.5 is excellent, while values from 4 up to and including 4.4 meet
 * neither threshold and get no label. Tickets without a rating are left out by avg().
 */
const satisfaction = comparedCard({
  id: 'sup-csat',
  title: 'CSAT',
  subtitle: 'Average rating out of 5',
  statement: ratioKpiSql('support_tickets', 'created_at', 'avg(csat)', CHOSEN),
  display: {
    icon: 'star',
    valueFormatting: unit(' / 5', 2),
    thresholds: [
      { operator: 'less_than', value: 4, statusVariant: 'danger', badgeLabel: 'Below target' },
      { operator: 'greater_than', value: 4.4, statusVariant: 'success', badgeLabel: 'Excellent' },
    ],
  },
});

/**
 * The SQL hands over one row per ticket, and the query below does the counting, once for each pair
 * of day and channel.
 */
const byDay: WidgetSpec = {
  id: 'sup-daily',
  type: 'area_chart',
  title: 'Tickets per day',
  subtitle: 'By channel',
  w: 6,
  h: 4,
  source: sql(`SELECT created_at, channel FROM ${TICKETS}`),
  query: {
    metricFields: [m('channel', 'count')],
    dimensionFields: [d('created_at', { dateBucket: 'day' }), d('channel')],
    limit: 120,
  },
  display: { chartStacked: true, chartSmooth: false, valueFormatting: INT },
};

/**
 * In SQLite sla_breached = 0 is 1 or 0, so the sum counts the tickets that kept the SLA. The 100.0
 * makes the division a decimal one, and nullif turns an empty period into null. With 47 of 50 kept
 * the result is 94.0, just short of the target.
 */
const serviceLevel: WidgetSpec = {
  id: 'sup-sla',
  type: 'gauge',
  title: 'SLA compliance',
  subtitle: 'Target 95%',
  w: 3,
  h: 4,
  source: sql(`
    SELECT round(100.0 * sum(sla_breached = 0) / nullif(count(*), 0), 1) AS sla FROM ${TICKETS}`),
  query: { metricFields: [m('sla')] },
  display: { valueFormatting: PCT, gaugeMin: 50, gaugeMax: 100, gaugeTarget: 95 },
};

/**
 * The SQL already gives one row per category, so the sum in the query adds up a single number and
 * leaves it as it is.
 */
const categories: WidgetSpec = {
  id: 'sup-categories',
  type: 'pie_donut',
  title: 'Why customers contact us',
  subtitle: 'Tickets by category',
  w: 3,
  h: 4,
  source: sql(`
    SELECT category, count(*) AS tickets FROM ${TICKETS} GROUP BY category ORDER BY tickets DESC`),
  query: { metricFields: [m('tickets', 'sum', 'Tickets')], dimensionFields: [d('category')] },
  display: { chartInnerRadius: 55 },
};

/**
 * One column is bucketed twice, and the aliases keep the two dimensions apart. A ticket from a
 * Monday at 09:30 is counted in the cell of Monday and hour 9.
 */
const arrivals: WidgetSpec = {
  id: 'sup-hours',
  type: 'heatmap',
  title: 'When tickets arrive',
  subtitle: 'Weekday × hour of day',
  w: 8,
  h: 5,
  source: sql(`SELECT created_at FROM ${TICKETS}`),
  query: {
    metricFields: [m('created_at', 'count')],
    dimensionFields: [
      d('created_at', { dateBucket: 'hour_of_day', alias: 'hour' }),
      d('created_at', { dateBucket: 'day_of_week', alias: 'weekday' }),
    ],
  },
};

/**
 * Counts tickets that were created in the period and are resolved by now, whenever that happened.
 * Agents with none stay in the list with 0. A click puts the agent of the bar into the agent
 * filter, which CHOSEN passes on to every widget, this one included.
 */
const agents: WidgetSpec = {
  id: 'sup-agents',
  type: 'bar_chart',
  title: 'Agent leaderboard',
  subtitle: 'Resolved tickets · click to filter',
  w: 4,
  h: 5,
  source: sql(`
    SELECT agent, sum(status IN ('Resolved', 'Closed')) AS resolved
    FROM ${TICKETS} GROUP BY agent ORDER BY resolved DESC`),
  query: { metricFields: [m('resolved', 'sum', 'Resolved')], dimensionFields: [d('agent')] },
  display: {
    chartHorizontal: true,
    valueFormatting: INT,
    actions: [crossFilter('sup-agent-filter', 'agent', 'agent')],
  },
};

/**
 * The CASE is needed because sorting by name would put High and Low before Urgent; whatever is not
 * one of the first three comes last. julianday counts in days, hence the 24: a ticket from 1.5
 * days ago is 36.0 hours old. 'localtime' fits only as long as created_at holds local time.
 * Selected fields without a column, such as language, are there for the button that shows the
 * whole record.
 */
const queue: WidgetSpec = {
  id: 'sup-queue',
  type: 'table',
  title: 'Open queue',
  subtitle: 'Urgent and oldest first',
  w: 8,
  h: 6,
  source: sql(`
    SELECT ticket_key, subject, customer, channel, priority, status, agent, language, created_at,
      first_response_min,
      round(24 * (julianday('now', 'localtime') - julianday(created_at)), 1) AS age_hours
    FROM ${OPEN}
    ORDER BY
      CASE priority WHEN 'Urgent' THEN 0 WHEN 'High' THEN 1 WHEN 'Normal' THEN 2 ELSE 3 END,
      created_at`),
  query: { limit: 200 },
  display: {
    tableColumns: [
      col('ticket_key', 'Ticket', 'code', { width: 100 }),
      col('subject', 'Subject'),
      col('customer', 'Customer'),
      col('priority', 'Priority', 'status_badge', { badgeMap: TICKET_PRIORITY }),
      col('status', 'Status', 'status_badge', { badgeMap: TICKET_STATUS }),
      col('agent', 'Agent', 'user_avatar'),
      col('age_hours', 'Age (h)', 'number', { align: 'right', formatting: DEC1 }),
      col('_inspect', '', 'action_button', {
        width: 90,
        sortable: false,
        actionConfig: inspect('sup-inspect', 'Open'),
      }),
    ],
  },
};

/**
 * Its height of 2 and the 4 of the list below it make up the 6 of the queue beside them. A status
 * without tickets has no row.
 */
const byStatus: WidgetSpec = {
  id: 'sup-status',
  type: 'status_distribution',
  title: 'Tickets by status',
  w: 4,
  h: 2,
  source: sql(`SELECT status, count(*) AS tickets FROM ${TICKETS} GROUP BY status`),
  query: { metricFields: [m('tickets')], dimensionFields: [d('status')] },
};

/**
 * The rating is checked in the SQL because LIMIT applies there: a check in the query alone would
 * search only the 30 latest tickets. Tickets without a rating drop out, as null <= 2 is not true.
 * The fieldMap refers to the aliases title and detail, so they have to be renamed together.
 */
const unhappyCustomers: WidgetSpec = {
  id: 'sup-low-csat',
  type: 'list',
  title: 'Follow up: unhappy customers',
  subtitle: 'CSAT 1–2 · call back within a day',
  w: 4,
  h: 4,
  source: sql(`
    SELECT customer || ' — ' || subject AS title,
      agent || ' · ' || channel || ' · ' || language AS detail, csat, resolved_at, category
    FROM ${TICKETS} AND csat <= 2 ORDER BY resolved_at DESC LIMIT 30`),
  query: { filters: [f('csat', 'less_or_equal', 2)], limit: 30 },
  display: {
    valueFormatting: { type: 'number', decimals: 0, prefix: '★ ' },
    fieldMap: {
      title: 'title',
      subtitle: 'detail',
      value: 'csat',
      time: 'resolved_at',
      status: 'category',
    },
  },
};
