/*
 * Defines a dashboard that sets Saudi Arabia's economy beside those of its Gulf neighbours. Most
 * widgets read World Bank indicators, each request naming its countries, indicator and years, and
 * drop the years that have no value yet. The cards along the top take the latest remaining year,
 * and the charts show the series by year or by country. The table of goals reads the sample
 * database instead. The shared sources, conditions and card builder are used while the module
 * loads, so they must stay above the widgets that use them.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';

import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { badges, col, PCT, USD } from '../demo-dashboard-kit/formats';
import { d, f, m } from '../demo-dashboard-kit/query';
import { api, sql } from '../demo-dashboard-kit/sources';
import { DEMO_CONNECTOR_IDS } from '../demo-connectors';

const GCC_ECONOMY_ID = 'seed-demo-gcc-economy';

/**
 * The World Bank takes three-letter country codes and accepts several in one request when they are
 * joined by semicolons.
 */
const SAUDI_ARABIA = 'SAU';
/** The six countries of the council, for one request. */
const GCC = 'SAU;ARE;QAT;KWT;BHR;OMN';

/** One record for each country and year. The answer begins with facts about its pages. */
const indicator = (country: string, code: string, date = '2010:2025') =>
  api(
    DEMO_CONNECTOR_IDS.worldBank,
    'indicator',
    { country, indicator: code, format: 'json', per_page: '400', date },
    { jsonPath: '1' },
  );

/**
 * Kept as a constant because the growth card and the growth chart read the same series. The years
 * 2010 to 2025 make 16 records for one country and 96 for all six, well within the 400 of a page,
 * so no second page is needed.
 */
const GROWTH = indicator(SAUDI_ARABIA, 'NY.GDP.MKTP.KD.ZG');

/** Years without a value yet are listed as well. No value passes a comparison when it is missing. */
const REPORTED = [f('value', 'greater_than', -1e15)];

/**
 * The year comes first and forms the axis; the country comes second and gives each its own line.
 * One country and year is one record, so no values are mixed when they are grouped.
 */
const BY_YEAR_AND_COUNTRY = {
  metricFields: [m('value')],
  dimensionFields: [d('date'), d('country.value')],
  filters: REPORTED,
};

/** The economy of Saudi Arabia beside those of its neighbours, and the goals for 2030. */
export const gccEconomyDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: GCC_ECONOMY_ID,
      name: 'Saudi & GCC Economy',
      description:
        'GDP, growth, inflation, unemployment and population for Saudi Arabia and its GCC neighbours from World Bank Open Data, beside the Vision 2030 headline targets.',
      category: 'Analytics',
      tags: ['sample', 'api', 'world-bank', 'saudi', 'vision-2030'],
    },
    [
      [gdp, growth, inflation, population],
      [gdpTrend, perCapita],
      [growthTrend, unemployment],
      [targets, notes],
    ],
  );

/**
 * What a card may decide for itself. Type, size and query are left out, so a card cannot replace
 * the rule by which the latest year is found.
 */
type CardFacts = Pick<WidgetSpec, 'id' | 'title' | 'subtitle' | 'source' | 'display'>;

/** The value of the latest year that has one. */
const latestCard = (facts: CardFacts): WidgetSpec => ({
  ...facts,
  type: 'kpi',
  w: 3,
  h: 2,
  query: {
    metricFields: [m('value', 'first')],
    filters: REPORTED,
    sort: [{ field: 'date', direction: 'desc' }],
  },
});

/**
 * If 2025 is still empty and 2024 is reported, the filter drops 2025, the descending sort puts
 * 2024 on top and 'first' takes it. Without the filter the card could land on the empty year.
 */
const gdp = latestCard({
  id: 'gcc-gdp',
  title: 'Saudi GDP',
  subtitle: 'Current US$, latest year reported',
  source: indicator(SAUDI_ARABIA, 'NY.GDP.MKTP.CD'),
  display: { icon: 'coin', valueFormatting: USD, colorTheme: 'success' },
});

/**
 * A rate of -0.8 is marked Contraction and 4.2 Strong. From 0 up to and including 3 neither test
 * holds, so 1.5 gets no badge.
 */
const growth = latestCard({
  id: 'gcc-growth',
  title: 'Real GDP growth',
  subtitle: 'Annual %, latest year',
  source: GROWTH,
  display: {
    icon: 'chart',
    valueFormatting: PCT,
    thresholds: [
      { operator: 'less_than', value: 0, statusVariant: 'danger', badgeLabel: 'Contraction' },
      { operator: 'greater_than', value: 3, statusVariant: 'success', badgeLabel: 'Strong' },
    ],
  },
});

