/*
 * Checks what a new widget proposes for the fields of a source: its first query and the score by
 * which types are recommended. Both are tested through small maps from field name to type, which a
 * helper turns into schema fields, so that each row shows just the names and types that decide the
 * outcome.
 */
import { expect, test } from 'vitest';

import type { FieldType, SchemaField } from '#shared/dashboards/query-calls';
import { WIDGET_TYPE_CATALOGUE, getDefaultWidgetQuery } from '#shared/dashboards/widget-types';

const fieldsOf = (types: Readonly<Record<string, FieldType>>): SchemaField[] =>
  Object.entries(types).map(([key, dataType]) => ({ key, label: key, dataType }));

/**
 * Five fields, one more than the grid takes, so that the cut is visible.
 */
const NUMBERS = fieldsOf({ a: 'number', b: 'number', c: 'number', d: 'number', e: 'number' });
const sum = (field: string) => ({ field, aggregation: 'sum' });
const average = (field: string) => ({ field, aggregation: 'avg' });
const count = (field: string) => ({ field, aggregation: 'count', alias: 'Count' });

// Names decide along with types. Ids, zip codes, years and coordinates are numbers that make no
// sense as a total and are passed over; `unitPrice` and `cpu_percent` are averaged, while
// `total_price` is summed. Without a usable number the records are counted, by `id` where there
// are no fields at all. A heatmap with just one date uses it twice, as hour and as weekday.
test.each([
  ['line_chart', {}, [], [count('id')]],
  [
    'line_chart',
    { day: 'date', paid: 'number' },
    [{ field: 'day', dateBucket: 'day' }],
    [sum('paid')],
  ],
  ['bar_chart', { a: 'string', b: 'string' }, [{ field: 'a' }], [count('a')]],
  [
    'kpi',
    { id: 'number', customer_id: 'number', zipCode: 'number', total: 'number' },
    [],
    [sum('total')],
  ],
  ['kpi', { id: 'number', name: 'string' }, [], [count('id')]],
  ['kpi', { year: 'number', country: 'string', population: 'number' }, [], [sum('population')]],
  ['kpi', { lat: 'number', unitPrice: 'number' }, [], [average('unitPrice')]],
  ['kpi', { total_price: 'number' }, [], [sum('total_price')]],
  ['gauge', { memory: 'number', cpu_percent: 'number' }, [], [average('cpu_percent')]],
  [
    'heatmap',
    { ts: 'date', service: 'string', errors: 'number' },
    [{ field: 'ts', dateBucket: 'hour_of_day', alias: 'hour' }, { field: 'service' }],
    [sum('errors')],
  ],
  ['heatmap', { a: 'string', b: 'string' }, [{ field: 'a' }, { field: 'b' }], [count('a')]],
  [
    'heatmap',
    { ts: 'date' },
    [
      { field: 'ts', dateBucket: 'hour_of_day', alias: 'hour' },
      { field: 'ts', dateBucket: 'day_of_week', alias: 'weekday' },
    ],
    [count('ts')],
  ],
  [
    'combo_chart',
    { day: 'date', revenue: 'number' },
    [{ field: 'day', dateBucket: 'day' }],
    [
      { ...sum('revenue'), axis: 'left' },
      { ...count('day'), axis: 'right' },
    ],
  ],
  ['table', { a: 'number' }, [], []],
] as const)('a %s over %j', (type, fields, dimensionFields, metricFields) => {
  expect(getDefaultWidgetQuery(type, fieldsOf(fields))).toEqual({ dimensionFields, metricFields });
});

test('a grid of figures begins with the first four', () => {
  const { metricFields } = getDefaultWidgetQuery('kpi_grid', NUMBERS);
  expect(metricFields).toEqual(['a', 'b', 'c', 'd'].map(sum));
});

// A telling name is not enough for the gauge: `successRate` scores 80 as a number but 10 as a
// string.
test.each([
  ['gauge', { successRate: 'number' }, 80],
  ['gauge', { successRate: 'string' }, 10],
  ['funnel', { pipeline_stage: 'string' }, 82],
  ['status_distribution', { orderState: 'string' }, 95],
  ['heatmap', { a: 'string', b: 'date' }, 45],
  ['table', {}, 60],
] as const)('how well a %s suits %j', (type, fields, score) => {
  // An unknown type would give undefined here and fail the comparison.
  const entry = WIDGET_TYPE_CATALOGUE.find((candidate) => candidate.type === type);
  expect(entry?.recommendationScore(fieldsOf(fields))).toBe(score);
});
