/*
 * Runs an HTTP server on the loopback address that gives canned JSON to dashboards under test.
 * Each request is logged, its decoded path is matched against the prefixes in ANSWERS, and the
 * chosen function builds the body, in several cases from series made with times and wave. Weather
 * and air quality dates start at a fixed day, while coin prices and earthquakes count back from
 * the current clock, so their timestamps differ between runs.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface PublicServices {
  readonly baseUrl: string;
  /** What was asked for, with its parameters. */
  readonly requests: string[];
  stop(): void;
}

/**
 * Answers for the weather, exchange rate, coin, earthquake and economy services that the sample
 * dashboards read: a little of everything, always the same.
 */
export async function startPublicServices(): Promise<PublicServices> {
  const requests: string[] = [];
  const server = createServer(({ url = '' }, response) => {
    // Logged before matching, so a request that ends in a 404 is listed too, still percent-encoded
    // as it was sent.
    requests.push(url);
    const { pathname, searchParams } = new URL(url, 'http://services');
    // Decoding comes before matching, so country codes joined by %3B reach indicator with real
    // semicolons.
    const path = decodeURIComponent(pathname);
    const found = ANSWERS.find(([begin]) => path.startsWith(begin));
    response.writeHead(found ? 200 : 404, { 'content-type': 'application/json' });
    // Without a match the optional chain skips the call and yields undefined, which brings in the
    // error body.
    response.end(JSON.stringify(found?.[1](path, searchParams) ?? { error: 'Not found' }));
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens, so
  // address() has to wait for this.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  return { baseUrl: `http://127.0.0.1:${port}`, requests, stop: () => void server.close() };
}

type Answer = (path: string, parameters: URLSearchParams) => unknown;

/**
 * The first matching prefix wins, so '/coins/markets' must stand before '/coins/', which would
 * otherwise answer it with prices. A missing day count is read as null, becomes 0 and gives empty
 * series.
 */
const ANSWERS: readonly (readonly [path: string, answer: Answer])[] = [
  ['/v1/forecast', (_, parameters) => forecast(Number(parameters.get('forecast_days')))],
  ['/v1/air-quality', (_, parameters) => airQuality(Number(parameters.get('forecast_days')))],
  ['/v6/latest/SAR', () => ({ result: 'success', base_code: 'SAR', rates: RATES })],
  ['/coins/markets', () => COINS.map(coin)],
  ['/coins/', (_, parameters) => ({ prices: prices(Number(parameters.get('days'))) })],
  ['/earthquakes/feed/', () => ({ type: 'FeatureCollection', features: earthquakes() })],
  ['/v2/country/', (path, parameters) => indicator(path, parameters.get('date') ?? '')],
];

const DAY = 24 * 3600 * 1000;
const times = (count: number) => Array.from({ length: count }, (_, index) => index);
/**
 * Date.UTC counts months from 0, so index 0 is 2026-07-01 and index 31 is 2026-08-01. Staying in
 * UTC keeps the machine's time zone out of it.
 */
const localDay = (index: number) =>
  new Date(Date.UTC(2026, 6, 1) + index * DAY).toISOString().slice(0, 10);
const localHour = (index: number) =>
  `${localDay(Math.floor(index / 24))}T${String(index % 24).padStart(2, '0')}:00`;
/** Up and down between 0 and 1. */
const wave = (position: number) => Math.round(500 + 500 * Math.sin(position)) / 1000;

function forecast(days: number) {
  const hours = times(days * 24);
  // Only the hour of the day counts, so each day repeats one curve: hour 9 gives wave(0) = 0.5 and
  // 36.5, hour 15 gives 0.999 and almost 44.
  const temperature = (hour: number) => 29 + 15 * wave(((hour % 24) - 9) / 4);
  return {
    current: {
      time: localHour(13),
      temperature_2m: 43.2,
      relative_humidity_2m: 9,
      apparent_temperature: 45,
      wind_speed_10m: 26,
    },
    hourly: {
      time: hours.map(localHour),
      temperature_2m: hours.map(temperature),
      relative_humidity_2m: hours.map((hour) => 40 - 30 * wave(((hour % 24) - 9) / 4)),
      wind_speed_10m: hours.map((hour) => 10 + 20 * wave(hour / 9)),
    },
    daily: {
      time: times(days).map(localDay),
      temperature_2m_max: times(days).map((day) => 42 + 3 * wave(day)),
      temperature_2m_min: times(days).map((day) => 28 + 3 * wave(day)),
      uv_index_max: times(days).map((day) => 8 + 3 * wave(day)),
      precipitation_sum: times(days).map((day) => (day === 2 ? 1.4 : 0)),
    },
  };
}

function airQuality(days: number) {
  const hours = times(days * 24);
  // Values run from level to twice level: pm10 starts at 80 * (1 + 0.5) = 120.
  const series = (level: number) => hours.map((hour) => Math.round(level * (1 + wave(hour / 11))));
  return {
    hourly: { time: hours.map(localHour), pm10: series(80), pm2_5: series(25), dust: series(120) },
  };
}

const RATES = {
  SAR: 1,
  AED: 0.979333,
  EUR: 0.2451,
  GBP: 0.2102,
  KWD: 0.0819,
  USD: 0.266667,
};

const COINS = [
  ['bitcoin', 'Bitcoin', 'btc', 412_000, 8.2e12],
  ['ethereum', 'Ethereum', 'eth', 14_300, 1.7e12],
  ['ripple', 'XRP', 'xrp', 8.6, 5.1e11],
  ['binancecoin', 'BNB', 'bnb', 3300, 4.6e11],
  ['solana', 'Solana', 'sol', 720, 3.9e11],
] as const;

/**
 * The position in COINS sets the rank and the changes. Over 24 hours the first two coins fall
 * (-1.75 and -0.75) and the others rise, so both signs occur.
 */
function coin([id, name, symbol, price, marketCap]: (typeof COINS)[number], index: number) {
  return {
    id,
    name,
    symbol,
    market_cap_rank: index + 1,
    current_price: price,
    market_cap: marketCap,
    total_volume: marketCap / 30,
    price_change_percentage_24h: index - 1.75,
    market_cap_change_percentage_24h: index - 1.5,
    price_change_percentage_7d_in_currency: index === 0 ? -0.01 : index * 2.5,
  };
}

/**
 * Oldest first and ending now: with 7 days, day 0 lies six days back and day 6 has the current
 * time.
 */
const prices = (days: number) =>
  times(days).map((day) => [Date.now() - (days - day - 1) * DAY, 380_000 + 40_000 * wave(day / 6)]);

const EARTHQUAKES = [
  ['south of Honshu, Japan', 7.1, 60, 1],
  ['Antofagasta, Chile', 5.9, 112, 0],
  ['Hokkaido, Japan region', 5.2, 35, 0],
  ['central Red Sea', 4.7, 60, 0],
  ['Nevada', 2.6, 4, 0],
] as const;

const earthquakes = () =>
  EARTHQUAKES.map(([place, mag, depth, tsunami], index) => ({
    type: 'Feature',
    id: `event-${index}`,
    properties: {
      mag,
      place,
      time: Date.now() - index * 0.7 * DAY,
      url: `https://earthquakes.example/event-${index}`,
      tsunami,
      sig: Math.round(mag * 100),
      magType: 'mww',
      alert: index === 0 ? 'yellow' : null,
    },
    geometry: { type: 'Point', coordinates: [35 + index, 25 - index, depth] },
  }));

const COUNTRIES = new Map([
  ['SAU', 'Saudi Arabia'],
  ['ARE', 'United Arab Emirates'],
  ['QAT', 'Qatar'],
  ['KWT', 'Kuwait'],
  ['BHR', 'Bahrain'],
  ['OMN', 'Oman'],
]);

/** The last year has no value yet. */
function indicator(path: string, period: string) {
  const [, codes = '', name = ''] = /country\/([^/]+)\/indicator\/(.+)/.exec(path) ?? [];
  // "2020:2025" gives both ends; a single year is a range of one, because the end falls back to
  // the start.
  const [from = 0, to = from] = period.split(':').map(Number);
  const scale = name.endsWith('CD') ? 1e11 : 3;
  // Grouped by country in the order asked for, newest year first. Adding the country's position
  // gives each its own band: at scale 3 the first lies between 3 and 6, the second between 6 and
  // 9.
  const observations = codes.split(';').flatMap((code, country) =>
    times(to - from + 1).map((index) => ({
      indicator: { id: name },
      country: { id: code.slice(0, 2), value: COUNTRIES.get(code) },
      date: String(to - index),
      value: to - index === 2025 ? null : scale * (1 + wave(to - index) + country),
    })),
  );
  return [{ page: 1, total: observations.length }, observations];
}
