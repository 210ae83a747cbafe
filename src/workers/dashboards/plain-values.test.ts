/*
 * Checks that dates and amounts written in local styles are read column by column, and that their
 * original texts can be had back. The first cases go through withPlainValues to plain values and
 * through withWrittenValues back again. The later ones send one small set of records through
 * queryWritten, to see how groups, counts and filters treat the same texts.
 */
import { expect, test } from 'vitest';

import type { WidgetFilter, WidgetQuery } from '#shared/dashboards/definition';

import { queryWritten, withPlainDays, withPlainValues, withWrittenValues } from './plain-values';

// A column without a second list is expected to stay as it is. One value can decide for its
// neighbours: "7,5" makes the comma a decimal mark, so "1,250" beside it becomes 1.250, while
// "1,250" beside "950" is left alone.
test.each([
  [
    ['05/01/2027', '', '31/01/27 9:15:05'],
    ['2027-01-05', '', '2027-01-31 09:15:05'],
  ],
  [
    ['05-01-2027', '31-01-2027'],
    ['2027-01-05', '2027-01-31'],
  ],
  [
    ['5/1/2027, 2:30 pm', '31/1/2027 12:05:09 a.m.', '31/1/2027 14.30'],
    ['2027-01-05 14:30', '2027-01-31 00:05:09', '2027-01-31 14:30'],
  ],
  [
    ['٥\u200f/١\u200f/٢٠٢٧', '٣١\u200f/١\u200f/٢٠٢٧'],
    ['2027-01-05', '2027-01-31'],
  ],
  [['05/01/2027'], undefined],
  [['01/31/2027', '05/13/2027'], undefined],
  [['31/01/2027', 'soon'], undefined],
  [
    ['1,250', '7,5', '-1.250', 'none', 3],
    ['1.250', '7.5', '-1250', 'none', 3],
  ],
  [
    ['1.250 €', '1 250,50 €'],
    ['1250 €', '1 250.50 €'],
  ],
  [['1,250', '950'], undefined],
  [['1,250', '7.5'], undefined],
  [['7,5', '1.2.3', 'Room 7,5'], undefined],
])('%j are the values %j', (written, plain = written) => {
  const records = withPlainValues(written.map((value) => ({ value, n: 1 })));
  expect(records.map(({ value }) => value)).toEqual(plain);
  // Spreading also copies symbol keys, so the written values survive in a copied record and can be
  // restored from it.
  const copies = records.map((record) => ({ ...record }));
  expect(withWrittenValues(copies).map(({ value }) => value)).toEqual(written);
});

const query = (given: Partial<WidgetQuery>): WidgetQuery => ({
  metricFields: [{ field: 'hours', aggregation: 'sum' }],
  calculatedFormulas: [],
  dimensionFields: [],
  filters: [],
  sort: [],
  limit: 0,
  offset: 0,
  ...given,
});
/**
 * "31/01/2027" can only begin with the day, and "7,5" makes the comma decimal: the hours are 1.25,
 * 7.5 and 2.125, together 10.875.
 */
const records = [
  { day: '05/01/2027', hours: '1,250' },
  { day: '31/01/2027', hours: '7,5' },
  { day: '01/02/2027', hours: '2,125' },
];

test('each group is counted as its whole column is written', () => {
  const dimensionFields = [{ field: 'day', dateBucket: 'month' as const }];
  expect(queryWritten(records, query({ dimensionFields }), 'bar_chart')).toMatchObject({
    rows: [
      { day: '2027-01', hours: 8.75 },
      { day: '2027-02', hours: 2.125 },
    ],
  });
});

test('groups and the texts of a timeline keep their amounts as they are written', () => {
  const dimensionFields = [{ field: 'Hours' }];
  // A sum would need the numbers, so the written texts are put back for grouping only when the
  // metric on the same column is a count.
  const metricFields = [{ field: 'hours', aggregation: 'count' as const }];
  const groups = queryWritten(records, query({ dimensionFields, metricFields }), 'bar_chart');
  expect(groups).toMatchObject({ rows: records.map(({ hours }) => ({ Hours: hours })) });
  const filters = [{ field: 'hours', operator: 'in' as const, value: '7,5' }];
  const one = queryWritten(records, query({ dimensionFields, metricFields, filters }), 'bar_chart');
  expect(one).toMatchObject({ rows: [{ Hours: '7,5', hours: 1 }] });
  // Days stay plain so that they can be sorted, while hours return to their text. The empty
  // objects check little more than that two further records exist.
  expect(withPlainDays(withPlainValues(records))).toMatchObject([
    { day: '2027-01-05', hours: '1,250' },
    {},
    {},
  ]);
});

// The number is the sum of hours that remain. "contains" searches the written text, so "/01/2027"
// finds both January days: 1.25 + 7.5 = 8.75. Other operators compare plain values, and an empty
// choice leaves all three records.
test.each<[WidgetFilter, number]>([
  [{ field: 'Day', operator: 'equals', value: '05/01/2027' }, 1.25],
  [{ field: 'day', operator: 'equals', value: '2027-01-05' }, 1.25],
  [{ field: 'day', operator: 'in', value: ['05/01/2027', '01/02/2027'] }, 3.375],
  [{ field: 'day', operator: 'in', value: '05/01/2027, 01/02/2027' }, 3.375],
  [{ field: 'day', operator: 'in', value: '' }, 10.875],
  [{ field: 'hours', operator: 'in', value: '7,5' }, 7.5],
  [{ field: 'day', operator: 'contains', value: '/01/2027' }, 8.75],
  [{ field: 'hours', operator: 'less_than', value: '2.5' }, 3.375],
  [{ field: 'hours', operator: 'greater_than', value: '1,250' }, 9.625],
])('%j leaves %d hours', (filter, hours) => {
  expect(queryWritten(records, query({ filters: [filter] }), 'kpi')).toMatchObject({
    value: hours,
  });
});
