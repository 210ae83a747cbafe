/*
 * Defines a dashboard that prices large cryptocurrencies and foreign money in Saudi riyals. The
 * coin widgets share one market request, and the cards at the top narrow its rows to the coin
 * chosen in the filter. The price history makes a request of its own, which carries the chosen
 * coin and number of days. The currency widgets share a second source that says how much foreign
 * money one riyal buys, and turn that figure round to get riyals per unit. The widgets are
 * constants defined below the dashboard function, so it can be called once the module has loaded.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';

import { openUrl } from '../demo-dashboard-kit/actions';
import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { optionsFilter } from '../demo-dashboard-kit/filters';
import { col, SAR, unit } from '../demo-dashboard-kit/formats';
import { d, dynamic, f, m } from '../demo-dashboard-kit/query';
import { api } from '../demo-dashboard-kit/sources';
import { DEMO_CONNECTOR_IDS, EXCHANGE_RATE_HOST } from '../demo-connectors';

const CRYPTO_FX_ID = 'seed-demo-crypto-fx';

/**
 * Ends in a slash because the coin's id is appended directly.
 */
const COIN_PAGES = 'https://www.coingecko.com/en/coins/';
/**
 * Without `as const` the type would widen to string and no longer fit where a particular format
 * name is expected.
 */
const CHANGE = { type: 'percent', decimals: 2 } as const;
/**
 * Four decimals and no unit. The notes tell the reader to expect 3.7500 on the dollar card, so the
 * two belong together.
 */
const RATE = unit('', 4);

/** The twenty largest coins, priced in riyals. One request serves all widgets that read them. */
const MARKETS = api(DEMO_CONNECTOR_IDS.coinGecko, 'markets', {
  vs_currency: 'sar',
  order: 'market_cap_desc',
  per_page: '20',
  page: '1',
  price_change_percentage: '24h,7d',
});

/**
 * Compares the id of the market rows with the `coin` filter, which is why the filter's options
 * hold ids such as 'ripple' and not the symbol XRP. It searches the twenty rows already fetched,
 * so a coin that drops out of the top twenty leaves the cards without a row.
 */
const CHOSEN_COIN = dynamic('id', 'equals', 'coin');

/** By currency, how much of it one riyal is. */
const RATES = api(
  DEMO_CONNECTOR_IDS.exchangeRates,
  'latest',
  { base: 'SAR' },
  { jsonPath: 'rates', recordShape: 'entries' },
);

/**
 * The source gives foreign money per riyal, and the cards want the reverse: 0.266667 dollars per
 * riyal becomes 1 / 0.266667, about 3.75 riyals per dollar. The alias differs by caller because it
 * is the name under which the widget finds the result.
 */
const perUnit = (alias: string) => ({ name: 'per_sar', alias, expression: '1 / [value]' });

/** What coins and foreign money cost in riyals, at this moment. */
export const cryptoFxDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: CRYPTO_FX_ID,
      name: 'Crypto & FX Markets (SAR)',
      description:
        'Live crypto markets priced in Saudi riyals from CoinGecko, and SAR exchange rates for the currencies Saudi trade runs on.',
      category: 'Finance',
      tags: ['sample', 'api', 'crypto', 'fx', 'live'],
      refreshInterval: 300,
      filters: [
        optionsFilter(
          'coin',
          'Coin',
          [
            { label: 'Bitcoin', value: 'bitcoin' },
            { label: 'Ethereum', value: 'ethereum' },
            { label: 'Solana', value: 'solana' },
            { label: 'XRP', value: 'ripple' },
            { label: 'BNB', value: 'binancecoin' },
            { label: 'Cardano', value: 'cardano' },
          ],
          'bitcoin',
        ),
        optionsFilter(
          'days',
          'History',
          [
            { label: '7 days', value: '7' },
            { label: '30 days', value: '30' },
            { label: '90 days', value: '90' },
            { label: '1 year', value: '365' },
          ],
          '30',
        ),
      ],
    },
    [
      [price, marketCap, volume, weekChange],
      [history, marketShare],
      [coins, movers],
      [
        rateCard('USD', 'US dollar'),
        rateCard('EUR', 'Euro'),
        rateCard('GBP', 'British pound'),
        rateCard('AED', 'UAE dirham'),
      ],
      [rates, notes],
    ],
  );

/**
 * The second metric is given the alias 'change' so that `kpiChangeField` can point to it. One coin
 * is one row, so the sum is just that row's own percentage.
 */
