/*
 * Builds a sales dashboard over the single table crm_deals, with the owner, product and region
 * filters reaching the widgets through CHOSEN. OPEN, WON and CREATED are the three slices of deals
 * that most statements start from, and a widget adds conditions by appending AND. The period
 * filter is labelled Created, but what it limits depends on the date column a statement passes to
 * inPeriod: created_at in some, closed_at in others. The open-deal widgets, the quota gauge and
 * the recent wins ignore it.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';

import { crossFilter, inspect } from '../demo-dashboard-kit/actions';
import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { periodFilter } from '../demo-dashboard-kit/filters';
import { badges, col, INT, PCT, SAR, unit } from '../demo-dashboard-kit/formats';
import { d, m } from '../demo-dashboard-kit/query';
import { inPeriod, matches, sql } from '../demo-dashboard-kit/sources';
import { amount, columnFilter } from './columns';
import { comparedCard, periodKpiSql, ratioKpiSql } from './compared-card';

const SALES_CRM_ID = 'seed-demo-sales-crm';
/** Of the whole team. */
const QUARTER_QUOTA_SAR = 6_000_000;

/**
 * The second argument or the first alone is not enough to go by, as both are spelled alike; keep
 * the column names and the filter ids in salesCrmDashboard in step with these.
 */
const CHOSEN = [
  matches('owner', 'owner'),
  matches('product', 'product'),
  matches('region', 'region'),
].join(' AND ');
/**
 * Open means not closed: a newly added closing stage would count as open until it is listed here.
 * A deal whose stage is NULL drops out, because NOT IN then yields NULL. No period applies, so old
 * deals stay in the pipeline.
 */
const OPEN = `crm_deals WHERE stage NOT IN ('Closed Won', 'Closed Lost') AND ${CHOSEN}`;
/**
 * Carries no date condition; a widget that needs one appends it for closed_at or created_at.
 */
const WON = `crm_deals WHERE stage = 'Closed Won' AND ${CHOSEN}`;
/**
 * Covers deals of whatever stage, closed ones included, as long as they were created in the
 * period.
 */
const CREATED = `crm_deals WHERE ${inPeriod('created_at')} AND ${CHOSEN}`;

const STAGE = badges({
  Lead: 'neutral',
  Qualified: 'info',
  Proposal: 'info',
  Negotiation: 'warning',
  'Closed Won': 'success',
  'Closed Lost': 'danger',
});

/** The deals of a sales team. */
export const salesCrmDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: SALES_CRM_ID,
      name: 'Sales Pipeline & CRM',
      description:
        'Pipeline health, weighted forecast, win rate and quota for a four-person Saudi B2B sales team.',
      category: 'Sales & CRM',
      tags: ['sample', 'sales', 'crm', 'sql'],
      filters: [
        periodFilter('12m', [], 'Created'),
        columnFilter('owner', 'Owner', 'crm_deals'),
        columnFilter('product', 'Product', 'crm_deals'),
        columnFilter('region', 'Region', 'crm_deals'),
      ],
    },
    [
      [openPipeline, forecast, wonRevenue, winRate],
      [funnel, pipelineByOwner, leadSources],
      [wonByMonth, quota],
      [openDeals, recentWins],
      [whereWeWin, salesCycle],
    ],
  );

/**
 * Returns one row per open deal and leaves the aggregation to the metric, which names no function
 * and so relies on the default of m().
 */
const openPipeline: WidgetSpec = {
  id: 'crm-open',
  type: 'kpi',
  title: 'Open pipeline',
  subtitle: 'Value of deals still in play',
  w: 3,
  h: 2,
  source: sql(`SELECT amount_sar FROM ${OPEN}`),
  query: { metricFields: [m('amount_sar')] },
  display: { icon: 'layers', valueFormatting: SAR },
};

/**
 * Reads weighted_sar as stored. A different probability rule has to change that column, not this
 * widget.
 */
const forecast: WidgetSpec = {
  id: 'crm-weighted',
  type: 'kpi',
  title: 'Weighted forecast',
  subtitle: 'Pipeline × stage probability',
  w: 3,
  h: 2,
  source: sql(`SELECT weighted_sar FROM ${OPEN}`),
  query: { metricFields: [m('weighted_sar')] },
  display: { icon: 'target', valueFormatting: SAR, colorTheme: 'info' },
};

/**
 * The CASE has no ELSE, so deals not won contribute NULL, which sum skips: one won at 100,000 and
 * one lost at 50,000 give 100,000. The stage test sits in the expression because the helper
 * receives the whole table and the shared filters. Dating by closed_at credits a deal to the time
 * it was won.
 */
