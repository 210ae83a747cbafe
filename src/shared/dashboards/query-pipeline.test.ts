/*
 * Checks widget queries from raw records to finished results, and calls the formula, aggregation,
 * date bucket and sort functions directly for their own rules. The pipeline is reached through one
 * helper, and the result's type decides whether rows can be read from it. Several tests share a
 * list of orders with gaps and a number written as text, so changing one of its entries shifts
 * expected sums, groups and row orders in many places. Other tests build their own records, mostly
 * to exercise limits, paging and ordering.
 */
import { expect, test } from 'vitest';

import type { Aggregation, DateBucket, WidgetQuery } from '#shared/dashboards/definition';
import { bucketDate } from '#shared/dashboards/dimensions';
import { evaluateFormula } from '#shared/dashboards/formula';
import { calculateAggregation } from '#shared/dashboards/metrics';
import { executeQueryPipeline } from '#shared/dashboards/query-pipeline';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { sortRecords } from '#shared/dashboards/sort-records';

/**
 * Taken from the pipeline's own signature, so the helper below follows when the accepted records
 * change.
 */
type Records = Parameters<typeof executeQueryPipeline>[0];

/**
 * The query comes last and may be partial, because the pipeline fills in the settings that a test
 * leaves out.
 */
const run = (type: string, records: Records, query: Partial<WidgetQuery> = {}) =>
  executeQueryPipeline(records, query, type);

/**
 * A scalar result has no rows, so the type must be narrowed before they are read.
 */
const rowsOf = (result: WidgetQueryResult) => (result.type === 'scalar' ? [] : result.rows);

/**
 * With blanks left out, the amounts add up to 100 + 5 + 20 = 125 and the costs to 30 + 5 + 1 = 36.
 * The last record lacks a status, an amount and a date, which puts it in the group "Unknown" in
 * the tests below.
 */
const ORDERS = [
  { status: 'won', region: 'N', amount: 100, cost: 30, at: '2024-01-31' },
  { status: 'lost', region: 'S', amount: 5, cost: 5, at: '2024-02-01' },
  { status: 'won', region: 'S', amount: '20', cost: null, at: '2024-01-01' },
  { status: null, region: 'N', amount: null, cost: 1, at: '' },
];

// Broken input still gives a number: an unclosed bracket is tolerated, so "(2 + 3" is 5, while "*
// 3" and "2 3" give 0. Unknown fields and division by them give 0 as well, and "[constructor]"
// must not find what every object inherits.
test.each<[string, number]>([
  ['[a] - [b]', 120],
  ['-[a]', -100],
  ['[a] / [none] * 100', 0],
  ['[a] * -[small]', -0.00001],
  ['1e-7 * 10', 0.000001],
  ['2 + 3 * (4 - 1) / 2', 6.5],
  ['10 - 4 - 3', 3],
  ['.5 * [total amount]', 4],
  ['[text] + 1', 1],
  ['(2 + 3', 5],
  ['* 3', 0],
  ['[constructor]', 0],
  ['abc', 0],
  ['2 3', 0],
  ['', 0],
])('the formula "%s" gives %d', (expression, expected) => {
  // The text "8" counts as a number, so half of it is 4, while "x" counts as 0 and leaves 1 in
  // "[text] + 1".
  const context = { a: 100, b: -20, small: 1e-7, 'total amount': '8', text: 'x' };
  // Twelve digits are needed because 100 * -1e-7 is -0.00001, which the default of two digits
  // could not tell from 0.
  expect(evaluateFormula(expression, context)).toBeCloseTo(expected, 12);
});

// Without an aggregation the numbers are summed, here 3 + 4 = 7. An average divides by the count
// of numbers, so "x" and the empty text do not lower (3 + 4) / 2 = 3.5, whereas a count includes
// even null.
test.each<[Aggregation | undefined, unknown[], unknown]>([
  ['sum', [], 0],
  ['sum', ['950', '1,200'], 2150],
  ['sum', ['$1,200.00', 300], 1500],
  [undefined, ['3', 'x', 4], 7],
  ['avg', ['3', 'x', 4, ''], 3.5],
  ['min', [null, ''], null],
  ['max', [3, '11'], 11],
  ['count', ['3', 'x', null], 3],
  ['count_distinct', [null, '', 5, '5'], 2],
  ['first', ['b', 'a'], 'b'],
  ['last', ['b', undefined], null],
])('the %s of %j is %j', (aggregation, values, expected) => {
  // The comparison is strict, so a missing last value has to come back as null and not as
  // undefined.
  expect(calculateAggregation(values, aggregation)).toBe(expected);
});

