/*
 * Checks in tables how typed text becomes a value, which texts are refused, and what remains when
 * a value changes its type.
 */
import { type VariableType, convertValue, valueOfText } from './variable-values';

// The long number is beyond 2^53, where digits would be lost, so it is expected back as a string.
it.each<[VariableType, string, unknown]>([
  ['string', ' 1 ', ' 1 '],
  ['number', '-0.5', -0.5],
  ['boolean', 'yes', false],
  ['boolean', 'true', true],
  ['array', '[1029384756473829101]', ['1029384756473829101']],
])('reads a %s from %s', (type, text, value) => {
  expect(valueOfText(type, text)).toEqual(value);
});

// "1e999" overflows to Infinity, hence the complaint about finite numbers.
it.each<[VariableType, string, RegExp]>([
  ['number', '', /finite/],
  ['number', '1e999', /finite/],
  ['number', '1029384756473829101', /type "string"/],
  ['array', '{"a": 1}', /square brackets/],
  ['object', '[1]', /braces/],
  ['object', 'null', /braces/],
])('refuses as %s: %s', (type, text, message) => {
  expect(() => valueOfText(type, text)).toThrow(message);
});

// What cannot be converted gives a plain start value, as "many" gives 0.
it.each<[unknown, VariableType, unknown]>([
  ['42', 'number', 42],
  ['many', 'number', 0],
  [1, 'boolean', true],
  [[1, 2], 'string', '[\n  1,\n  2\n]'],
  [null, 'string', ''],
  ['{"a": 1}', 'object', { a: 1 }],
  [5, 'array', []],
])('turns %j into a %s', (value, type, result) => {
  expect(convertValue(value, type)).toEqual(result);
});
