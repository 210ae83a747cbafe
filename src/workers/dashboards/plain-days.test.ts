/*
 * Checks that days written day first become sortable ones, and that the written form can be
 * brought back.
 */
import { expect, test } from 'vitest';

import { executeQueryPipeline } from '#shared/dashboards/query-pipeline';

import { withPlainDays, withWrittenDays } from './plain-days';

// Cases without a second list must stay as they are: no day above 12 proves the order, a month
// would be 13, or a value is no day.
test.each([
  [
    ['05/01/2027', '', '31/01/27 9:15:05'],
    ['2027-01-05', '', '2027-01-31 09:15:05'],
  ],
  [
    ['05-01-2027', '31-01-2027'],
    ['2027-01-05', '2027-01-31'],
  ],
  [['05/01/2027'], undefined],
  [['01/31/2027', '05/13/2027'], undefined],
  [['31/01/2027', 'soon'], undefined],
])('%j are the days %j', (written, plain = written) => {
  const records = withPlainDays(written.map((day) => ({ day, n: 1 })));
  expect(records.map(({ day }) => day)).toEqual(plain);
  // Spreading copies symbol keys too, which is how the written days survive in a copy.
  const copies = records.map((record) => ({ ...record }));
  expect(withWrittenDays(copies).map(({ day }) => day)).toEqual(written);
});

test('orders of one month stay together, whichever way their days are written', () => {
  const records = ['05/01/2027', '31/01/2027'].map((day) => ({ day }));
  const query = { dimensionFields: [{ field: 'day', dateBucket: 'month' as const }] };
  expect(executeQueryPipeline(withPlainDays(records), query, 'bar_chart')).toMatchObject({
    rows: [{ day: '2027-01' }],
  });
});