// Weeks follow ISO 8601: they start on Monday and belong to the year of their Thursday. Friday
// 2021-01-01 is therefore still in 2020-W53, and Monday 2024-12-30 is already in 2025-W01. An
// empty date becomes "Unknown", and text that is no date stays as it is.
test.each<[DateBucket, string, string]>([
  ['hour', '2024-03-09T07:45', '2024-03-09 07:00'],
  ['day', '2024-03-09T07:45', '2024-03-09'],
  ['week', '2021-01-01', '2020-W53'],
  ['week', '2024-12-30', '2025-W01'],
  ['week', '2024-06-30', '2024-W26'],
  ['month', '2024-03-09', '2024-03'],
  ['quarter', '2024-10-01', '2024-Q4'],
  ['year', '2024-03-09', '2024'],
  ['hour_of_day', '2024-03-09T07:45', '07'],
  ['day_of_week', '2024-03-10', 'Sun'],
  ['day', '', 'Unknown'],
  ['day', 'soon', 'soon'],
])('the %s of "%s" is "%s"', (unit, value, expected) => {
  expect(bucketDate(value, unit)).toBe(expected);
});

// Reversing the ascending result would not do, since blanks stay at the end while numbers and
// texts swap places.
test('records without a value go last in both directions', () => {
  const records = ['b', '', 'a', null, 10, 9].map((v) => ({ v }));
  // The sort names the field "V" although the records have "v", so the lookup must ignore case.
  const sorted = (direction: 'asc' | 'desc') =>
    sortRecords(records, { field: 'V', direction }).map(({ v }) => v);
  expect(sorted('asc')).toEqual([9, 10, 'a', 'b', '', null]);
  expect(sorted('desc')).toEqual(['b', 'a', 10, 9, '', null]);
});

// The whole column decides how a value is read. "31/12/2026" can only be day first, which makes
// "05/01/2027" the fifth of January, earlier than "01/02/2027". Likewise "7,5" shows a decimal
// comma, so "1,250" is 1.25 and not 1250. In the last case "Room 7" turns the column into text,
// and "31.12.2026" then comes before "02.01.2027".
test.each([
  [
    ['02.01.2027', '', '31.12.2026', '15.01.2027'],
    ['15.01.2027', '02.01.2027', '31.12.2026', ''],
  ],
  [
    ['Sat, 02 Jan 2027', 'Fri, 01 Jan 2027'],
    ['Sat, 02 Jan 2027', 'Fri, 01 Jan 2027'],
  ],
  [
    ['05/01/2027', '31/12/2026', '01/02/2027'],
    ['01/02/2027', '05/01/2027', '31/12/2026'],
  ],
  [
    ['1,250', '7,5', '0,125'],
    ['7,5', '1,250', '0,125'],
  ],
  [
    ['Room 7', '02.01.2027', '31.12.2026'],
    ['Room 7', '31.12.2026', '02.01.2027'],
  ],
])('%j go as %j, the latest and largest first', (days, latestFirst) => {
  const records = days.map((day) => ({ day }));
  const sorted = sortRecords(records, { field: 'day', direction: 'desc' });
  expect(sorted.map(({ day }) => day)).toEqual(latestFirst);
});

// Compared as text in descending order, "900" would come first and "1,200" last.
test('amounts such as "1,200" are sorted, compared and computed as numbers', () => {
  const records = ['900', '1,200', '85', '2,500.00'].map((v) => ({ v }));
  const sorted = sortRecords(records, { field: 'v', direction: 'desc' });
  expect(sorted.map(({ v }) => v)).toEqual(['2,500.00', '1,200', '900', '85']);
  const filters = [{ field: 'v', operator: 'greater_than', value: 1000 }] as const;
  // The empty object matches any row, but the list must have exactly two: "1,200" and "2,500.00"
  // exceed 1000.
  expect(run('table', records, { filters })).toMatchObject({ rows: [{ v: '1,200' }, {}] });
  expect(evaluateFormula('[v] * 2', { v: '1,200' })).toBe(2400);
});

