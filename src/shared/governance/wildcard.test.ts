/*
 * Pins down the matcher's edges: in "gpt-4" the one 4 cannot serve both ends of `gpt-4*4`, and a
 * dot matches only itself.
 */
import { expect, test } from 'vitest';

import { matchesWildcard } from '#shared/governance/wildcard';

test.each([
  ['gpt-4', 'GPT-4', true],
  [' GPT-4.1-mini ', 'gpt-4*', true],
  ['gpt-4', 'gpt', false],
  ['gpt-4', '*-4', true],
  ['gpt-4', 'gpt-4*4', false],
  ['a.b.c', 'a*c', true],
  ['a.b.c', 'a*b*b*c', false],
  ['a(b)+c', 'a(b)+*', true],
  ['abc', 'a.c', false],
  ['', '**', true],
  ['', 'a*', false],
])('%j fits %j: %j', (value, pattern, fits) => {
  expect(matchesWildcard(value, pattern)).toBe(fits);
});
