import { expect, it } from 'vitest';

import { readGroupedNumber } from './grouped-number';

it.each([
  ['1,200.00', 1200],
  ['-1.234.567,5', -1234567.5],
  ['1,234,567', 1234567],
  ['7,5', 7.5],
  ['0,125', 0.125],
  ['1,200', undefined],
  ['1.200', undefined],
  ['1200', undefined],
  ['1,20.00', undefined],
])('"%s" is %s', (text, number) => expect(readGroupedNumber(text)).toBe(number));
