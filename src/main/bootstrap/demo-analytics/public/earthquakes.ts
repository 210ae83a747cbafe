/*
 * Defines a dashboard of recent earthquakes from the public GeoJSON feeds of the U.S. Geological
 * Survey. The feed filter decides what is requested, while the place and minimum magnitude filters
 * sift the events that came back. The widgets read the same source under the same two conditions,
 * so their figures describe the same set of events. They differ in how they group, sort and cut
 * it.
 */
import type { DashboardDefinition, GlobalFilter } from '#shared/dashboards/definition';

import { inspect, openUrl } from '../demo-dashboard-kit/actions';
import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { optionsFilter } from '../demo-dashboard-kit/filters';
import { col, DEC1, INT, unit } from '../demo-dashboard-kit/formats';
import { d, dynamic, f, m } from '../demo-dashboard-kit/query';
import { api } from '../demo-dashboard-kit/sources';
import { DEMO_CONNECTOR_IDS } from '../demo-connectors';

const EARTHQUAKES_ID = 'seed-demo-earthquakes';

/**
 * A dotted path into one GeoJSON feature. As it is also the field name in sorts, columns and field
 * maps, it is kept in one place.
 */
const MAGNITUDE = 'properties.mag';
/**
 * The feed gives the time as milliseconds since 1970, so sorting by number is sorting by time;
 * charts and columns have to turn it into a date.
 */
const TIME = 'properties.time';
/** Beside longitude and latitude. */
const DEPTH = 'geometry.coordinates.2';

/** One request serves all widgets. */
const FEED = api(
  DEMO_CONNECTOR_IDS.earthquakes,
  'feed',
  { feed: '{{filters.feed}}' },
  { jsonPath: 'features' },
);

/**
 * Neither condition reaches the request, so they can narrow the feed but not widen it: a minimum
 * of 3 brings no event below 4.5 into an 'M4.5+' feed.
 */
const CHOSEN = [
  dynamic('properties.place', 'contains', 'place'),
  dynamic(MAGNITUDE, 'greater_or_equal', 'minmag'),
];

/**
 * Writes 6.1 as M6.1.
 */
const MAGNITUDE_FORMAT = { type: 'number', decimals: 1, prefix: 'M' } as const;
/**
 * Filled in from the row that was clicked, as each event carries the address of its own page.
 */
const EVENT_PAGE = '{{ row.properties.url }}';

/**
 * For filters in which the user types a value. There are no options to offer and no default is
 * set, unlike the feed filter, which starts at '2.5_week'.
 */
const entry = (
  key: string,
  controlType: string,
  label: string,
  placeholder: string,
): GlobalFilter => ({ id: `f-${key}`, key, label, controlType, placeholder, options: [] });

/** Where the earth has shaken, and how strongly. */
export const earthquakesDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: EARTHQUAKES_ID,
      name: 'Global Earthquake Monitor',
      description:
        'Live seismic activity worldwide from the U.S. Geological Survey — magnitudes, depths, tsunami flags and the strongest events.',
      category: 'Analytics',
      tags: ['sample', 'api', 'usgs', 'live'],
      refreshInterval: 300,
      filters: [
        optionsFilter(
          'feed',
          'Feed',
          [
            { label: 'M2.5+ · past day', value: '2.5_day' },
            { label: 'M2.5+ · past week', value: '2.5_week' },
            { label: 'M4.5+ · past week', value: '4.5_week' },
            { label: 'M4.5+ · past month', value: '4.5_month' },
            { label: 'Significant · past month', value: 'significant_month' },
          ],
          '2.5_week',
        ),
        entry('minmag', 'number', 'Min magnitude', 'e.g. 5'),
        entry('place', 'text_search', 'Place contains', 'Japan, Chile, Red Sea…'),
      ],
    },
    [
      [count, strongest, tsunamis, depth],
      [perDay, magnitudes],
      [latest, strongEvents],
      [depthByMagnitude],
    ],
  );

const count: WidgetSpec = {
  id: 'eq-count',
  type: 'kpi',
  title: 'Earthquakes',
  subtitle: 'In the feed',
  w: 3,
  h: 2,
  source: FEED,
  query: { metricFields: [m('id', 'count')], filters: CHOSEN },
  display: { icon: 'activity', valueFormatting: INT },
};

/**
 * A magnitude of 7.2 passes both of the first two tests, so the higher band stands first. With one
 * decimal, 'greater than 6.9' amounts to 7.0 and up: 6.4 reads Strong and 5.2 reads Moderate.
 */
const strongest: WidgetSpec = {
  id: 'eq-max',
  type: 'kpi',
  title: 'Strongest',
  subtitle: 'Magnitude',
  w: 3,
  h: 2,
  source: FEED,
  query: { metricFields: [m(MAGNITUDE, 'max')], filters: CHOSEN },
  display: {
    icon: 'zap',
    valueFormatting: MAGNITUDE_FORMAT,
    thresholds: [
      { operator: 'greater_than', value: 6.9, statusVariant: 'danger', badgeLabel: 'Major' },
      { operator: 'greater_than', value: 5.9, statusVariant: 'warning', badgeLabel: 'Strong' },
      { operator: 'less_than', value: 6, statusVariant: 'info', badgeLabel: 'Moderate' },
    ],
  },
};

/**
 * The flag is 1 or 0 in each event, so adding the flags up counts the flagged events. A total of 0
 * shows None, and 1 or more asks the reader to check.
 */
