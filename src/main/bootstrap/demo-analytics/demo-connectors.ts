/*
 * Describes six public web services as connector records, ready to be stored by the installer.
 * demoConnectors builds a new list on each call, with small helpers that fill in what the records
 * have in common. Those helpers and the shared parameters are constants further down, so the list
 * can only be built once the module has loaded; a call at the top level above them would fail. The
 * ids come from one table, which other modules can use to refer to a connector without repeating
 * its id.
 */
import type { ApiEndpoint, ApiParameter } from '#shared/records/api-endpoint';

import type { ApiIntegrationChange } from '../../integrations/records/integration-change';

/** The connectors of the sample dashboards, by what they know. */
export const DEMO_CONNECTOR_IDS = {
  weather: 'seed-demo-api-open-meteo',
  airQuality: 'seed-demo-api-open-meteo-air',
  exchangeRates: 'seed-demo-api-exchange-rates',
  worldBank: 'seed-demo-api-world-bank',
  coinGecko: 'seed-demo-api-coingecko',
  earthquakes: 'seed-demo-api-usgs-earthquakes',
} as const;

export const EXCHANGE_RATE_HOST = 'open.er-api.com';

/** Public services that need no key. The defaults of their parameters are about Riyadh. */
export const demoConnectors = (): ApiIntegrationChange[] => [
  connector('weather', 'Open-Meteo Weather', 'Weather', 'https://api.open-meteo.com', {
    description:
      'Free weather forecasts for any coordinates — hourly and daily temperature, humidity, wind, UV and rain. No key required.',
    endpoints: [
      endpoint('forecast', 'Forecast', '/v1/forecast', {
        description: 'Current conditions plus hourly and daily forecast for a location.',
        params: [
          ...PLACE,
          optional(
            'current',
            'temperature_2m,relative_humidity_2m,apparent_temperature,wind_speed_10m',
            'Current variables, comma-separated.',
          ),
          optional(
            'hourly',
            'temperature_2m,relative_humidity_2m,wind_speed_10m',
            'Hourly variables, comma-separated.',
          ),
          optional(
            'daily',
            'temperature_2m_max,temperature_2m_min,uv_index_max,precipitation_sum',
            'Daily variables, comma-separated.',
          ),
          TIME_ZONE,
          optional('forecast_days', '7', 'Days of forecast, 1-16.'),
        ],
      }),
    ],
  }),
  connector(
    'airQuality',
    'Open-Meteo Air Quality',
    'Weather',
    'https://air-quality-api.open-meteo.com',
    {
      description:
        'Hourly dust, PM10, PM2.5 and ozone forecasts for any coordinates, from Open-Meteo. No key required.',
      endpoints: [
        endpoint('air-quality', 'Air quality forecast', '/v1/air-quality', {
          description: 'Hourly pollutant concentrations for a location.',
          params: [
            ...PLACE,
            optional('hourly', 'pm10,pm2_5,dust', 'Hourly variables, comma-separated.'),
            TIME_ZONE,
            optional('forecast_days', '5', 'Days of forecast, 1-7.'),
          ],
        }),
      ],
    },
  ),
  connector('exchangeRates', 'Exchange Rates', 'Finance', `https://${EXCHANGE_RATE_HOST}`, {
    description: `Daily reference exchange rates for 160+ currencies from ${EXCHANGE_RATE_HOST}. No key required.`,
    endpoints: [
      endpoint('latest', 'Latest rates', '/v6/latest/{base}', {
        description: 'Latest rates, one per currency, against the base currency.',
        pathParameters: [required('base', 'SAR', 'Base currency (ISO 4217).')],
      }),
    ],
  }),
  connector('worldBank', 'World Bank Open Data', 'Economics', 'https://api.worldbank.org', {
    description:
      'Development indicators — GDP, inflation, population, unemployment — for every country, from the World Bank. No key required.',
    endpoints: [
      endpoint('indicator', 'Indicator by country', '/v2/country/{country}/indicator/{indicator}', {
        description:
          'Yearly values of one indicator. Several countries: separate ISO3 codes with ";".',
        params: [
          required('format', 'json', 'Response format — keep json.'),
          optional('per_page', '400', 'Rows per page.'),
          optional('date', '2010:2025', 'Year or year range, e.g. 2010:2025.'),
        ],
        pathParameters: [
          required('country', 'SAU', 'ISO3 country code(s), e.g. SAU or SAU;ARE;QAT.'),
          required(
            'indicator',
            'NY.GDP.MKTP.CD',
            'Indicator code, e.g. NY.GDP.MKTP.CD (GDP), FP.CPI.TOTL.ZG (inflation).',
          ),
        ],
      }),
    ],
  }),
  connector('coinGecko', 'CoinGecko Markets', 'Finance', 'https://api.coingecko.com/api/v3', {
    description:
      'Crypto market prices, capitalisation and history in any currency, including SAR. Free public tier, rate-limited.',
    endpoints: [
      endpoint('markets', 'Coin markets', '/coins/markets', {
        description: 'Top coins by market cap with price, volume and 24h/7d change.',
        params: [
          required('vs_currency', 'sar', 'Quote currency.'),
          optional('order', 'market_cap_desc', 'Sort order.'),
          optional('per_page', '20', 'Coins per page.'),
          optional('page', '1', 'Page number.'),
          optional('price_change_percentage', '24h,7d', 'Change windows to include.'),
        ],
      }),
      endpoint('market-chart', 'Price history', '/coins/{coin}/market_chart', {
        description: 'Price, market cap and volume history as [timestamp, value] pairs.',
        params: [
          required('vs_currency', 'sar', 'Quote currency.'),
          required('days', '30', 'Days of history.'),
        ],
        pathParameters: [required('coin', 'bitcoin', 'Coin id, e.g. bitcoin, ethereum.')],
      }),
    ],
  }),
  connector('earthquakes', 'USGS Earthquakes', 'Science', 'https://earthquake.usgs.gov', {
    description:
      'Real-time earthquake feeds from the U.S. Geological Survey, worldwide. No key required.',
    endpoints: [
      endpoint('feed', 'Earthquake feed', '/earthquakes/feed/v1.0/summary/{feed}.geojson', {
        description:
          'GeoJSON feed: magnitude threshold and window, e.g. 2.5_week, 4.5_month, all_day.',
        pathParameters: [
          required(
            'feed',
            '2.5_week',
            'Feed name: {significant|4.5|2.5|1.0|all}_{hour|day|week|month}.',
          ),
        ],
      }),
    ],
  }),
];

