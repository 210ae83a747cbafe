/*
 * Checks how filters decide on records, from relative date tokens through single comparisons to
 * the global filters that a dashboard hands to its widgets. The clock stands still at `NOW`,
 * because tokens and placeholders are resolved against the current time when no other is passed.
 * `RECORD` is shared by the comparison cases and only read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { resolveRelativeDateRange } from '#shared/dashboards/date-range';
import type { WidgetFilter, WidgetQuery } from '#shared/dashboards/definition';
import { applyDashboardFilters, evaluateFilter } from '#shared/dashboards/filters';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';

const NOW = new Date(2025, 4, 15, 9, 30);

// Only `Date` is faked, so real timers keep running. The tables below are built before this hook
// runs and therefore use fixed dates.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: NOW }));
afterEach(() => void vi.useRealTimers());

// May has month index 4, and 4 - 4 % 3 = 3 makes April the start of the quarter. Days and weeks
// keep 9:30, whereas "12m" and "1y" both go back to the first of May 2024.
test.each([
  [' Today ', new Date(2025, 4, 15)],
  ['mtd', new Date(2025, 4, 1)],
  ['quarter', new Date(2025, 3, 1)],
  ['ytd', new Date(2025, 0, 1)],
  ['3h', new Date(2025, 4, 15, 6, 30)],
  ['0d', NOW],
  ['30 d', new Date(2025, 3, 15, 9, 30)],
  ['2w', new Date(2025, 4, 1, 9, 30)],
  ['12m', new Date(2024, 4, 1)],
  ['1y', new Date(2024, 4, 1)],
])('the range "%s" begins at %s', (token, start) => {
  expect(resolveRelativeDateRange(token)).toEqual({ start, end: NOW });
});

test('no limit is not the same as no range', () => {
  expect(['all', 'ALL_TIME'].map((token) => resolveRelativeDateRange(token))).toEqual([
    'all',
    'all',
  ]);
  // A distance has at most four digits, which rules out "12345d"; the number 30 is no text.
  for (const value of ['12345d', '5x', '', 30, null]) {
    expect(resolveRelativeDateRange(value)).toBeUndefined();
  }
});

/**
 * `epoch` is in seconds and means noon UTC on 15 January 2024, which is the same local day in
 * zones from UTC-12 to just short of UTC+12.
 */
const RECORD = {
  name: 'Anna',
  size: 15,
  empty: null,
  day: '2025-05-10',
  old: '2024-01-15',
  epoch: 1_705_320_000,
  plan: 'month',
  model: 'Printer 3D',
  at: '2026-01-31T09:15:00',
};

// A bound without a time covers its whole day: 09:15 on 31 January is still "less_or_equal" to
// that day and not "greater_than" it, but it is later than 09:00. "equals" ignores case and "in"
// does not. Words such as "month" and "3d" are also plain text, so they must still match a plan or
// a model name. A range with one end limits nothing: 15 passes [16].
test.each<[string, WidgetFilter['operator'], unknown, boolean]>([
  ['name', 'equals', 'anna', true],
  ['NAME', 'not_equals', 'anna', false],
  ['name', 'equals', '', true],
  ['name', 'equals', 'all', true],
  ['name', 'not_equals', 'today', true],
  ['epoch', 'equals', '2024-01-15', true],
  ['epoch', 'not_equals', '2024-01-15', false],
  ['epoch', 'equals', '2024-01-16', false],
  ['name', 'contains', 'NN', true],
  ['name', 'not_contains', 'nn', false],
  ['name', 'in', 'Bob, Anna', true],
  ['name', 'in', 'anna', false],
  ['name', 'in', [], true],
  ['name', 'not_in', ['Anna'], false],
  ['size', 'greater_than', 9, true],
  ['size', 'less_or_equal', '15', true],
  ['size', 'equals', '5m', false],
  ['plan', 'equals', 'Month', true],
  ['plan', 'between', 'year', false],
  ['model', 'contains', '3d', true],
  ['at', 'less_or_equal', '2026-01-31', true],
  ['at', 'greater_than', '2026-01-31', false],
  ['at', 'greater_than', '2026-01-31T09:00', true],
  ['at', 'between', ['2026-01-01', '2026-01-31'], true],
  ['empty', 'greater_than', -1, false],
  ['day', 'greater_than', '2025-05-09', true],
  ['day', 'between', '30d', true],
  ['old', 'between', '30d', false],
  ['empty', 'between', '30d', false],
  ['day', 'less_than', '{{today}}', true],
  ['day', 'less_than', '{{startOfMonth}}', false],
  ['day', 'greater_than', '{{startOfYear}}', true],
  ['size', 'between', [15, 20], true],
  ['size', 'between', [16, 20], false],
  ['size', 'between', [16], true],
  ['empty', 'between', [10, 20], false],
  ['empty', 'between', [-5, 5], true],
  ['old', 'between', ['2024-01-01', '2024-01-31'], true],
  ['epoch', 'between', ['2024-01-01', '2024-01-31'], true],
  ['day', 'between', ['2024-01-01', '2024-01-31'], false],
])('%s %s %j: %s', (field, operator, value, passes) => {
  expect(evaluateFilter(RECORD, { field, operator, value })).toBe(passes);
});

test('the filters of a dashboard reach its widgets', () => {
  const dynamic: WidgetFilter = {
    field: 'owner',
    operator: 'equals',
    value: 'me',
    isDynamic: true,
    dynamicFilterKey: 'owner',
  };
  const { query } = normalizeDashboard({ widgets: [{ query: { filters: [dynamic] } }] })
    .widgets[0]!;
  // The first binding targets a field that the dynamic filter already covers, so it must not add a
  // second filter on `owner`.
  const filters = (
    values: Record<string, unknown>,
    controlType = 'select',
  ): WidgetQuery['filters'] =>
    applyDashboardFilters(
      query,
      [
        { globalFilterKey: 'owner', targetFieldKey: 'owner' },
        { globalFilterKey: 'owner', targetFieldKey: 'assignee' },
        { globalFilterKey: 'region', targetFieldKey: 'place' },
      ],
      values,
      [{ id: 'f', key: 'region', label: 'Region', controlType, options: [] }],
    ).filters;

  expect(filters({})).toEqual([dynamic]);
  // A cleared value still replaces "me" in the dynamic filter, but adds nothing through a binding.
  expect(filters({ owner: '', region: [] })).toEqual([{ ...dynamic, value: '' }]);
  expect(filters({ owner: 'Bo', region: ['N', 'S'] })).toEqual([
    { ...dynamic, value: 'Bo' },
    { field: 'assignee', operator: 'equals', value: 'Bo' },
    { field: 'place', operator: 'in', value: ['N', 'S'] },
  ]);
  // The token is handed on unresolved, and "between" turns it into dates during evaluation. Index
  // 0 is the dynamic filter.
  expect(filters({ region: 'ytd' })[1]).toEqual({
    field: 'place',
    operator: 'between',
    value: 'ytd',
  });
  expect(filters({ region: 'nor' }, 'text_search')[1]).toMatchObject({ operator: 'contains' });
  // The calls above share one query, so changing it in place would carry filters from one call
  // into the next.
  expect(query.filters).toEqual([dynamic]);
});
