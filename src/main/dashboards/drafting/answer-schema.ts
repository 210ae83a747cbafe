import type { WidgetType } from '#shared/dashboards/widget-types';

import { oneOf, record, text } from '../../apps/drafting/answer-schemas';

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

const number = { type: 'number' };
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
  limit: number,
});

const WIDGET_SCHEMA = record(
  {
    id: text,
    type: oneOf(OFFERED_WIDGET_TYPES),
    title: text,
    subtitle: text,
    sectionId: text,
    layout: record({ x: number, y: number, w: number, h: number }, ['x', 'y', 'w', 'h']),
    dataSource: DATA_SOURCE_SCHEMA,
    query: QUERY_SCHEMA,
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
