/*
 * Builds a retail dashboard from saudi_sales, with sales_targets joining in for the pace gauge.
 * The region, sector and channel filters meet in CHOSEN; SALES adds the period, and the charts and
 * the scorecard aggregate from it. The four cards at the top instead pass the table, date column,
 * expression and CHOSEN to helpers that write the statement. Clicking a region or channel sets the
 * matching filter, which flows back through the same conditions. The pace gauge stands apart: it
 * covers the current month and follows the region filter alone.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';

import { crossFilter } from '../demo-dashboard-kit/actions';
import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { optionsFilter, periodFilter } from '../demo-dashboard-kit/filters';
import { col, INT, PCT, SAR, SAR_EXACT } from '../demo-dashboard-kit/formats';
import { d, m } from '../demo-dashboard-kit/query';
import { inPeriod, matches, sql } from '../demo-dashboard-kit/sources';
import { amount, columnFilter } from './columns';
import { comparedCard, periodKpiSql, ratioKpiSql } from './compared-card';

const SAUDI_MARKET_ID = 'seed-demo-saudi-market';

/**
 * These names must stay equal to the filter ids in saudiMarketDashboard and to the columns of
 * saudi_sales, because the finished text is also handed to the card helpers.
 */
const CHOSEN = [
  matches('region', 'region'),
  matches('sector', 'sector'),
  matches('channel', 'channel'),
].join(' AND ');
/**
 * A fragment to put after FROM. It already holds the WHERE, so statements go on with GROUP BY.
 */
const SALES = `saudi_sales WHERE ${inPeriod('sale_date')} AND ${CHOSEN}`;

/** What a retailer sells in each region of the Kingdom, and when. */
export const saudiMarketDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: SAUDI_MARKET_ID,
      name: 'Saudi Market Analytics',
      description:
        'Revenue, orders and margin across the 13 regions of the Kingdom — sector mix, payment methods (mada, Apple Pay, BNPL), and the Ramadan, Eid, National Day and White Friday seasons.',
      category: 'Analytics',
      tags: ['sample', 'saudi', 'sales', 'sql'],
      filters: [
        periodFilter('12m'),
        columnFilter('region', 'Region', 'saudi_sales'),
        columnFilter('sector', 'Sector', 'saudi_sales'),
        optionsFilter('channel', 'Channel', ['Online', 'Retail Store', 'Marketplace', 'B2B']),
      ],
    },
    [
      [revenue, orders, basket, margin],
      [trend, pace],
      [regions, channels, payments],
      [sectorsByRegion, seasons],
      [sectorsByMonth, notes],
      [scorecard],
    ],
  );

/**
 * Revenue can be added up over days, so it goes through periodKpiSql. The expression must be an
 * aggregate, and the period is left to the helper, which is why CHOSEN is passed and not SALES.
 */
const revenue = comparedCard({
  id: 'sm-revenue',
  title: 'Revenue',
  statement: periodKpiSql('saudi_sales', 'sale_date', 'sum(revenue_sar)', CHOSEN),
  display: { icon: 'coin', valueFormatting: SAR, colorTheme: 'success', kpiShowSparkline: true },
});

const orders = comparedCard({
  id: 'sm-orders',
  title: 'Orders',
  statement: periodKpiSql('saudi_sales', 'sale_date', 'sum(orders)', CHOSEN),
  display: {
    icon: 'shopping-bag',
    valueFormatting: { type: 'compact' },
    colorTheme: 'info',
    kpiShowSparkline: true,
  },
});

/**
 * Divides the totals instead of averaging baskets: 1,000 SAR from 10 orders and 300 SAR from one
 * give 1,300 / 11, about 118, while the mean of 100 and 300 would be 200. Without orders the
 * result is NULL, not a basket of 0.
 */
const basket = comparedCard({
  id: 'sm-basket',
  title: 'Average basket',
  statement: ratioKpiSql(
    'saudi_sales',
    'sale_date',
    'sum(revenue_sar) / nullif(sum(orders), 0)',
    CHOSEN,
  ),
  display: { icon: 'shopping-cart', valueFormatting: SAR_EXACT },
});

/**
 * Taken from the totals, so large sales weigh more than small ones. Revenue of 1,000 and cost of
 * 700 give 30, which lies between the limits and gets no badge; 27.9 is marked Below plan and 34.1
 * Strong. The scorecard repeats this formula by region, so change both together.
 */
const margin = comparedCard({
  id: 'sm-margin',
  title: 'Gross margin',
  statement: ratioKpiSql(
    'saudi_sales',
    'sale_date',
    '100.0 * (sum(revenue_sar) - sum(cost_sar)) / nullif(sum(revenue_sar), 0)',
    CHOSEN,
  ),
  display: {
    icon: 'chart',
    valueFormatting: PCT,
    thresholds: [
      { operator: 'less_than', value: 28, statusVariant: 'danger', badgeLabel: 'Below plan' },
      { operator: 'greater_than', value: 34, statusVariant: 'success', badgeLabel: 'Strong' },
    ],
  },
});

