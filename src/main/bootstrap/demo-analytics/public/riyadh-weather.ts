/*
 * Describes a weather dashboard for Riyadh as data: five rows of widgets and a filter for the
 * length of the forecast. All but two widgets read the same forecast request, each picking its
 * part of the answer by `jsonPath`; the chosen number of days gets into that request through a
 * placeholder. The air quality chart has a source of its own, and the safety text has none.
 * `forecast` and `HEAT` are used while the module loads, so they must stand above the widgets,
 * whereas the dashboard function may name widgets declared below it because it runs later.
 */
import type { DashboardDefinition, ThresholdRule } from '#shared/dashboards/definition';

import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { optionsFilter } from '../demo-dashboard-kit/filters';
import { DEC1, unit } from '../demo-dashboard-kit/formats';
import { d, m } from '../demo-dashboard-kit/query';
import { api } from '../demo-dashboard-kit/sources';
import { DEMO_CONNECTOR_IDS } from '../demo-connectors';

const WEATHER_ID = 'seed-demo-riyadh-weather';

/**
 * Spread into both requests, so forecast and air quality are for the same spot. The time zone
 * makes Open-Meteo give local times and cut days at local midnight, which the hour and day buckets
 * of the heatmap depend on.
 */
const RIYADH = { latitude: '24.7136', longitude: '46.6753', timezone: 'Asia/Riyadh' };

/** A part of the forecast. All parts come with one request, so each widget asks for the same. */
const forecast = (part: 'current' | 'hourly' | 'daily') =>
  api(
    DEMO_CONNECTOR_IDS.weather,
    'forecast',
    {
      ...RIYADH,
      forecast_days: '{{filters.days}}',
      current: 'temperature_2m,relative_humidity_2m,apparent_temperature,wind_speed_10m',
      hourly: 'temperature_2m,relative_humidity_2m,wind_speed_10m',
      daily: 'temperature_2m_max,temperature_2m_min,uv_index_max,precipitation_sum',
    },
    { jsonPath: part, ...(part !== 'current' && { recordShape: 'columns' }) },
  );

/**
 * The comparisons are strict and overlap, so the hottest rule comes first: 47 meets the first
 * three. Exactly 45 is not yet extreme and meets the rules for 38 and 32, and exactly 38 meets
 * just the one for 32. Without the small excess in the last rule, exactly 32 would meet none.
 */
const HEAT: readonly ThresholdRule[] = [
  { operator: 'greater_than', value: 45, statusVariant: 'danger', badgeLabel: 'Extreme heat' },
  { operator: 'greater_than', value: 38, statusVariant: 'warning', badgeLabel: 'Very hot' },
  { operator: 'greater_than', value: 32, statusVariant: 'info', badgeLabel: 'Hot' },
  // Exactly 32 degrees are comfortable too.
  { operator: 'less_than', value: 32.0001, statusVariant: 'success', badgeLabel: 'Comfortable' },
];

/** When people can work outside in Riyadh, and when they should not. */
export const weatherDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: WEATHER_ID,
      name: 'Riyadh Weather Operations',
      description:
        'Heat, humidity, wind, UV and dust for Riyadh from Open-Meteo — planning outdoor work around the midday heat.',
      category: 'Operations',
      tags: ['sample', 'api', 'weather', 'riyadh', 'live'],
      refreshInterval: 900,
      filters: [
        optionsFilter(
          'days',
          'Forecast',
          [
            { label: '3 days', value: '3' },
            { label: '7 days', value: '7' },
            { label: '14 days', value: '14' },
          ],
          '7',
        ),
      ],
    },
    [
      [temperature, feelsLike, humidity, wind],
      [hourly, heatStress],
      [daily, rain],
      [hottestHours],
      [air, guidance],
    ],
  );

/**
 * The widths in each row of this dashboard add up to 12, here four cards of 3. Widening one means
 * narrowing its neighbours.
 */
const temperature: WidgetSpec = {
  id: 'wx-temp',
  type: 'kpi',
  title: 'Temperature now',
  w: 3,
  h: 2,
  source: forecast('current'),
  query: { metricFields: [m('temperature_2m')] },
  display: {
    icon: 'sun',
    valueFormatting: unit('°C', 1),
    colorTheme: 'warning',
    thresholds: HEAT,
  },
};

/**
 * Shares its reading and its rules with the heat gauge, so the two agree. A reading of 45 still
 * counts as very hot here, since extreme heat starts above it.
 */
const feelsLike: WidgetSpec = {
  id: 'wx-feels',
  type: 'kpi',
  title: 'Feels like',
  w: 3,
  h: 2,
  source: forecast('current'),
  query: { metricFields: [m('apparent_temperature')] },
  display: { icon: 'activity', valueFormatting: unit('°C', 1), thresholds: HEAT },
};

/**
 * Humidity has no thresholds, so a high reading brings no badge.
 */
const humidity: WidgetSpec = {
  id: 'wx-humidity',
  type: 'kpi',
  title: 'Humidity',
  w: 3,
  h: 2,
  source: forecast('current'),
  query: { metricFields: [m('relative_humidity_2m')] },
  display: {
    icon: 'cloud',
    valueFormatting: { type: 'percent', decimals: 0 },
    colorTheme: 'info',
  },
};

/**
 * The request names no unit for wind, and Open-Meteo then answers in km/h, which is what the
 * limits and the suffix assume. At 45 both rules hold, at exactly 40 just the lower one, and up to
 * 25 neither.
 */