test('a single value comes from the first metric, or from the first formula over all of them', () => {
  // "Amount" has to find the key "amount", and the metric without an alias is named by its field.
  const metricFields: WidgetQuery['metricFields'] = [
    { field: 'Amount', alias: 'revenue' },
    { field: 'cost' },
  ];
  // The sparkline skips the null amount, so it has three points although four records are counted.
  expect(run('kpi', ORDERS, { metricFields })).toEqual({
    type: 'scalar',
    value: 125,
    previousValue: null,
    percentageChange: null,
    trend: 'neutral',
    sparklineSeries: [100, 5, 20],
    metrics: [
      { key: 'revenue', label: 'revenue', value: 125 },
      { key: 'cost', label: 'cost', value: 36 },
    ],
    metadata: { totalRecords: 4 },
  });
  // Formulas refer to metrics by alias or field. The first gives 125 - 36 = 89, and the second has
  // no effect on the value.
  const calculatedFormulas = ['[revenue] - [cost]', '1'].map((expression) => ({
    name: 'n',
    expression,
  }));
  expect(run('gauge', ORDERS, { metricFields, calculatedFormulas })).toMatchObject({ value: 89 });
  // Without metrics the field "value" is summed, which gives 0 for no records.
  expect(run('kpi', [])).toMatchObject({ value: 0, metrics: [], metadata: { totalRecords: 0 } });
  expect(run('kpi', [{ value: 2 }, { value: '' }])).toMatchObject({ value: 2 });
  // The filter ignores case, so "s" keeps the two orders of region "S". Sorted by amount, 5 comes
  // before "20", which makes "lost" the first status, and the total counts just the filtered
  // records.
  expect(
    run('kpi', ORDERS, {
      metricFields: [{ field: 'status', aggregation: 'first' }],
      sort: [{ field: 'amount' }],
      filters: [{ field: 'region', operator: 'equals', value: 's' }],
    }),
  ).toMatchObject({ value: 'lost', metadata: { totalRecords: 2 } });
});

test('records come in pages, with the same columns on each', () => {
  const records = Array.from({ length: 120 }, (_, n) => ({ n }));
  // In descending order the first page holds 119 to 70, so the second starts at 69 and its formula
  // gives 138.
  const query = {
    limit: 50,
    offset: 50,
    sort: [{ field: 'n', direction: 'desc' }] as const,
    calculatedFormulas: [{ name: 'double', expression: '[n] * 2' }],
  };
  const page = run('table', records, query);
  expect(page).toMatchObject({ columns: ['n', 'double'], totalRows: 120, page: 2, pageSize: 50 });
  expect(rowsOf(page)).toHaveLength(50);
  expect(rowsOf(page)[0]).toEqual({ n: 69, double: 138 });
  // Formula results go into copies, so the source record must not have gained a column.
  expect(records[69]).toEqual({ n: 69 });
  // A limit of 0 means no limit, so the page is as large as the list.
  expect(run('list', records, { limit: 0 })).toMatchObject({ page: 1, pageSize: 120 });
  expect(run('list', [])).toMatchObject({ columns: [], rows: [], page: 1, pageSize: 0 });
});

test('a table with a dimension has one row for each of its values', () => {
  // A grouped table ignores both the alias of its dimension and the limit of 1, so three rows
  // appear under "status".
  const result = run('table', ORDERS, {
    dimensionFields: [{ field: 'status', alias: 'ignored' }],
    metricFields: [
      { field: 'status' },
      {
        field: 'amount',
        aggregation: 'sum',
        alias: 'north',
        filters: [{ field: 'region', operator: 'equals', value: 'N' }],
      },
    ],
    limit: 1,
  });
  // Metric filters narrow what is aggregated but not the groups. "lost" has no order in region
  // "N", so its sum is 0, while "Unknown" has one whose amount is null, so the sum stays null.
  // Names are sorted by locale, which puts "Unknown" between "lost" and "won".
  expect(result).toEqual({
    type: 'records',
    columns: ['status', 'status (count)', 'north'],
    rows: [
      { status: 'lost', 'status (count)': 1, north: 0 },
      { status: 'Unknown', 'status (count)': 1, north: null },
      { status: 'won', 'status (count)': 2, north: 100 },
    ],
    totalRows: 3,
    page: 1,
    pageSize: 3,
  });
});

