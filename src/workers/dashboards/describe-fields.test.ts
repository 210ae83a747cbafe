/*
 * Checks the type that `describeFields` gives to one text at a time. The near misses count as much
 * as the hits: "Marathon 5" starts with a word and has a digit, as "Sat, 02 Jan 2027" does.
 */
import { expect, test } from 'vitest';

import { describeFields } from './describe-fields';

test.each([
  ['2027-01-02T09:14:00Z', 'date'],
  ['2027-01-02', 'date'],
  ['1/2/2027', 'date'],
  ['Sat, 02 Jan 2027 09:14:00 GMT', 'date'],
  ['auth-service-1', 'string'],
  ['/oauth/2', 'string'],
  ['Mary-Ann 5', 'string'],
  ['12.50', 'number'],
  ['1,234.50', 'number'],
  ['1,200', 'number'],
  ['€ 5', 'number'],
  ['12e4', 'string'],
  ['10.100.200.100', 'string'],
  ['31.01.2027', 'date'],
  ['31. 1. 2027', 'date'],
  ['Marathon 5', 'string'],
  ['1-5', 'string'],
])('%s is a %s', (value, dataType) => {
  expect(describeFields([{ value }])).toMatchObject([{ dataType }]);
});