const price: WidgetSpec = {
  id: 'cfx-price',
  type: 'kpi',
  title: 'Price',
  subtitle: 'Selected coin',
  w: 3,
  h: 2,
  source: MARKETS,
  query: {
    metricFields: [m('current_price'), m('price_change_percentage_24h', 'sum', 'change')],
    filters: [CHOSEN_COIN],
  },
  display: {
    icon: 'coin',
    valueFormatting: { type: 'currency', currencyCode: 'SAR', decimals: 2 },
    colorTheme: 'warning',
    kpiChangeField: 'change',
    kpiComparisonLabel: 'last 24h',
  },
};

/**
 * Takes the change of the market cap itself and not that of the price; the two can part when the
 * number of coins in circulation changes.
 */
const marketCap: WidgetSpec = {
  id: 'cfx-cap',
  type: 'kpi',
  title: 'Market cap',
  w: 3,
  h: 2,
  source: MARKETS,
  query: {
    metricFields: [m('market_cap'), m('market_cap_change_percentage_24h', 'sum', 'change')],
    filters: [CHOSEN_COIN],
  },
  display: {
    icon: 'layers',
    valueFormatting: SAR,
    kpiChangeField: 'change',
    kpiComparisonLabel: 'last 24h',
  },
};

const volume: WidgetSpec = {
  id: 'cfx-volume',
  type: 'kpi',
  title: '24h volume',
  w: 3,
  h: 2,
  source: MARKETS,
  query: { metricFields: [m('total_volume')], filters: [CHOSEN_COIN] },
  display: { icon: 'activity', valueFormatting: SAR, colorTheme: 'info' },
};

/**
 * The seven-day field is in the answer because the market request asks for '7d' in
 * `price_change_percentage`; drop it there and this card and the 7d column of the table go empty.
 * A change of -1.2 reads Down, and 0 or 3.4 reads Up.
 */
const weekChange: WidgetSpec = {
  id: 'cfx-7d',
  type: 'kpi',
  title: '7-day change',
  w: 3,
  h: 2,
  source: MARKETS,
  query: {
    metricFields: [m('price_change_percentage_7d_in_currency')],
    filters: [CHOSEN_COIN],
  },
  display: {
    icon: 'chart',
    valueFormatting: CHANGE,
    thresholds: [
      { operator: 'less_than', value: 0, statusVariant: 'danger', badgeLabel: 'Down' },
      // No change at all is no loss.
      { operator: 'greater_than', value: -0.0001, statusVariant: 'success', badgeLabel: 'Up' },
    ],
  },
};

/**
 * The answer holds bare pairs of time and price, which `sheetColumns` names so that the query can
 * refer to them. Several points on one day are averaged into one. The limit of 400 leaves room for
 * the longest choice, 365 days, with its partial days at either end.
 */
const history: WidgetSpec = {
  id: 'cfx-history',
  type: 'area_chart',
  title: 'Price history',
  subtitle: 'Daily average in SAR',
  w: 8,
  h: 4,
  source: api(
    DEMO_CONNECTOR_IDS.coinGecko,
    'market-chart',
    { coin: '{{filters.coin}}', vs_currency: 'sar', days: '{{filters.days}}' },
    { jsonPath: 'prices', sheetColumns: ['time', 'price'] },
  ),
  query: {
    metricFields: [m('price', 'avg', 'Price (SAR)')],
    dimensionFields: [d('time', { dateBucket: 'day' })],
    limit: 400,
  },
  display: { chartSmooth: true, valueFormatting: SAR },
};

/**
 * The slices compare the ten coins with each other, not with the whole crypto market. The query
 * names no sort; largest first is what the market request asks for.
 */
const marketShare: WidgetSpec = {
  id: 'cfx-dominance',
  type: 'pie_donut',
  title: 'Market share',
  subtitle: 'Top 10 by market cap',
  w: 4,
  h: 4,
  source: MARKETS,
  query: {
    metricFields: [m('market_cap', 'sum', 'Market cap')],
    dimensionFields: [d('name')],
    limit: 10,
  },
  display: { chartInnerRadius: 55, valueFormatting: SAR },
};

/**
 * Not narrowed by the coin filter, so all the fetched coins are listed. The limit equals the
 * request's `per_page`; to show more, raise both. The link uses the row's `id`, which is not shown
 * as a column: for Bitcoin it ends in 'bitcoin'.
 */
