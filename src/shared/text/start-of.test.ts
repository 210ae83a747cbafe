/*
 * Checks that cutting a text at either end leaves each emoji, two code units long, in one piece.
 */
import { expect, it } from 'vitest';

import { endOf, startOf } from './start-of';

it.each([
  ['Hello', 9, 'Hello'],
  ['Hello', 2, 'He'],
  ['Hi 😀😀', 4, 'Hi '],
  ['Hi 😀😀', 5, 'Hi 😀'],
  ['😀', 1, ''],
  ['😀', 0, ''],
])('the beginning of %j, %i long, is %j', (text, length, start) => {
  expect(startOf(text, length)).toBe(start);
});

// Three units from the end lies inside the first emoji, so the cut moves back and four units
// remain.
it.each([
  ['Hello', 9, 'Hello'],
  ['Hello', 2, 'lo'],
  ['😀😀', 3, '😀😀'],
  ['😀😀', 2, '😀'],
])('the end of %j, about %i long, is %j', (text, length, end) => {
  expect(endOf(text, length)).toBe(end);
});