/**
 * Sums twice, by day in SQL and by week in the query, which is harmless for totals but would
 * distort an average. Orders get an axis of their own because on the revenue scale their line
 * would lie flat near zero.
 */
const trend: WidgetSpec = {
  id: 'sm-trend',
  type: 'combo_chart',
  title: 'Revenue & orders',
  subtitle: 'Weekly — note the Ramadan, Eid and National Day peaks',
  w: 8,
  h: 4,
  source: sql(`
    SELECT sale_date, sum(revenue_sar) AS revenue, sum(orders) AS orders
    FROM ${SALES} GROUP BY sale_date ORDER BY sale_date`),
  query: {
    metricFields: [
      m('revenue', 'sum', 'Revenue (SAR)', { axis: 'left' }),
      m('orders', 'sum', 'Orders', { axis: 'right' }),
    ],
    dimensionFields: [d('sale_date', { dateBucket: 'week' })],
    limit: 120,
  },
  display: { valueFormatting: SAR },
};

/**
 * Scales the month so far up to a full month: 1.2 million of a 3 million target is 40%, and on day
 * 10 of 30 that becomes 40 * 30 / 10 = 120. The last day comes from going to the start of the
 * month, one month on and one day back; without the first step, January 31 would overflow past
 * February. Starting from 100.0 keeps the divisions decimal. Sector and channel are left out on
 * both sides so that revenue and target cover the same ground. A missing or zero target gives
 * NULL.
 */
const pace: WidgetSpec = {
  id: 'sm-pace',
  type: 'gauge',
  title: 'Month-to-date pace',
  subtitle: 'Revenue vs the region target, adjusted for days elapsed',
  w: 4,
  h: 4,
  source: sql(`
    WITH today AS (
      SELECT strftime('%Y-%m', 'now', 'localtime') AS month,
        strftime('%d', 'now', 'localtime') AS day,
        strftime('%d', 'now', 'localtime', 'start of month', '+1 month', '-1 day') AS days
    )
    SELECT round(
      100.0 * (SELECT total(revenue_sar) FROM saudi_sales
          WHERE substr(sale_date, 1, 7) = today.month AND ${matches('region', 'region')})
        / nullif((SELECT sum(target_sar) FROM sales_targets
          WHERE month = today.month AND ${matches('region', 'region')}), 0)
        * days / day, 1
    ) AS pace
    FROM today`),
  query: { metricFields: [m('pace')] },
  display: { valueFormatting: PCT, gaugeMin: 0, gaugeMax: 130, gaugeTarget: 100 },
};

/**
 * SALES contains the region filter, so after a click this chart too is reduced to the chosen
 * region.
 */
const regions: WidgetSpec = {
  id: 'sm-regions',
  type: 'bar_chart',
  title: 'Revenue by region',
  subtitle: 'Click a region to filter the dashboard',
  w: 6,
  h: 5,
  source: sql(`
    SELECT region, sum(revenue_sar) AS revenue
    FROM ${SALES} GROUP BY region ORDER BY revenue DESC`),
  query: {
    metricFields: [m('revenue', 'sum', 'Revenue (SAR)')],
    dimensionFields: [d('region')],
  },
  display: {
    chartHorizontal: true,
    valueFormatting: SAR,
    actions: [crossFilter('sm-region-filter', 'region', 'region')],
  },
};

/**
 * The clicked value goes to the channel filter, whose options are a fixed list in
 * saudiMarketDashboard. A channel added to the data gets a slice here by itself, but has to be
 * added to that list by hand.
 */
const channels: WidgetSpec = {
  id: 'sm-channels',
  type: 'pie_donut',
  title: 'Sales channels',
  subtitle: 'Share of revenue · click to filter',
  w: 3,
  h: 5,
  source: sql(`
    SELECT channel, sum(revenue_sar) AS revenue
    FROM ${SALES} GROUP BY channel ORDER BY revenue DESC`),
  query: { metricFields: [m('revenue', 'sum', 'Revenue')], dimensionFields: [d('channel')] },
  display: {
    chartInnerRadius: 55,
    valueFormatting: SAR,
    actions: [crossFilter('sm-channel-filter', 'channel', 'channel')],
  },
};

/**
 * Shares are by number of orders, not revenue, so a method used for many small purchases looks
 * larger here than its turnover would suggest. It has no click action, as the dashboard has no
 * payment filter.
 */
const payments: WidgetSpec = {
  id: 'sm-payments',
  type: 'pie_donut',
  title: 'Payment methods',
  subtitle: 'mada, wallets and BNPL (Tabby, Tamara)',
  w: 3,
  h: 5,
  source: sql(`
    SELECT payment_method, sum(orders) AS orders
    FROM ${SALES} GROUP BY payment_method ORDER BY orders DESC`),
  query: { metricFields: [m('orders', 'sum', 'Orders')], dimensionFields: [d('payment_method')] },
  display: { chartInnerRadius: 55, valueFormatting: { type: 'compact' } },
};

/**
 * The inner sum is the revenue of a cell, the outer one adds the cells of a region, and that total
 * ranks the regions. A region with 5 and 4 thus comes before one with 8 and 0, although the latter
 * has the largest cell. Sorting by region next keeps the rows of two regions with equal totals
 * from mixing.
 */
