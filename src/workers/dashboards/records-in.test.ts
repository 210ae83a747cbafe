/*
 * Checks how answers of many shapes become flat records. The cases go through recordsIn as already
 * parsed answers, so path, wrapper, shape and flattening work together, and flattenRecord is then
 * tried alone for its limits. The last test covers the data types that describeFields derives from
 * such records.
 */
import { expect, test } from 'vitest';

import type { RecordShaping } from '#shared/dashboards/query-calls';

import { describeFields } from './describe-fields';
import { flattenRecord, recordsIn } from './records-in';

/**
 * The range begins at row 2, so the first row of values gets _row 2.
 */
const RANGE = { majorDimension: 'ROWS', range: 'Tasks!A2:B9' };

/**
 * A path stops at the last part that exists, so "$.data.items.0.x" gives the first item. Empty
 * column names are dropped before cells are matched, which puts the second cell under "b". A
 * heading row is left out but still counted: with A1 the first real record has _row 2.
 */
const CASES: readonly (readonly [answer: unknown, shaping: RecordShaping, records: unknown])[] = [
  [[{ a: 1 }, 5, null], {}, [{ a: 1 }]],
  [[1, null], {}, [{ value: 1 }, { value: null }]],
  ['text', {}, []],
  [{ data: [1, { a: 1 }] }, {}, [{ a: 1 }]],
  [{ total: 1 }, {}, [{ total: 1 }]],
  [{ status: 200, ok: true, body: { items: [{ a: 1 }] } }, {}, [{ a: 1 }]],
  [{ data: { items: [{ a: 1 }] } }, { jsonPath: '$.data.items.0.x' }, [{ a: 1 }]],
  [
    { EU: { sum: 1 }, US: 2 },
    { recordShape: 'entries' },
    [
      { key: 'EU', sum: 1 },
      { key: 'US', value: 2 },
    ],
  ],
  [
    { a: [1, 2], b: [3], c: 4 },
    { recordShape: 'columns' },
    [
      { a: 1, b: 3 },
      { a: 2, b: null },
    ],
  ],
  [
    [[1, 2], [3], 'x'],
    { sheetColumns: ['a', '', 'b'] },
    [
      { a: 1, b: 2 },
      { a: 3, b: null },
    ],
  ],
  [
    { ...RANGE, values: [['x', 1], ['y']] },
    { sheetColumns: ['a', 'b'] },
    [
      { a: 'x', b: 1, _row: 2 },
      { a: 'y', b: null, _row: 3 },
    ],
  ],
  [
    {
      ...RANGE,
      range: 'Tasks!A1:B9',
      values: [
        ['A', 'b '],
        ['x', 1],
      ],
    },
    { sheetColumns: ['a', 'b'] },
    [{ a: 'x', b: 1, _row: 2 }],
  ],
  [RANGE, { sheetColumns: ['a'] }, []],
  [RANGE, {}, [RANGE]],
];

test.each(CASES)('answer %# becomes records', (answer, shaping, records) => {
  expect(recordsIn({ kind: 'answer', answer, shaping })).toEqual(records);
});

test('nested values also stand beside their parents, and replace no field', () => {
  const nested = { a: { b: { c: { d: { e: 1 } } } }, tags: ['x', 'y'], long: Array(11).fill(1) };
  // Three levels below a field are added, so "a.b.c.d" appears and its "e" does not. The list of
  // 11 is over the limit of 10 and is not spread.
  const flat = flattenRecord({ ...nested, 'tags.0': 'own' });
  expect(Object.keys(flat)).toEqual([
    'a',
    'tags',
    'long',
    'tags.0',
    'a.b',
    'a.b.c',
    'a.b.c.d',
    'tags.1',
  ]);
  expect(flat['tags.0']).toBe('own');
});

// Null decides nothing: "sum" takes its type from "1.50", and the later "x" does not change it. A
// field with nothing but null counts as a string.
test('a field is what its first value is', () => {
  const records = [{ sum: null, day: '2030-01-02' }, { sum: '1.50', note: null }, { sum: 'x' }];
  const types = describeFields(records).map(({ key, dataType }) => [key, dataType]);
  expect(types).toEqual([
    ['sum', 'number'],
    ['day', 'date'],
    ['note', 'string'],
  ]);
});
