/*
 * Checks formatBytes at the edges of its units, where rounding can give "1024.0 KB", and on
 * negative or NaN input.
 */
import { expect, it } from 'vitest';

import { formatBytes } from '#shared/text/byte-size';

it.each([
  [1023, '1023 B'],
  [1280, '1.3 KB'],
  [1024 ** 2 - 1, '1024.0 KB'],
  [3 * 1024 ** 4, '3072.0 GB'],
  [-1, '0 B'],
  [Number.NaN, '0 B'],
])('writes %d bytes as %s', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});