/**
 * Takes the id from the table by role, so a misspelt role doesn't compile. The id stays the same
 * between installations, which lets a second one replace the record instead of adding another. The
 * type of rest admits only the description and the endpoints; the shared settings, such as no
 * authentication and the JSON header, are meant to be the same for all of these services. A
 * service that needs a key would not fit this helper as it stands.
 */
const connector = (
  role: keyof typeof DEMO_CONNECTOR_IDS,
  name: string,
  category: string,
  baseUrl: string,
  rest: Pick<ApiIntegrationChange, 'description' | 'endpoints'>,
): ApiIntegrationChange => ({
  id: DEMO_CONNECTOR_IDS[role],
  name,
  category,
  baseUrl,
  authType: 'none',
  sourceType: 'manual',
  enabled: true,
  headers: [{ key: 'Accept', value: 'application/json' }],
  ...rest,
});

/**
 * Fills in a GET request with empty lists, and rest comes last to replace what an endpoint states
 * itself. 'latest', for instance, gives only pathParameters and keeps params as an empty list.
 * Each placeholder in a path needs a path parameter with the same key: /v6/latest/{base} goes with
 * 'base', whose default SAR leads to /v6/latest/SAR. The ids need to differ only within one
 * connector.
 */
const endpoint = (
  id: string,
  name: string,
  path: string,
  rest: Partial<ApiEndpoint>,
): ApiEndpoint => ({
  id,
  name,
  method: 'GET',
  path,
  headers: [],
  params: [],
  pathParameters: [],
  cookies: [],
  ...rest,
});

/**
 * The value is the default that is sent unless a caller gives another. It is text even for
 * numbers, so seven days of forecast are written as '7', in line with the valueType. As a function
 * declaration it can be used anywhere in the module, also by the constants below that are built
 * while it loads.
 */
function optional(key: string, value: string, description: string): ApiParameter {
  return { key, value, description, required: false, valueType: 'string' };
}

/**
 * Starts from the optional parameter and then sets the flag. The order counts: with the spread
 * last, its false would win. The parameter has a default all the same, so required('base', 'SAR',
 * …) gives a parameter that must be present and already holds SAR.
 */
function required(key: string, value: string, description: string): ApiParameter {
  return { ...optional(key, value, description), required: true };
}

/**
 * Spread into the parameters of both the weather and the air quality forecast, so the two speak of
 * the same place by default. The parameter objects themselves are shared between the two lists;
 * changing one in place would change it for both, and for each later call of demoConnectors.
 */
const PLACE = [
  required('latitude', '24.7136', 'Latitude (Riyadh is 24.7136).'),
  required('longitude', '46.6753', 'Longitude (Riyadh is 46.6753).'),
];
/**
 * Matches the default place. Open-Meteo answers in GMT when no zone is given, which would shift
 * the hours and the daily limits by three hours against the local day. Whoever changes the
 * coordinates in PLACE should change this along with them. It is shared by both forecasts in the
 * same way.
 */
const TIME_ZONE = optional('timezone', 'Asia/Riyadh', 'Time zone for the returned times.');