const wonRevenue = comparedCard({
  id: 'crm-won',
  title: 'Won revenue',
  statement: periodKpiSql(
    'crm_deals',
    'closed_at',
    "sum(CASE stage WHEN 'Closed Won' THEN amount_sar END)",
    CHOSEN,
  ),
  display: { icon: 'coin', valueFormatting: SAR, colorTheme: 'success', kpiShowSparkline: true },
});

/**
 * Deals still open count on neither side. Six won and nine lost give 100.0 * 6 / 15 = 40, which
 * gets no badge, as do exactly 35 and 50. With nothing closed the divisor becomes NULL and so does
 * the rate, instead of a misleading 0.
 */
const winRate = comparedCard({
  id: 'crm-winrate',
  title: 'Win rate',
  subtitle: 'Won of closed deals',
  statement: ratioKpiSql(
    'crm_deals',
    'closed_at',
    "100.0 * sum(stage = 'Closed Won') / nullif(sum(stage IN ('Closed Won', 'Closed Lost')), 0)",
    CHOSEN,
  ),
  display: {
    icon: 'award',
    valueFormatting: PCT,
    thresholds: [
      { operator: 'less_than', value: 35, statusVariant: 'danger', badgeLabel: 'Low' },
      { operator: 'greater_than', value: 50, statusVariant: 'success', badgeLabel: 'Strong' },
    ],
  },
});

/**
 * Counts how far deals got, not where they stand: one lost after reaching rank 3 still adds to
 * Lead, Qualified and Proposal. Each bar therefore includes the deals that went further, except
 * the last, which tests the stage itself because losing also closes a deal. The branches are
 * written in funnel order and take their column names from the first SELECT. An empty stage still
 * returns a row with 0.
 */
const funnel: WidgetSpec = {
  id: 'crm-funnel',
  type: 'funnel',
  title: 'Pipeline funnel',
  subtitle: 'Deals reaching each stage',
  w: 4,
  h: 5,
  source: sql(`
    WITH created AS (SELECT stage, furthest_stage_rank AS furthest FROM ${CREATED})
    SELECT 'Lead' AS stage, count(*) AS deals FROM created
    UNION ALL SELECT 'Qualified', count(*) FROM created WHERE furthest >= 2
    UNION ALL SELECT 'Proposal', count(*) FROM created WHERE furthest >= 3
    UNION ALL SELECT 'Negotiation', count(*) FROM created WHERE furthest >= 4
    UNION ALL SELECT 'Closed Won', count(*) FROM created WHERE stage = 'Closed Won'`),
  query: { metricFields: [m('deals', 'sum', 'Deals')], dimensionFields: [d('stage')] },
  display: { valueFormatting: INT },
};

/**
 * Sorts by stage_rank because names would sort as Lead, Negotiation, Proposal, Qualified. Clicking
 * an owner also narrows this chart, since OPEN contains the owner filter.
 */
const pipelineByOwner: WidgetSpec = {
  id: 'crm-stage-owner',
  type: 'bar_chart',
  title: 'Open pipeline by owner',
  subtitle: 'Stacked by stage · click an owner to filter',
  w: 5,
  h: 5,
  source: sql(`SELECT owner, stage, amount_sar FROM ${OPEN} ORDER BY owner, stage_rank`),
  query: { metricFields: [m('amount_sar')], dimensionFields: [d('owner'), d('stage')] },
  display: {
    chartHorizontal: true,
    chartStacked: true,
    valueFormatting: SAR,
    actions: [crossFilter('crm-owner-filter', 'owner', 'owner')],
  },
};

/**
 * The SQL has already counted, so the metric adds up a single row per source. Counting again there
 * would give 1 for each slice.
 */
const leadSources: WidgetSpec = {
  id: 'crm-sources',
  type: 'pie_donut',
  title: 'Lead sources',
  subtitle: 'Deals created',
  w: 3,
  h: 5,
  source: sql(`
    SELECT source, count(*) AS deals FROM ${CREATED} GROUP BY source ORDER BY deals DESC`),
  query: { metricFields: [m('deals', 'sum', 'Deals')], dimensionFields: [d('source')] },
  display: { chartInnerRadius: 55 },
};

/**
 * The first seven characters of a date like 2025-03-14 are 2025-03, which sorts in time order as
 * text. The period is applied to closed_at, so a deal created earlier but won within it is
 * included.
 */
const wonByMonth: WidgetSpec = {
  id: 'crm-won-trend',
  type: 'bar_chart',
  title: 'Won revenue by month',
  subtitle: 'Split by product',
  w: 8,
  h: 4,
  source: sql(`
    SELECT substr(closed_at, 1, 7) AS month, product, amount_sar
    FROM ${WON} AND ${inPeriod('closed_at')} ORDER BY month`),
  query: { metricFields: [m('amount_sar')], dimensionFields: [d('month'), d('product')] },
  display: { chartStacked: true, valueFormatting: SAR },
};

