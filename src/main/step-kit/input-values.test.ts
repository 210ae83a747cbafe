/*
 * Pins down how text from step inputs and answers is turned into values, pairs, methods, slugs,
 * colours and bare code, mostly by the cases at the edges.
 */
import { expect, it } from 'vitest';

import { stripCodeFences } from '../steps/support/code-fences';
import { normaliseHexColor } from '../steps/support/hex-color';
import { normaliseMethod, normaliseMethodForPreview } from '../steps/support/http-method';
import { coerceValue, entriesFromPairs, isYes, safeJson } from './input-values';
import { slugify } from '../steps/support/slug';

// A text becomes a number only if nothing is lost: "1e3", "+1" and "01234" do not fit the accepted
// form, and the 20-digit id is beyond the safe integers. Whatever is not converted comes back
// untrimmed, as "a " shows.
it.each([
  [' 42 ', 42],
  ['-1.50', -1.5],
  ['100.00', 100],
  ['TRUE', true],
  ['null', null],
  ['1e3', '1e3'],
  ['+1', '+1'],
  ['[1, 2]', [1, 2]],
  ['[1, ', '[1, '],
  ['  ', '  '],
  ['a ', 'a '],
  ['12345678901234567890', '12345678901234567890'],
  ['01234', '01234'],
  ['-0.5', -0.5],
])('takes the text %j for %j', (text, value) => {
  expect(coerceValue(text)).toEqual(value);
});

it('reads yes, JSON and pairs', () => {
  expect([true, 'ON ', 1, 'yes'].map(isYes)).toEqual([true, true, true, true]);
  expect([false, 'y', null, {}].map(isYes)).toEqual([false, false, false, false]);
  expect(['', 'null', '{"a":1}', '{"a"'].map(safeJson)).toEqual([null, null, { a: 1 }, '{"a"']);
  // The blank key and the bare "b" are dropped, a missing value becomes an empty text, and " a"
  // keeps its space.
  expect(entriesFromPairs([{ key: ' a', value: 1 }, { key: ' ' }, 'b', { key: 'c' }])).toEqual([
    [' a', '1'],
    ['c', ''],
  ]);
  expect(entriesFromPairs({ a: null, b: true })).toEqual([
    ['a', ''],
    ['b', 'true'],
  ]);
  expect(entriesFromPairs('a=1')).toEqual([]);
});

it('reads methods of requests', () => {
  expect(['post', undefined].map(normaliseMethod)).toEqual(['POST', 'GET']);
  expect(() => normaliseMethod(' get')).toThrow('Unsupported HTTP method:  GET');
  expect(normaliseMethodForPreview('trace')).toBe('TRACE');
});

it('makes names and colours that can be used', () => {
  expect(slugify('  Hello, World! ')).toBe('hello-world');
  expect(slugify('?!')).toBe('document');
  // 59 letters, a hyphen and "b" would make 61 characters; the first 60 remain, with the hyphen
  // last.
  expect(slugify(`${'a'.repeat(59)} b`)).toBe(`${'a'.repeat(59)}-`);
  expect([' #ABC ', '#abcd', 'abc'].map((color) => normaliseHexColor(color, '-'))).toEqual([
    '#ABC',
    '-',
    '-',
  ]);
});

it('takes an answer out of its code block', () => {
  expect(stripCodeFences(' ```json\n{"a": 1}\n``` ')).toBe('{"a": 1}');
  // Text after the closing fence leaves the whole answer unchanged.
  expect(stripCodeFences('```\na\n```\nmore')).toBe('```\na\n```\nmore');
});
