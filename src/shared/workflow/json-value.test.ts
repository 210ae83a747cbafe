/*
 * Checks that parseExactJson keeps long ids as texts with all their digits, and leaves other
 * values as JSON.parse reads them.
 */
import { expect, it } from 'vitest';

import { parseExactJson } from './json-value';

// Sixteen digits that a number holds exactly stay a number, digits within strings stay untouched
// despite escaped quotes, and broken JSON gives undefined.
it.each([
  ['1234567890123456789', '1234567890123456789'],
  ['{"a": -1234567890123456789, "b": 1700000000000000}', { a: '-1234567890123456789', b: 17e14 }],
  ['[0.2500000000000000, -5e20]', [0.25, -5e20]],
  [
    '{"say \\" , 1234567890123456789": ": 1234567890123456789, \\\\", "id":12345678901234567890}',
    { 'say " , 1234567890123456789': ': 1234567890123456789, \\', id: '12345678901234567890' },
  ],
  ['[1234567890123456789', undefined],
])('reads %s with all digits of its ids', (text, value) => {
  expect(parseExactJson(text)).toEqual(value);
});

it('reads an answer with one very long text', () => {
  const log = '\n'.repeat(5_000_000);
  const value = parseExactJson(`{"log": ${JSON.stringify(log)}, "id": 1234567890123456789}`);
  expect(value).toEqual({ log, id: '1234567890123456789' });
});
