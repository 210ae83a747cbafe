/*
 * Checks that an apostrophe disarms what begins like a formula, except an amount below zero, and
 * that commas bring quotes.
 */
import { expect, it } from 'vitest';

import { csvOf } from '#shared/text/csv';

it.each([
  ['-$1,200.00', '"-$1,200.00"'],
  ['-12,5 %', '"-12,5 %"'],
  ['-1e-7', '-1e-7'],
  ['-1+2', "'-1+2"],
  ['=1', "'=1"],
  ['-', "'-"],
  ['+cmd|x', "'+cmd|x"],
  ['+4915112345678', "'+4915112345678"],
])('the cell %s becomes %s, so that spreadsheets add it up and run nothing', (text, cell) => {
  expect(csvOf([[text]])).toBe(`${cell}\r\n`);
});
