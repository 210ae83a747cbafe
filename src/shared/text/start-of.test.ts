import { expect, it } from 'vitest';

import { startOf } from './start-of';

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
