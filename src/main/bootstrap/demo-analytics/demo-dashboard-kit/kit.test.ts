/*
 * Runs the SQL conditions of the kit against a real database and checks which values they let
 * pass, then checks where the grid puts its widgets. Each condition case lists values that must
 * pass and values that must not, chosen at the edges of the range.
 */
import { expect, it } from 'vitest';

import { rowsOf, useDashboards } from '../../../dashboards/dashboards.fixture';
import { grid, type WidgetSpec } from './dashboard';
import { inPeriod, inPreviousPeriod, inPreviousWindow, inWindow, matches, sql } from './sources';

useDashboards();

/**
 * Both days count, so March has 31 days and the period before it starts on 2025-01-29.
 */
const MARCH = { 'period.from': '2025-03-01', 'period.to': '2025-03-31' };
/**
 * A window is compared by the second, so the one before it ends at 13:59:59.
 */
const ONE_DAY = { 'period.start': '2025-03-10T14:00:00', 'period.end': '2025-03-11T14:00:00' };

it.each<[string, Record<string, unknown>, passing: string[], others: string[]]>([
  [inPeriod('v'), MARCH, ['2025-03-01', '2025-03-31T23:59:59'], ['2025-02-28', '2025-04-01']],
  [
    inPreviousPeriod('v'),
    MARCH,
    ['2025-01-29', '2025-02-28T23:59:59'],
    ['2025-01-28', '2025-03-01'],
  ],
  [inPreviousPeriod('v'), { period: 'all' }, [], ['1970-01-01', '2025-03-01']],
  [
    inWindow('v'),
    ONE_DAY,
    ['2025-03-10T14:00:00', '2025-03-11T14:00:00'],
    ['2025-03-10T13:59:59', '2025-03-11T14:00:01'],
  ],
  [
    inPreviousWindow('v'),
    ONE_DAY,
    ['2025-03-09T14:00:00', '2025-03-10T13:59:59'],
    ['2025-03-09T13:59:59', '2025-03-10T14:00:00'],
  ],
  [matches('v', 'region'), { region: '' }, ['Asir', 'Jazan'], []],
  [matches('v', 'region'), { region: ['Asir', 'Jazan'] }, ['Asir', 'Jazan'], ["' OR 1 --"]],
  [matches('v', 'region'), { region: 'Asir,Jazan' }, ['Asir', 'Jazan'], ['Asir,Jazan']],
])('%s', async (condition, filters, passing, others) => {
  // Doubled quotes keep a value such as `' OR 1 --` a single literal.
  const values = [...passing, ...others].map((value) => `('${value.replaceAll("'", "''")}')`);
  const source = sql(`
    WITH given (v) AS (VALUES ${values.join(', ')})
    SELECT v FROM given WHERE ${condition}`);
  // On Orvane's own database, as the statement brings its rows.
  const rows = await rowsOf({ ...source, connectionId: '' }, filters);
  // Compares the order too: the passing values are given first.
  expect(rows).toEqual(passing.map((v) => ({ v })));
});

it('places widgets beside and below each other', () => {
  const widget = (id: string, w: number, h: number): WidgetSpec => ({
    id,
    type: 'kpi',
    title: id,
    w,
    h,
  });
  // The second column is a stack of 2 + 2 rows, taller than the 3 of its neighbour, so the next
  // row starts at y = 4.
  const placed = grid([
    [widget('a', 8, 3), [widget('b', 4, 2), widget('c', 4, 2)]],
    [widget('d', 3, 2), widget('e', 3, 2)],
  ]);
  expect(placed.map(({ id, layout: { x, y } }) => [id, x, y])).toEqual([
    ['a', 0, 0],
    ['b', 8, 0],
    ['c', 8, 2],
    ['d', 0, 4],
    ['e', 3, 4],
  ]);
});