const tsunamis: WidgetSpec = {
  id: 'eq-tsunami',
  type: 'kpi',
  title: 'Tsunami flags',
  subtitle: 'Events with a tsunami alert',
  w: 3,
  h: 2,
  source: FEED,
  query: { metricFields: [m('properties.tsunami')], filters: CHOSEN },
  display: {
    icon: 'alert',
    valueFormatting: INT,
    thresholds: [
      { operator: 'greater_than', value: 0, statusVariant: 'danger', badgeLabel: 'Check alerts' },
      { operator: 'equals', value: 0, statusVariant: 'success', badgeLabel: 'None' },
    ],
  },
};

/**
 * Depth is the third number of a GeoJSON position, at index 2, and the feed gives it in
 * kilometres. The unit brings its own leading space.
 */
const depth: WidgetSpec = {
  id: 'eq-depth',
  type: 'kpi',
  title: 'Average depth',
  w: 3,
  h: 2,
  source: FEED,
  query: { metricFields: [m(DEPTH, 'avg')], filters: CHOSEN },
  display: { icon: 'target', valueFormatting: unit(' km', 1) },
};

/**
 * The first dimension sets the bars, one per day, and the second splits each bar into stacked
 * bands. Bands a whole magnitude wide keep the pieces few enough to read.
 */
const perDay: WidgetSpec = {
  id: 'eq-daily',
  type: 'bar_chart',
  title: 'Earthquakes per day',
  subtitle: 'Split by magnitude band',
  w: 8,
  h: 4,
  source: FEED,
  query: {
    metricFields: [m('id', 'count')],
    dimensionFields: [
      d(TIME, { dateBucket: 'day', alias: 'day' }),
      d(MAGNITUDE, { binSize: 1, alias: 'magnitude' }),
    ],
    filters: CHOSEN,
  },
  display: { chartStacked: true, valueFormatting: INT },
};

/**
 * Finer than the daily chart: 5.1 and 5.4 share a bar, while 5.6 falls into the next.
 */
const magnitudes: WidgetSpec = {
  id: 'eq-histogram',
  type: 'bar_chart',
  title: 'Magnitude distribution',
  subtitle: 'Half-magnitude bins',
  w: 4,
  h: 4,
  source: FEED,
  query: {
    metricFields: [m('id', 'count', 'Earthquakes')],
    dimensionFields: [d(MAGNITUDE, { binSize: 0.5 })],
    filters: CHOSEN,
  },
  display: { valueFormatting: INT },
};

/**
 * Without metrics the query lists single events. It sorts before it cuts, so if 450 events match,
 * the table holds the newest 300 while the count card still reports 450. The `_inspect` column
 * holds a button and no data, hence no sorting or searching on it.
 */
const latest: WidgetSpec = {
  id: 'eq-table',
  type: 'table',
  title: 'Latest earthquakes',
  subtitle: 'Click a row for the USGS event page',
  w: 8,
  h: 7,
  source: FEED,
  query: { filters: CHOSEN, sort: [{ field: TIME, direction: 'desc' }], limit: 300 },
  display: {
    tableColumns: [
      col(TIME, 'Time', 'date_time', { formatting: { type: 'short_datetime' }, width: 140 }),
      col(MAGNITUDE, 'Mag', 'number', { align: 'right', width: 60, formatting: DEC1 }),
      col('properties.place', 'Location'),
      col(DEPTH, 'Depth', 'number', { align: 'right', formatting: unit(' km', 1) }),
      col('properties.magType', 'Type', 'code', { width: 70 }),
      col('properties.sig', 'Significance', 'number', { align: 'right' }),
      col('_inspect', '', 'action_button', {
        sortable: false,
        searchable: false,
        width: 90,
        actionConfig: inspect('eq-inspect', 'GeoJSON'),
      }),
    ],
    actions: [openUrl('eq-open', EVENT_PAGE, 'USGS event page')],
  },
};

/**
 * The fixed floor of 5.5 applies on top of the user's minimum, so the stricter of the two decides:
 * a minimum of 5 changes nothing here, and 6 shortens the list. The status comes from the feed's
 * alert level, which can be null.
 */
const strongEvents: WidgetSpec = {
  id: 'eq-strong',
  type: 'list',
  title: 'Strongest events',
  subtitle: 'M5.5 and above',
  w: 4,
  h: 7,
  source: FEED,
  query: {
    filters: [...CHOSEN, f(MAGNITUDE, 'greater_or_equal', 5.5)],
    sort: [{ field: MAGNITUDE, direction: 'desc' }],
    limit: 30,
  },
  display: {
    valueFormatting: MAGNITUDE_FORMAT,
    fieldMap: {
      title: 'properties.place',
      value: MAGNITUDE,
      time: TIME,
      status: 'properties.alert',
    },
    actions: [openUrl('eq-strong-open', EVENT_PAGE, 'Open')],
  },
};

/**
 * Each cell counts the events in one pair of bands, 50 km deep and half a magnitude wide. A quake
 * of 5.7 at 35 km lies in the shallowest depth band. The magnitude bands are as wide as those of
 * the histogram, so the two can be compared.
 */
const depthByMagnitude: WidgetSpec = {
  id: 'eq-depth-mag',
  type: 'heatmap',
  title: 'Depth vs magnitude',
  subtitle: 'Events by depth band (km) and magnitude band',
  w: 12,
  h: 4,
  source: FEED,
  query: {
    metricFields: [m('id', 'count')],
    dimensionFields: [
      d(DEPTH, { binSize: 50, alias: 'depth_km' }),
      d(MAGNITUDE, { binSize: 0.5, alias: 'magnitude' }),
    ],
    filters: CHOSEN,
  },
};