// Counting the dimension itself would reuse the column "status", hence the suffix. Unlike in a
// table, groups stay in the order they are first met, and a formula over a null amount gives 0.
test('a chart has one row for each group, and columns that do not hide each other', () => {
  expect(
    run('bar_chart', ORDERS, {
      dimensionFields: [{ field: 'status' }],
      metricFields: [{ field: 'status', aggregation: 'count' }, { field: 'amount' }],
      calculatedFormulas: [{ name: 'f', alias: 'half', expression: '[amount] / 2' }],
    }),
  ).toEqual({
    type: 'series',
    dimensions: ['status'],
    metrics: ['status (count)', 'amount', 'half'],
    rows: [
      { status: 'won', 'status (count)': 2, amount: 120, half: 60 },
      { status: 'lost', 'status (count)': 1, amount: 5, half: 2.5 },
      { status: 'Unknown', 'status (count)': 1, amount: null, half: 0 },
    ],
  });
});

// Each case holds the expected order in words, the widget type, the query and the group names. A
// limit on dates keeps the latest, but weekdays recur, so there it keeps the first. An explicit
// sort comes before both: by n descending, 100 and 10 lead to January 1 and 4.
test.each<[string, string, Partial<WidgetQuery>, string[]]>([
  ['first met', 'bar_chart', { dimensionFields: [{ field: 'n' }] }, ['10', '9', '100', '1']],
  ['the first groups', 'pie', { dimensionFields: [{ field: 'n' }], limit: 2 }, ['10', '9']],
  ['the largest stage', 'funnel', { dimensionFields: [{ field: 'n' }] }, ['100', '10', '9', '1']],
  [
    'the years',
    'line_chart',
    { dimensionFields: [{ field: 'year' }] },
    ['2021', '2023', '2024', '2025'],
  ],
  [
    'the ranges',
    'bar_chart',
    { dimensionFields: [{ field: 'n', binSize: 10 }] },
    ['0–10', '10–20', '100–110'],
  ],
  [
    'the latest days',
    'line_chart',
    { dimensionFields: [{ field: 'at', dateBucket: 'day' }], limit: 2 },
    ['2024-01-03', '2024-01-04'],
  ],
  [
    'the first weekdays',
    'line_chart',
    { dimensionFields: [{ field: 'at', dateBucket: 'day_of_week' }], limit: 2 },
    ['Mon', 'Tue'],
  ],
  [
    'the first of a sort',
    'line_chart',
    {
      dimensionFields: [{ field: 'at', dateBucket: 'day' }],
      sort: [{ field: 'n', direction: 'desc' }],
      limit: 2,
    },
    ['2024-01-01', '2024-01-04'],
  ],
])('groups stand in order of %s', (_order, type, query, expected) => {
  // January 1, 2024 is a Monday, so the four dates run from Monday to Thursday.
  const records = [
    { n: 10, at: '2024-01-04', year: 2024 },
    { n: 9, at: '2024-01-02', year: 2021 },
    { n: 100, at: '2024-01-01', year: 2025 },
    { n: 1, at: '2024-01-03', year: 2023 },
  ];
  // The case is spread last, so it can replace the default metric.
  const result = run(type, records, { metricFields: [{ field: 'n' }], ...query });
  const [dimension = ''] = result.type === 'series' ? result.dimensions : [];
  expect(rowsOf(result).map((row) => row[dimension])).toEqual(expected);
});

test('nothing is missing from a whole, and charts say what their preset limit leaves out', () => {
  // The last customer makes most of the sales.
  const records = Array.from({ length: 120 }, (_, n) => ({
    name: `C${n}`,
    sum: n === 119 ? 5000 : 1,
  }));
  const query = {
    dimensionFields: [{ field: 'name' }],
    metricFields: [{ field: 'sum' }],
    limit: 50,
  };
  // Replaces the rows by their number and keeps the last one, which tells whether the big customer
  // survived the limit.
  const shown = (type: string, limit = 50) => {
    const result = run(type, records, { ...query, limit });
    return { ...result, last: rowsOf(result).at(-1), rows: rowsOf(result).length };
  };
  const last = { name: 'C119', sum: 5000 };
  // The 50 rows hold C119 and 49 customers with 1 each, so the other 70 customers leave a rest of
  // 70.
  expect(shown('status_distribution')).toMatchObject({ rows: 50, last, metadata: { rest: 70 } });
  expect(shown('bar_chart')).toMatchObject({ rows: 50, last, metadata: { totalGroups: 120 } });
  expect(shown('pie_donut', 10)).toMatchObject({ rows: 10, last });
  // A limit of 10 is reported nowhere, unlike the 50 above.
  expect(shown('pie_donut', 10)).not.toHaveProperty('metadata');
});

