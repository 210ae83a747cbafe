/*
 * Builds the JSON schema that describes a whole dashboard to a model, from small pieces outward:
 * data source, query and display options make up a widget, and widgets and sections make up the
 * dashboard. It is plain data put together when the module loads, and the request that drafts a
 * new dashboard passes it along.
 */
import type { WidgetFilter } from '#shared/dashboards/definition';
import type { WidgetType } from '#shared/dashboards/widget-types';

import { oneOf, record, text } from '../../apps/drafting/answer-schemas';

/**
 * Checked against WidgetType without losing the literal names, so a misspelt type does not
 * compile. A type that is new in WidgetType is not offered until it is added here.
 */
export const OFFERED_WIDGET_TYPES = [
  'kpi',
  'kpi_grid',
  'line_chart',
  'area_chart',
  'bar_chart',
  'combo_chart',
  'pie_donut',
  'table',
  'list',
  'progress',
  'status_distribution',
  'timeline',
  'action_bar',
  'markdown',
] as const satisfies readonly WidgetType[];

/**
 * The compiler rejects an operator that WidgetFilter does not know, but says nothing when one of
 * its operators is absent from this list.
 */
const FILTER_OPERATORS: readonly WidgetFilter['operator'][] = [
  'equals',
  'not_equals',
  'contains',
  'greater_than',
  'less_than',
  'greater_or_equal',
  'less_or_equal',
  'in',
  'not_in',
];

const number = { type: 'number' };
/**
 * Gives a plain object, so a caller can spread it and add limits, as the dashboard does with
 * minItems for its widgets.
 */
const listOf = (items: object) => ({ type: 'array', items });

const DATA_SOURCE_SCHEMA = record(
  {
    sourceType: oneOf(['internal', 'api', 'sql']),
    connectorId: text,
    operation: text,
    sqlQuery: text,
    connectionId: text,
  },
  ['sourceType', 'connectorId'],
);

/**
 * The value of a filter has an empty schema, which accepts any JSON: "equals" may take a text or a
 * number, while "in" takes a list such as ["open", "done"].
 */
const QUERY_SCHEMA = record({
  metricFields: listOf(
    record(
      {
        field: text,
        aggregation: oneOf([
          'sum',
          'avg',
          'count',
          'count_distinct',
          'min',
          'max',
          'first',
          'last',
        ]),
        alias: text,
      },
      ['field'],
    ),
  ),
  dimensionFields: listOf(
    record(
      {
        field: text,
        dateBucket: oneOf(['hour', 'day', 'week', 'month', 'quarter', 'year']),
        alias: text,
      },
      ['field'],
    ),
  ),
  filters: listOf(
    record({ field: text, operator: oneOf(FILTER_OPERATORS), value: {} }, ['field', 'operator']),
  ),
  sort: listOf(record({ field: text, direction: oneOf(['asc', 'desc']) }, ['field'])),
  limit: number,
});

/**
 * Used twice in the display options: for the widget as a whole and for a single column of a table.
 */
const VALUE_FORMAT_SCHEMA = record({
  type: oneOf(['number', 'compact', 'currency', 'percent', 'duration']),
  currencyCode: text,
  decimals: number,
});

const DISPLAY_SCHEMA = record({
  valueFormatting: VALUE_FORMAT_SCHEMA,
  chartStacked: { type: 'boolean' },
  chartHorizontal: { type: 'boolean' },
  tableColumns: listOf(
    record(
      {
        key: text,
        label: text,
        type: oneOf(['text', 'number', 'currency', 'percent', 'date_time', 'status_badge']),
        formatting: VALUE_FORMAT_SCHEMA,
      },
      ['key'],
    ),
  ),
  markdownContent: text,
});

export const WIDGET_SCHEMA = record(
  {
    id: text,
    type: oneOf(OFFERED_WIDGET_TYPES),
    title: text,
    subtitle: text,
    sectionId: text,
    layout: record({ x: number, y: number, w: number, h: number }, ['x', 'y', 'w', 'h']),
    dataSource: DATA_SOURCE_SCHEMA,
    query: QUERY_SCHEMA,
    displayOptions: DISPLAY_SCHEMA,
  },
  ['type', 'title'],
);

/** The shape that models are held to, where their provider can. */
export const DASHBOARD_JSON_SCHEMA = record(
  {
    name: text,
    description: text,
    category: text,
    refreshInterval: number,
    sections: listOf(
      record({ id: text, title: text, description: text, order: number }, ['id', 'title']),
    ),
    widgets: { ...listOf(WIDGET_SCHEMA), minItems: 1 },
  },
  ['name', 'widgets'],
);
