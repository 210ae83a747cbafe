/*
 * Pins down the functions that turn dashboard data into text or judge a clicked value. Widgets go
 * through normalizeDashboard and have the shape that it gives them, while results and filters are
 * casts that hold just the fields a case needs.
 */
import type { DashboardWidget, GlobalFilter } from '#shared/dashboards/definition';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';

import { filterValuesToQueryString } from '../filter-address';
import { ageText } from './auto-refresh';
import { standsForOneValue } from './group-value';
import { widgetDataToCsv } from './widget-csv';

const widget = (fields: object): DashboardWidget => {
  const [first] = normalizeDashboard({ widgets: [{ title: 'Sales', ...fields }] }).widgets;
  if (!first) throw new Error('There is no widget.');
  return first;
};
const result = (fields: object) => fields as WidgetQueryResult;

it('writes the data of a widget as its table shows it', () => {
  const tableColumns = [
    { key: 'name', label: 'Customer' },
    { key: 'Balance' },
    { key: 'x', type: 'action_button' },
  ];
  // The key "Balance" finds the column "balance", and the action button gets no column. The name
  // that begins with = gets an apostrophe, so that a spreadsheet takes it for text, while the
  // number -5 gets none.
  const records = result({
    type: 'records',
    columns: ['name', 'balance'],
    rows: [
      { name: 'Ada, "Countess"', balance: -5 },
      { name: '=1+1', balance: null },
    ],
  });
  expect(widgetDataToCsv(widget({ displayOptions: { tableColumns } }), records)).toBe(
    'Customer,Balance\r\n"Ada, ""Countess""",-5\r\n\'=1+1,\r\n',
  );
  expect(widgetDataToCsv(widget({}), result({ type: 'scalar', value: 7, metrics: [] }))).toBe(
    'Metric,Value\r\nSales,7\r\n',
  );
  expect(widgetDataToCsv(widget({}), result({ type: 'records', columns: ['a'], rows: [] }))).toBe(
    undefined,
  );
});

it('takes groups for no values to filter by', () => {
  // EU is the only region in the rows, so "Other" can't be a region's own name here and counts as
  // a group.
  const series = result({ type: 'series', rows: [{ region: 'EU' }] });
  const byRegion = widget({ query: { dimensionFields: [{ field: 'region' }] } });
  const byMonth = widget({ query: { dimensionFields: [{ field: 'day', dateBucket: 'month' }] } });
  expect([
    standsForOneValue(byRegion, series, 'region', 'EU'),
    standsForOneValue(byRegion, series, 'region', 'Other'),
    standsForOneValue(byRegion, series, 'region', 'Unknown'),
    standsForOneValue(byMonth, series, 'day', '2027-01'),
  ]).toEqual([true, false, false, false]);
});

it('keeps out of the address what a filter begins with', () => {
  const filter = (key: string, defaultValue?: unknown) => ({ key, defaultValue }) as GlobalFilter;
  const filters = [filter('a', '30d'), filter('b', '30d'), filter('c'), filter('d'), filter('e')];
  // Only b and c are written. An emptied b needs its "f.b=", because leaving it out would look the
  // same as a, which still has its default.
  const values = { a: '30d', b: '', c: ['x', 'R&D'], d: [], unknown: 1 };
  expect(filterValuesToQueryString(filters, values)).toBe('f.b=&f.c=x&f.c=R%26D');
});

it('tells the age of the data', () => {
  // Minutes are rounded: 89 s is one and 90 s is two. 3570 s is 59.5 minutes, which rounds to 60
  // and reads as an hour.
  expect([4, 59, 89, 90, 3570].map((seconds) => ageText(seconds * 1000))).toEqual([
    'just now',
    '59s ago',
    '1m ago',
    '2m ago',
    '1h ago',
  ]);
});