// Compared as text, "Sun, 03 Jan" would win, yet February 5 is the latest. A list without a sort
// keeps the order of its source.
test('a timeline shows the latest, however its source writes dates', () => {
  const records = [
    'Sat, 02 Jan 2027 09:00 GMT',
    'Fri, 05 Feb 2027 09:00 GMT',
    'Sun, 03 Jan 2027 09:00 GMT',
  ].map((date) => ({ date }));
  expect(rowsOf(run('timeline', records, { limit: 1 }))).toEqual([records[1]]);
  expect(rowsOf(run('list', records, { limit: 1 }))).toEqual([records[0]]);
});

// January adds 100 and the text "20". The empty date forms its own group, which goes after the
// months.
test('a table can be grouped by month, in the order of the calendar', () => {
  const result = run('table', ORDERS, {
    dimensionFields: [{ field: 'at', dateBucket: 'month' }],
    metricFields: [{ field: 'amount', aggregation: 'sum' }],
  });
  expect(rowsOf(result)).toEqual([
    { at: '2024-01', amount: 120 },
    { at: '2024-02', amount: 5 },
    { at: 'Unknown', amount: null },
  ]);
});

// A cell without records is null, but one whose record has no amount is 0, as for "Unknown" in
// region "N". The limit of 2 drops January, because dates keep their last groups.
test('a second dimension splits a chart into series', () => {
  expect(
    run('bar_chart', ORDERS, {
      dimensionFields: [{ field: 'at', alias: 'month', dateBucket: 'month' }, { field: 'region' }],
      metricFields: [{ field: 'amount', aggregation: 'sum' }],
      limit: 2,
    }),
  ).toEqual({
    type: 'series',
    dimensions: ['month'],
    metrics: ['N', 'S'],
    rows: [
      { month: '2024-02', N: null, S: 5 },
      { month: 'Unknown', N: 0, S: null },
    ],
    metadata: { splitBy: 'region' },
  });
});

// The limit of 1 does not apply to a heatmap. Two of the dates are Mondays in the hour from 9, and
// empty cells are filled with 0. Without a metric, records are counted.
test('a heatmap has every cell, also of one date by two units', () => {
  const records = ['2024-01-02T10:00', '2024-01-01T09:00', '2024-01-08T09:30'].map((at) => ({
    at,
  }));
  expect(
    run('heatmap', records, {
      dimensionFields: [
        { field: 'at', dateBucket: 'hour_of_day' },
        { field: 'at', dateBucket: 'day_of_week' },
      ],
      limit: 1,
    }),
  ).toEqual({
    type: 'series',
    dimensions: ['at', 'at (2)'],
    metrics: ['value'],
    rows: [
      { at: '09', 'at (2)': 'Mon', value: 2 },
      { at: '09', 'at (2)': 'Tue', value: 0 },
      { at: '10', 'at (2)': 'Mon', value: 0 },
      { at: '10', 'at (2)': 'Tue', value: 1 },
    ],
    metadata: { xValues: ['09', '10'], yValues: ['Mon', 'Tue'] },
  });
});

// The text "all" is no list of filters, so none apply and region "S" gets 5 + 20 = 25. An
// expression may even be the number 5, which gives 5, while an object gives 0.
test('what is damaged inside a query counts as missing', () => {
  const damaged = JSON.parse(`{
    "dimensionFields": [{ "field": "region" }],
    "metricFields": [{ "field": "amount", "aggregation": "sum", "filters": "all" }],
    "calculatedFormulas": [{ "name": "f", "expression": 5 }, { "name": "g", "expression": {} }]
  }`);
  expect(rowsOf(run('table', ORDERS, damaged))).toEqual([
    { region: 'N', amount: 100 },
    { region: 'S', amount: 25 },
  ]);
  expect(rowsOf(run('bar_chart', ORDERS, damaged))[0]).toMatchObject({ f: 5, g: 0 });
});

// The full matrix would have 5000 * 5000 = 25 million cells, far above the pivot's bound, so just
// the 5000 cells with records are returned.
test('two dimensions with a value for each record stay small', () => {
  const records = Array.from({ length: 5000 }, (_, n) => ({ a: `a${n}`, b: `b${n}` }));
  const dimensionFields = [{ field: 'a' }, { field: 'b' }];
  expect(rowsOf(run('heatmap', records, { dimensionFields }))).toHaveLength(5000);
});