const sectorsByRegion: WidgetSpec = {
  id: 'sm-heatmap',
  type: 'heatmap',
  title: 'Sector strength by region',
  subtitle: 'Revenue, SAR',
  w: 8,
  h: 5,
  source: sql(`
    SELECT region, sector, sum(revenue_sar) AS revenue
    FROM ${SALES} GROUP BY region, sector
    ORDER BY sum(sum(revenue_sar)) OVER (PARTITION BY region) DESC, region, sector`),
  query: { metricFields: [m('revenue')], dimensionFields: [d('region'), d('sector')] },
  display: { valueFormatting: SAR },
};

/**
 * Divides by distinct dates because a date can have many rows. Seasons of different length become
 * comparable: 900,000 over 30 days is 30,000 a day and ranks below 600,000 over 10 days, which is
 * 60,000. Dates without a sale are not in the divisor.
 */
const seasons: WidgetSpec = {
  id: 'sm-seasons',
  type: 'bar_chart',
  title: 'Seasonality',
  subtitle: 'Average daily revenue by season',
  w: 4,
  h: 5,
  source: sql(`
    SELECT season, sum(revenue_sar) / count(DISTINCT sale_date) AS per_day
    FROM ${SALES} GROUP BY season ORDER BY per_day DESC`),
  query: {
    metricFields: [m('per_day', 'sum', 'Avg daily revenue')],
    dimensionFields: [d('season')],
  },
  display: { chartHorizontal: true, valueFormatting: SAR },
};

/**
 * GROUP BY 1 refers to the first selected column, the month text, so putting another column in
 * front would change the grouping. Months at the edges of the period may be incomplete and then
 * show lower.
 */
const sectorsByMonth: WidgetSpec = {
  id: 'sm-sectors',
  type: 'line_chart',
  title: 'Monthly revenue by sector',
  subtitle: 'One line per sector',
  w: 8,
  h: 4,
  source: sql(`
    SELECT substr(sale_date, 1, 7) AS month, sector, sum(revenue_sar) AS revenue
    FROM ${SALES} GROUP BY 1, sector ORDER BY month`),
  query: { metricFields: [m('revenue')], dimensionFields: [d('month'), d('sector')] },
  display: { valueFormatting: SAR },
};

/**
 * Fixed text with no source or query, so the filters do not change it. The blank line between
 * entries makes each a Markdown paragraph; a single line break would run them together.
 */
const notes: WidgetSpec = {
  id: 'sm-notes',
  type: 'markdown',
  title: 'Reading the seasons',
  w: 4,
  h: 4,
  display: {
    markdownContent: [
      '**Ramadan → Eid al-Fitr** — food & beverage and retail lift through the month, peaking in the last ten days before Eid.',
      '**Eid al-Adha** — travel, hospitality and gifting around the Hajj season.',
      '**National Day (23 Sep) & Founding Day (22 Feb)** — nationwide promotions; expect deep discounts.',
      '**White Friday (late Nov)** — the biggest online week of the year.',
      '**Summer** — Riyadh and Jeddah soften while Asir and Al-Baha rise with domestic tourism.',
    ].join('\n\n'),
  },
};

/**
 * The empty OVER () adds up the revenue of the regions left after filtering: 200 of 800 is a share
 * of 25, and a single chosen region shows 100. New customers is the share of orders placed by
 * them, not a head count. The nullif calls turn a zero total into NULL, leaving the cell without a
 * figure. The limit of 20 leaves room for the 13 regions.
 */
const scorecard: WidgetSpec = {
  id: 'sm-scorecard',
  type: 'table',
  title: 'Region scorecard',
  subtitle: 'Click a region to filter',
  w: 12,
  h: 6,
  source: sql(`
    SELECT region, sum(revenue_sar) AS revenue, sum(orders) AS orders,
      sum(revenue_sar) - sum(cost_sar) AS gross_profit,
      round(100.0 * (sum(revenue_sar) - sum(cost_sar)) / nullif(sum(revenue_sar), 0), 1) AS margin,
      round(100.0 * sum(CASE customer_type WHEN 'New' THEN orders ELSE 0 END)
        / nullif(sum(orders), 0), 1) AS new_customers,
      round(100.0 * sum(revenue_sar) / nullif(sum(sum(revenue_sar)) OVER (), 0), 1) AS share
    FROM ${SALES} GROUP BY region ORDER BY revenue DESC`),
  query: { limit: 20 },
  display: {
    tableColumns: [
      col('region', 'Region'),
      amount('revenue', 'Revenue'),
      col('orders', 'Orders', 'number', { align: 'right', formatting: INT }),
      amount('gross_profit', 'Gross profit'),
      col('margin', 'Margin', 'percent', { align: 'right', formatting: PCT }),
      col('new_customers', 'New customers', 'percent', { align: 'right', formatting: PCT }),
      col('share', 'Share of revenue', 'progress_bar', { width: 160 }),
    ],
    actions: [crossFilter('sm-row-filter', 'region', 'region', 'on_row_click')],
  },
};