const coins: WidgetSpec = {
  id: 'cfx-table',
  type: 'table',
  title: 'Top 20 coins',
  subtitle: 'Click a coin to open it on CoinGecko',
  w: 8,
  h: 7,
  source: MARKETS,
  query: { limit: 20 },
  display: {
    tableColumns: [
      col('market_cap_rank', '#', 'number', { width: 44, align: 'right' }),
      col('name', 'Coin'),
      col('symbol', 'Symbol', 'code'),
      col('current_price', 'Price', 'currency', {
        align: 'right',
        formatting: { type: 'currency', currencyCode: 'SAR', decimals: 2 },
      }),
      col('price_change_percentage_24h', '24h', 'percent', { align: 'right', formatting: CHANGE }),
      col('price_change_percentage_7d_in_currency', '7d', 'percent', {
        align: 'right',
        formatting: CHANGE,
      }),
      col('market_cap', 'Market cap', 'currency', { align: 'right', formatting: SAR }),
      col('total_volume', 'Volume 24h', 'currency', { align: 'right', formatting: SAR }),
    ],
    actions: [openUrl('cfx-open', `${COIN_PAGES}{{ row.id }}`, 'Open on CoinGecko')],
  },
};

/**
 * The sort refers to the metric by its alias, so the two strings must stay equal. Gainers come
 * first, and losers with negative values end up last.
 */
const movers: WidgetSpec = {
  id: 'cfx-movers',
  type: 'bar_chart',
  title: '24h movers',
  subtitle: 'Change %, top 20',
  w: 4,
  h: 7,
  source: MARKETS,
  query: {
    metricFields: [m('price_change_percentage_24h', 'sum', '24h change %')],
    dimensionFields: [d('name')],
    sort: [{ field: '24h change %', direction: 'desc' }],
  },
  display: { chartHorizontal: true, valueFormatting: CHANGE },
};

/**
 * The rates arrive as one object keyed by currency and are read as entries with `key` and `value`,
 * so the code picks its row through `key`. 'USD' gives the widget id 'cfx-fx-usd'; a repeated code
 * would give a repeated id.
 */
const rateCard = (code: string, title: string): WidgetSpec => ({
  id: `cfx-fx-${code.toLowerCase()}`,
  type: 'kpi',
  title,
  subtitle: `SAR per 1 ${code}`,
  w: 3,
  h: 2,
  source: RATES,
  query: {
    metricFields: [m('value')],
    calculatedFormulas: [perUnit('SAR per unit')],
    filters: [f('key', 'equals', code)],
  },
  display: { icon: 'dollar-sign', valueFormatting: RATE },
});

/**
 * Shows both directions side by side: what one riyal buys, and what one unit costs. The alias
 * 'sar_per_unit' must match the column of that name.
 */
const rates: WidgetSpec = {
  id: 'cfx-rates',
  type: 'table',
  title: 'SAR exchange rates',
  subtitle: `Daily reference rates · ${EXCHANGE_RATE_HOST}`,
  w: 8,
  h: 6,
  source: RATES,
  query: {
    calculatedFormulas: [perUnit('sar_per_unit')],
    sort: [{ field: 'key', direction: 'asc' }],
    limit: 200,
  },
  display: {
    tableColumns: [
      col('key', 'Currency', 'code', { width: 100 }),
      col('value', 'Per 1 SAR', 'number', { align: 'right', formatting: RATE }),
      col('sar_per_unit', 'SAR per unit', 'number', { align: 'right', formatting: RATE }),
    ],
  },
};

/**
 * The text repeats figures set elsewhere: 'every 5 minutes' is the refresh interval of 300
 * seconds, and 3.7500 follows from the four decimals of the rate format. Blank lines between the
 * parts make them separate Markdown paragraphs.
 */
const notes: WidgetSpec = {
  id: 'cfx-notes',
  type: 'markdown',
  title: 'About these figures',
  w: 4,
  h: 6,
  display: {
    markdownContent: [
      '**The riyal is pegged** to the US dollar at **3.75 SAR** — the USD card should read 3.7500.',
      'GCC currencies (AED, QAR, BHD, OMR) are also dollar-pegged; KWD follows a basket.',
      "Crypto prices come from **CoinGecko**'s free public API and refresh every 5 minutes. The free tier is rate-limited — if a tile shows an error, wait a minute and refresh.",
      '_Not investment advice._',
    ].join('\n\n'),
  },
};
