/*
 * Loads widgets of four demo dashboards through `dashboardService` and checks the values and rows
 * they get, and in places how many requests went out and to which address. One server answers the
 * whole suite. Before each test its request log is emptied and the demo connectors are saved again
 * with its address. `results` then does what opening a dashboard does: it starts from the filters'
 * default values, lays the chosen ones over them and queries the widgets side by side.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';

import type { DashboardDefinition } from '#shared/dashboards/definition';
import { applyDashboardFilters } from '#shared/dashboards/filters';

import {
  type PublicServices,
  startPublicServices,
} from '../../../../../tests/peers/public-services';
import { dashboardService } from '../../../dashboards/dashboard-service';
import { useDashboards } from '../../../dashboards/dashboards.fixture';
import { apiIntegrationService } from '../../../integrations/api-integration-service';
import { demoConnectors } from '../demo-connectors';
import { cryptoFxDashboard } from './crypto-fx';
import { earthquakesDashboard } from './earthquakes';
import { gccEconomyDashboard } from './gcc-economy';
import { weatherDashboard } from './riyadh-weather';

useDashboards();

let services: PublicServices;
beforeAll(async () => {
  services = await startPublicServices();
});
afterAll(() => services.stop());
beforeEach(() => {
  // Empties the same array instead of replacing it, so whoever else holds it goes on adding to the
  // one the tests read. Without this, the request counts below would include those of earlier
  // tests.
  services.requests.length = 0;
  const { baseUrl } = services;
  // `baseUrl` comes after the spread, so it replaces the connector's own address.
  for (const connector of demoConnectors()) apiIntegrationService.upsert({ ...connector, baseUrl });
});

/** What widgets get that load together, by their ids. */
async function results(
  { widgets, globalFilters }: DashboardDefinition,
  ids: readonly string[],
  chosen: Readonly<Record<string, unknown>> = {},
) {
  const opened = globalFilters.map(({ key, defaultValue }) => [key, defaultValue]);
  // What is chosen wins over the defaults: `{ days: '14' }` replaces the '7' of the weather
  // dashboard, and filters not mentioned keep their default.
  const globalFilterValues = { ...Object.fromEntries(opened), ...chosen };
  // The queries start together, but the answers keep the order of `ids`, which the destructuring
  // in the tests relies on.
  return Promise.all(
    ids.map(async (id) => {
      const widget = widgets.find((one) => one.id === id);
      if (!widget) throw new Error(`There is no widget "${id}".`);
      const { dataSource, type } = widget;
      const query = applyDashboardFilters(widget.query, widget.filterBindings, globalFilterValues);
      // The filter values are needed twice. The line above puts them into the query, while a
      // `{{filters.days}}` in the data source is no part of the query and is filled in from this
      // context.
      const context = { globalFilterValues };
      const result = await dashboardService.queryData(dataSource, query, type, context);
      return result.type === 'scalar' ? result.value : result.rows;
    }),
  );
}

it('prices coins and currencies in riyals', async () => {
  const cards = ['cfx-price', 'cfx-7d', 'cfx-fx-usd', 'cfx-fx-eur'];
  const [price, change, dollar, euro] = await results(cryptoFxDashboard(), cards);
  expect([price, change]).toEqual([412_000, -0.01]);
  expect(dollar).toBeCloseTo(3.75, 4);
  expect(euro).toBeCloseTo(4.08, 2);
  // Four cards, two requests: cards with the same source have to share one answer.
  expect(services.requests).toHaveLength(2);

  const ripple = { coin: 'ripple', days: '365' };
  const [chosen, history] = await results(
    cryptoFxDashboard(),
    ['cfx-price', 'cfx-history'],
    ripple,
  );
  expect([chosen, history]).toEqual([8.6, expect.objectContaining({ length: 365 })]);
  expect(services.requests).toContain('/coins/ripple/market_chart?vs_currency=sar&days=365');
});

it('narrows the earthquakes by place and magnitude in every widget', async () => {
  const cards = ['eq-count', 'eq-max', 'eq-tsunami', 'eq-strong'];
  const titled = (place: string) => expect.objectContaining({ 'properties.place': place });
  // 'properties.place' is a single key of a flat row, not a path into nested objects.
  const [honshu, chile] = [titled('south of Honshu, Japan'), titled('Antofagasta, Chile')];
  expect(await results(earthquakesDashboard(), cards)).toEqual([5, 7.1, 1, [honshu, chile]]);
  const japan = { place: 'japan', minmag: 5 };
  // Two of the five earthquakes remain, and Chile drops out of the strong ones. The maximum and
  // the tsunami count stay as they were.
  expect(await results(earthquakesDashboard(), cards, japan)).toEqual([2, 7.1, 1, [honshu]]);

  const [cells] = await results(earthquakesDashboard(), ['eq-depth-mag'], { place: 'red sea' });
  expect(cells).toMatchObject([{ depth_km: '50–100', magnitude: '4.5–5' }]);
});

it('covers each hour of the forecast with one request', async () => {
  const parts = ['wx-feels', 'wx-hourly', 'wx-daily', 'wx-heatmap'];
  const answer = await results(weatherDashboard(), parts, { days: '14' });
  const lengths = answer.map((part) => (Array.isArray(part) ? part.length : part));
  // 14 days of 24 hours make 336 hourly rows and as many heatmap cells. The first entry is the
  // reading of a card, not a length.
  expect(lengths).toEqual([45, 336, 14, 336]);
  expect(services.requests).toHaveLength(1);
});

it('shows the latest year that has a value', async () => {
  const widgets = ['gcc-growth', 'gcc-growth-trend', 'gcc-per-capita'];
  const [growth, trend, countries] = await results(gccEconomyDashboard(), widgets);
  expect(trend).toHaveLength(15);
  // The card has to show the same growth as the last of the 15 years, 2010 to 2024.
  expect(trend).toMatchObject({ 0: { date: '2010' }, 14: { date: '2024', 'Growth %': growth } });
  expect(countries).toMatchObject({ 0: { 'country.value': 'Oman' }, length: 6 });
});