/**
 * Steps back to the first day of the quarter: in August (8 - 1) % 3 = 1, so July 1; in July 0, so
 * the same month. Going to the start of the month first matters, since May 31 less one month would
 * overflow from April 31 to May 1. Wins of 4.5 million give 75, and total() makes no wins 0 rather
 * than NULL. The quota stays the team's even when one owner is selected.
 */
const quota: WidgetSpec = {
  id: 'crm-quota',
  type: 'gauge',
  title: 'Quarter quota',
  subtitle: 'Won this quarter vs SAR 6M team quota',
  w: 4,
  h: 4,
  source: sql(`
    SELECT round(100.0 * total(amount_sar) / ${QUARTER_QUOTA_SAR}, 1) AS attainment
    FROM ${WON} AND closed_at >= date('now', 'localtime', 'start of month',
      '-' || ((strftime('%m', 'now', 'localtime') - 1) % 3) || ' months')`),
  query: { metricFields: [m('attainment')] },
  display: { valueFormatting: PCT, gaugeMin: 0, gaugeMax: 130, gaugeTarget: 100 },
};

/**
 * The key _inspect matches no column of the SELECT; it holds a button, and sorting is off because
 * there is no value to sort by.
 */
const openDeals: WidgetSpec = {
  id: 'crm-deals',
  type: 'table',
  title: 'Open deals',
  subtitle: 'Largest first',
  w: 8,
  h: 6,
  source: sql(`
    SELECT deal_name, company, owner, stage, amount_sar, probability, weighted_sar, expected_close,
      days_open, industry, region, source
    FROM ${OPEN} ORDER BY amount_sar DESC`),
  query: { limit: 200 },
  display: {
    tableColumns: [
      col('company', 'Company'),
      col('owner', 'Owner', 'user_avatar'),
      col('stage', 'Stage', 'status_badge', { badgeMap: STAGE }),
      amount('amount_sar', 'Amount'),
      col('probability', 'Probability', 'progress_bar', { width: 120 }),
      col('expected_close', 'Expected close', 'date_time', { formatting: { type: 'short_date' } }),
      col('days_open', 'Age (d)', 'number', { align: 'right' }),
      col('_inspect', '', 'action_button', {
        width: 90,
        sortable: false,
        actionConfig: inspect('crm-inspect', 'Details'),
      }),
    ],
  },
};

/**
 * Shows the latest wins regardless of the period. Both limits of 25 must change together to
 * lengthen the list.
 */
const recentWins: WidgetSpec = {
  id: 'crm-recent-wins',
  type: 'list',
  title: 'Recent wins',
  subtitle: 'Latest closed-won deals',
  w: 4,
  h: 6,
  source: sql(`
    SELECT company, product || ' · ' || owner AS detail, amount_sar, closed_at, stage
    FROM ${WON} ORDER BY closed_at DESC LIMIT 25`),
  query: { limit: 25 },
  display: {
    valueFormatting: SAR,
    fieldMap: {
      title: 'company',
      subtitle: 'detail',
      value: 'amount_sar',
      time: 'closed_at',
      status: 'stage',
    },
  },
};

/**
 * Applies the period to created_at, whereas the monthly chart uses closed_at, so the two can count
 * different wins: a deal created before the period and won within it appears there but not here.
 */
const whereWeWin: WidgetSpec = {
  id: 'crm-industry-owner',
  type: 'heatmap',
  title: 'Where we win',
  subtitle: 'Closed-won deals by industry and owner',
  w: 6,
  h: 4,
  source: sql(`
    SELECT industry, owner, deal_name
    FROM ${WON} AND ${inPeriod('created_at')} ORDER BY industry`),
  query: {
    metricFields: [m('deal_name', 'count')],
    dimensionFields: [d('industry'), d('owner')],
  },
};

/**
 * Averages won and lost deals alike, over those created in the period. Open deals are left out
 * because they have no closing to measure up to.
 */
const salesCycle: WidgetSpec = {
  id: 'crm-cycle',
  type: 'bar_chart',
  title: 'Sales cycle',
  subtitle: 'Average days to close, by product',
  w: 6,
  h: 4,
  source: sql(`
    SELECT product, days_open FROM ${CREATED} AND stage IN ('Closed Won', 'Closed Lost')`),
  query: {
    metricFields: [m('days_open', 'avg', 'Avg days to close')],
    dimensionFields: [d('product')],
  },
  display: { chartHorizontal: true, valueFormatting: unit(' d') },
};
