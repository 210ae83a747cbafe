/*
 * Calls the small functions behind the dashboard widgets directly with literal inputs and compares
 * what they return, without rendering a component. The cases go from the comparison of a figure
 * with an earlier one, through progress, table search, sorting and ratio columns, to the look of
 * buttons, badges and avatars. Each test builds its own data, so their order does not matter.
 */
import type { ScalarResult } from '#shared/dashboards/query-result';

import { buttonLook } from './actions-of';
import { kpiComparison } from './figures/kpi-comparison';
import { progressOf } from './figures/progress-widget';
import { cellAvatar, cellBadge } from './table/table-cells';
import { type TableSort, findRows, nextSort, percentOf, ratioColumns } from './table/table-rows';

/**
 * The earlier value travels as a metric with the key `before`; a comparison finds it only when its
 * `kpiComparisonValueField` names that key.
 */
const scalar = (value: unknown, previous: unknown) =>
  ({
    type: 'scalar',
    value,
    metrics: [{ key: 'before', label: 'Before', value: previous }],
  }) as unknown as ScalarResult;

// The icon follows the direction, the tone whether that is good: 90 after 100 points down but has
// the tone `up` when lower is better. Percent values differ in points, so 45 after 40 is 5 pts,
// not 12.5%. From 100 to 5000 is 4900 / 100 = 4,900%, grouped in the text but not in the label.
it.each([
  [110, 100, {}, '10%', 'arrow-up', 'up', 'Up 10% vs previous period'],
  [90, 100, { kpiLowerIsBetter: true }, '10%', 'arrow-down', 'up', 'Down 10% vs previous period'],
  [
    45,
    40,
    { valueFormatting: { type: 'percent' } },
    '5 pts',
    'arrow-up',
    'up',
    'Up 5 pts vs previous period',
  ],
  [7, 7, {}, '0%', 'minus', 'neutral', 'Unchanged 0% vs previous period'],
  [5000, 100, { kpiComparisonLabel: 'vs May' }, '4,900%', 'arrow-up', 'up', 'Up 4900% vs May'],
])('compares %s with %s under %j', (value, before, options, text, icon, tone, label) => {
  const comparison = { kpiComparisonValueField: 'before', ...options };
  expect(kpiComparison(scalar(value, before), comparison)).toEqual({ text, icon, tone, label });
});

// A change from 0 to 5 has no percentage. In the second case the metric is there, but the options
// name no field to compare with.
it('compares nothing from zero, or without an earlier value', () => {
  expect(kpiComparison(scalar(5, 0), { kpiComparisonValueField: 'before' })).toBeUndefined();
  expect(kpiComparison(scalar(5, 4), {})).toBeUndefined();
});

it('shows progress in percent, as good as its rules or its level say', () => {
  // Without a target the value already is a percentage: 95.6 rounds to 96, and 0.75 becomes 1, not
  // 75.
  expect(progressOf(95.6, {})).toEqual({ percent: 96, tone: 'success' });
  expect(progressOf(0.75, {})).toEqual({ percent: 1, tone: 'danger' });
  const thresholds = [{ operator: 'greater_than', value: 100, statusVariant: 'warning' } as const];
  // The rule sees 250, which is above 100, while the percentage shown stops at 100. With a target
  // of 1000 the same value is 25%.
  expect(progressOf(250, { thresholds })).toEqual({ percent: 100, tone: 'warning' });
  expect(progressOf(250, { gaugeTarget: 1000 })).toEqual({ percent: 25, tone: 'warning' });
});

it('finds records by any field and sorts prices that are texts as numbers', () => {
  const rows = [
    { price: '100', owner: 'Joanne' },
    { price: '20', owner: 'Ben' },
    { price: '9', owner: 'Annika' },
  ];
  const prices = (search: string, sort?: TableSort) =>
    findRows(rows, search, sort).map(({ price }) => price);
  // The search drops outer blanks and ignores case, so it hits both Joanne and Annika, and keeps
  // the order of the rows.
  expect(prices(' ann ')).toEqual(['100', '9']);
  // Asking for the same column again goes from ascending to descending to unsorted. As texts, 100
  // would come before 20 and 9.
  const up = nextSort(undefined, 'price');
  expect(prices('', up)).toEqual(['9', '20', '100']);
  const down = nextSort(up, 'price');
  expect(prices('', down)).toEqual(['100', '20', '9']);
  expect(nextSort(down, 'price')).toBeUndefined();
});

it('reads progress as parts of one only when the whole column is such', () => {
  const tableColumns = [{ key: 'done', type: 'progress_bar' } as const];
  const isRatio = (...values: unknown[]) =>
    ratioColumns(
      values.map((done) => ({ done })),
      { tableColumns },
    ).has('done');
  expect(isRatio(0.25, 1, 0, null)).toBe(true);
  expect(isRatio(25, 100)).toBe(false);
  // Only zeros and ones leave open which scale is meant, so they count as percentages; a fraction
  // such as 0.25 settles it, and null does not stand in the way.
  expect(isRatio(0, 1)).toBe(false);
  // A text with a percent sign keeps its number even in a ratio column.
  expect([percentOf(0.25, true), percentOf('45%', true), percentOf(null, false)]).toEqual([
    25, 45, 0,
  ]);
});

it.each([
  ['primary', 'qx-button-primary'],
  ['danger', 'qx-button-danger'],
  ['secondary', ''],
  [undefined, ''],
])('draws a button of the style %s', (variant, look) => {
  expect(buttonLook({ targetType: 'view_payload', variant })).toBe(look);
});

it('gives statuses and people their look', () => {
  const badgeMap = { done: { label: 'Finished', variant: 'success' as const } };
  // The key in the map is found although the value is written with a capital. Without a map the
  // label comes from the value itself, as `on_hold` becomes "On hold".
  expect(cellBadge({ key: 's', badgeMap }, 'Done')).toEqual({ label: 'Finished', tone: 'success' });
  expect(cellBadge({ key: 's' }, 404)).toEqual({ label: '404', tone: 'warning' });
  expect(cellBadge({ key: 's' }, 'on_hold')).toEqual({ label: 'On hold', tone: 'warning' });
  expect(cellAvatar('ops.team').letters).toBe('OT');
  expect(cellAvatar('ops').color).toBe('#10b981');
  expect(cellAvatar('')).toEqual({ letters: '?', color: '#3b82f6' });
});