const inflation = latestCard({
  id: 'gcc-inflation',
  title: 'Inflation',
  subtitle: 'Consumer prices, annual %',
  source: indicator(SAUDI_ARABIA, 'FP.CPI.TOTL.ZG'),
  display: { icon: 'activity', valueFormatting: PCT, colorTheme: 'warning' },
});

const population = latestCard({
  id: 'gcc-population',
  title: 'Population',
  subtitle: 'Saudi Arabia',
  source: indicator(SAUDI_ARABIA, 'SP.POP.TOTL'),
  display: { icon: 'user', valueFormatting: { type: 'compact' }, colorTheme: 'info' },
});

/**
 * Uses the same indicator as the Saudi GDP card but asks for all six countries, so it is a request
 * of its own.
 */
const gdpTrend: WidgetSpec = {
  id: 'gcc-gdp-trend',
  type: 'line_chart',
  title: 'GDP across the GCC',
  subtitle: 'Current US$',
  w: 8,
  h: 4,
  source: indicator(GCC, 'NY.GDP.MKTP.CD'),
  query: BY_YEAR_AND_COUNTRY,
  display: { valueFormatting: USD },
};

/**
 * The request is held to one year, so the sum for a country is a single figure. With a longer
 * range it would add the years together. The year in the subtitle is plain text and has to be
 * changed along with it.
 */
const perCapita: WidgetSpec = {
  id: 'gcc-per-capita',
  type: 'bar_chart',
  title: 'GDP per capita',
  subtitle: 'Current US$, 2023',
  w: 4,
  h: 4,
  source: indicator(GCC, 'NY.GDP.PCAP.CD', '2023'),
  query: {
    metricFields: [m('value', 'sum', 'GDP per capita')],
    dimensionFields: [d('country.value')],
    filters: REPORTED,
    sort: [{ field: 'GDP per capita', direction: 'desc' }],
  },
  display: { chartHorizontal: true, valueFormatting: USD },
};

/**
 * Sorted by year explicitly, since the World Bank lists the newest first and the bars should run
 * from left to right in time. Years of decline are kept, as the floor of -1e15 lies far below any
 * real rate.
 */
const growthTrend: WidgetSpec = {
  id: 'gcc-growth-trend',
  type: 'bar_chart',
  title: 'Saudi real GDP growth',
  subtitle: 'Annual %',
  w: 6,
  h: 4,
  source: GROWTH,
  query: {
    metricFields: [m('value', 'sum', 'Growth %')],
    dimensionFields: [d('date')],
    filters: REPORTED,
    sort: [{ field: 'date', direction: 'asc' }],
  },
  display: { valueFormatting: PCT },
};

/**
 * The shared query fits because the records have the same shape for each indicator; just the
 * source and the number format differ from the GDP chart.
 */
const unemployment: WidgetSpec = {
  id: 'gcc-unemployment',
  type: 'line_chart',
  title: 'Unemployment across the GCC',
  subtitle: '% of labour force (ILO estimate)',
  w: 6,
  h: 4,
  source: indicator(GCC, 'SL.UEM.TOTL.ZS'),
  query: BY_YEAR_AND_COUNTRY,
  display: { valueFormatting: PCT },
};

/**
 * The order comes from the statement, which sorts by an `id` that it does not return. The badge
 * keys must equal the text in the `pillar` column letter for letter.
 */
const targets: WidgetSpec = {
  id: 'gcc-vision',
  type: 'table',
  title: 'Vision 2030 headline targets',
  subtitle: 'Selected published targets · www.vision2030.gov.sa',
  w: 8,
  h: 6,
  source: sql('SELECT pillar, target, measure, goal FROM vision2030_targets ORDER BY id'),
  display: {
    tableColumns: [
      col('pillar', 'Pillar', 'status_badge', {
        badgeMap: badges({
          'Thriving economy': 'success',
          'Vibrant society': 'info',
          'Ambitious nation': 'warning',
        }),
      }),
      col('target', 'Target'),
      col('measure', 'Measure'),
      col('goal', 'By 2030', 'code'),
    ],
  },
};

/**
 * Has neither source nor query. The remark about the lag explains to readers why the cards may
 * show a year well before the present one.
 */
const notes: WidgetSpec = {
  id: 'gcc-notes',
  type: 'markdown',
  title: 'About the data',
  w: 4,
  h: 6,
  display: {
    markdownContent: [
      'Figures come live from the **World Bank Open Data API** — no key needed.',
      'The World Bank publishes with a lag, so the latest year shown is the latest the Bank has reported, usually one to two years back.',
      'The Vision 2030 table reads the sample database — the same dashboard mixes a live API with SQL.',
    ].join('\n\n'),
  },
};
