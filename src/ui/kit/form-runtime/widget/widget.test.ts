/*
 * Checks the plain functions behind the widgets without drawing a component: line geometry, table
 * parsing, tree flattening and evaluated expressions. Most cases are rows of input and expected
 * output, so a new edge case is usually one more row.
 */
import { evaluatedCustomValue } from './evaluated-value';
import { flattenJsonTree } from './json-tree';
import { computeSparkline } from './sparkline';
import { parseTableData } from './table-data';

// At 140 by 42 with a margin of 4, x runs from 4 to 136 and y from 38 for the least value to 4 for
// the greatest. From 3 to 3.5 is 16.66…%, rounded to 16.7.
it.each([
  [[], 'M 0,21 L 140,21', 0, 'neutral'],
  [[5], 'M 4,38', 0, 'neutral'],
  [[10, 20], 'M 4,38 L 136,4', 100, 'up'],
  [[0, -5], 'M 4,4 L 136,38', 100, 'up'],
  [[4, 2], 'M 4,4 L 136,38', -50, 'down'],
  [[3, 3.5], 'M 4,38 L 136,4', 16.7, 'up'],
])('draws the course of %j', (series, linePath, deltaPercent, trend) => {
  expect(computeSparkline(series, 140, 42)).toMatchObject({ linePath, deltaPercent, trend });
});

// 0 counts as no value, while 7 becomes a single cell. A broken JSON text is read as a heading
// without rows.
it.each([
  [0, [], []],
  [7, ['value'], [{ value: 7 }]],
  [
    [{ a: 1 }, 'x', { b: 2 }],
    ['a', 'value', 'b'],
    [{ a: 1 }, { value: 'x' }, { b: 2 }],
  ],
  [' {"a": [1]} ', ['a'], [{ a: [1] }]],
  ['[broken', ['[broken'], []],
  ['a,b,c\r\n\n"1,5",2', ['a', 'b', 'c'], [{ a: '1,5', b: '2', c: '' }]],
  ['a\tb\n1,5\t2', ['a', 'b'], [{ a: '1,5', b: '2' }]],
])('reads %j as a table', (value, columns, rows) => {
  expect(parseTableData(value)).toEqual({ columns, rows, totalRows: rows.length });
});

it('lists a tree as far as it is open, and searches all of it', () => {
  const data = { list: [{ name: 'Ada' }], n: null };
  const paths = (...rest: [string?, Set<string>?]) =>
    flattenJsonTree(data, ...rest).map(({ path, key, depth }) => `${depth} ${key} ${path}`);
  expect(paths('', new Set(['root']))).toEqual(['0 root root', '1 list root.list', '1 n root.n']);
  // Without a set, depths 0 and 1 are open: root, `list`, its first item and `n`.
  expect(paths()).toHaveLength(4);
  expect(paths('name', new Set(['root']))).toEqual(['3 name root.list.0.name']);
  expect(paths('ADA')).toEqual(['3 name root.list.0.name']);
});

it.each([
  ['values.net * 1.5', { format: 'currency', currencySymbol: 'SAR' }, 'SAR 15.00'],
  ['data', {}, '[\n  1\n]'],
  ['values.gone', {}, ''],
  ['values.', {}, expect.stringMatching(/^Error: ./)],
])('shows what %s gives', (expression, more, text) => {
  // A faulty expression is expected to return its error as text, not to throw.
  const widget = { type: 'custom-eval', expression, ...more };
  expect(evaluatedCustomValue(widget, [1], { net: 10 })).toEqual(text);
});