const wind: WidgetSpec = {
  id: 'wx-wind',
  type: 'kpi',
  title: 'Wind',
  w: 3,
  h: 2,
  source: forecast('current'),
  query: { metricFields: [m('wind_speed_10m')] },
  display: {
    icon: 'compass',
    valueFormatting: unit(' km/h', 1),
    thresholds: [
      { operator: 'greater_than', value: 40, statusVariant: 'danger', badgeLabel: 'Dust risk' },
      { operator: 'greater_than', value: 25, statusVariant: 'warning', badgeLabel: 'Breezy' },
    ],
  },
};

/**
 * Open-Meteo sends the hours as parallel arrays, one for the times and one per measure, hence the
 * 'columns' shape in `forecast`. Each hour is one row, so the average is the reading itself. The
 * limit has to stay above 14 × 24 = 336, or the longest forecast would lose hours.
 */
const hourly: WidgetSpec = {
  id: 'wx-hourly',
  type: 'line_chart',
  title: 'Hourly temperature & humidity',
  w: 8,
  h: 4,
  source: forecast('hourly'),
  query: {
    metricFields: [
      m('temperature_2m', 'avg', 'Temperature °C'),
      m('relative_humidity_2m', 'avg', 'Humidity %'),
    ],
    dimensionFields: [d('time')],
    limit: 400,
  },
  display: { valueFormatting: DEC1 },
};

/**
 * The scale ends at 55, ten degrees above the point where extreme heat starts, so that range has
 * room on the dial.
 */
const heatStress: WidgetSpec = {
  id: 'wx-heat-gauge',
  type: 'gauge',
  title: 'Heat stress',
  subtitle: 'Feels-like temperature now',
  w: 4,
  h: 4,
  source: forecast('current'),
  query: { metricFields: [m('apparent_temperature')] },
  display: { valueFormatting: unit('°C', 1), gaugeMin: 0, gaugeMax: 55, thresholds: HEAT },
};

/**
 * UV values are small beside temperatures and would lie flat on the same axis, so they get the
 * right one. With one record a day, `max` and `min` return the day's own figures.
 */
const daily: WidgetSpec = {
  id: 'wx-daily',
  type: 'combo_chart',
  title: 'Daily outlook',
  subtitle: 'High and low °C, with the UV index',
  w: 8,
  h: 4,
  source: forecast('daily'),
  query: {
    metricFields: [
      m('temperature_2m_max', 'max', 'High °C', { axis: 'left' }),
      m('temperature_2m_min', 'min', 'Low °C', { axis: 'left' }),
      m('uv_index_max', 'max', 'UV index', { axis: 'right' }),
    ],
    dimensionFields: [d('time')],
  },
  display: { valueFormatting: unit('°') },
};

/**
 * Each day arrives as a total already, so the sum has a single value to add.
 */
const rain: WidgetSpec = {
  id: 'wx-rain',
  type: 'bar_chart',
  title: 'Rain',
  subtitle: 'Daily total, mm',
  w: 4,
  h: 4,
  source: forecast('daily'),
  query: {
    metricFields: [m('precipitation_sum', 'sum', 'Rain (mm)')],
    dimensionFields: [d('time')],
  },
  display: { valueFormatting: unit(' mm', 1) },
};

/**
 * The same field is used twice, once for the hour of the day and once for the day, and the aliases
 * keep the two apart. Each cell holds one reading: 3 days give 72 cells, 14 days give 336.
 */
const hottestHours: WidgetSpec = {
  id: 'wx-heatmap',
  type: 'heatmap',
  title: 'When it is hottest',
  subtitle: 'Temperature by day and hour — plan outdoor work where the colour is faint',
  w: 12,
  h: 4,
  source: forecast('hourly'),
  query: {
    metricFields: [m('temperature_2m', 'avg')],
    dimensionFields: [
      d('time', { dateBucket: 'hour_of_day', alias: 'hour' }),
      d('time', { dateBucket: 'day', alias: 'day' }),
    ],
  },
  display: { valueFormatting: unit('°') },
};

/**
 * Comes from another connector and so costs a request of its own. The five days are fixed, so the
 * filter does not change this chart: 5 × 24 = 120 points, well within the limit.
 */
const air: WidgetSpec = {
  id: 'wx-air',
  type: 'area_chart',
  title: 'Dust & air quality',
  subtitle: 'Hourly µg/m³ · Open-Meteo air-quality API',
  w: 8,
  h: 4,
  source: api(
    DEMO_CONNECTOR_IDS.airQuality,
    'air-quality',
    { ...RIYADH, hourly: 'pm10,pm2_5,dust', forecast_days: '5' },
    { jsonPath: 'hourly', recordShape: 'columns' },
  ),
  query: {
    metricFields: [m('dust', 'avg', 'Dust'), m('pm10', 'avg', 'PM10'), m('pm2_5', 'avg', 'PM2.5')],
    dimensionFields: [d('time')],
    limit: 400,
  },
  display: { valueFormatting: unit(' µg/m³') },
};

/**
 * Fixed text without source or query. Its 45 °C repeats the top value of `HEAT` by hand, so a
 * change there has to be made here too. The blank lines between the entries make each a paragraph
 * of its own in Markdown.
 */
const guidance: WidgetSpec = {
  id: 'wx-guidance',
  type: 'markdown',
  title: 'Heat safety',
  w: 4,
  h: 4,
  display: {
    markdownContent: [
      '**Midday work ban** — outdoor work under direct sun is prohibited **12:00–15:00 from 15 June to 15 September** (Ministry of Human Resources).',
      '**Above 45 °C feels-like** — reschedule heavy outdoor tasks to early morning or after sunset.',
      '**Dust over 150 µg/m³** — masks for outdoor crews; expect reduced visibility on highways.',
      '**UV 8+** — shade, water every 15–20 minutes, and rest breaks.',
    ].join('\n\n'),
  },
};
