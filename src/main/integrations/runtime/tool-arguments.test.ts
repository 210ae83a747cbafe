import { expect, it } from 'vitest';

import type { ApiValueType } from '#shared/records/api-endpoint';

import { normalizeToolArgument } from './tool-arguments';

it.each<[type: ApiValueType, given: unknown, value: unknown]>([
  ['string', 12, '12'],
  ['number', ' 0x10 ', 16],
  ['integer', '12', 12],
  // As a number it would end in 568.
  ['integer', '12345678901234567', '12345678901234567'],
  ['number', '12345678901234567', '12345678901234567'],
  ['object', '{"id":12345678901234567}', { id: '12345678901234567' }],
  ['boolean', 'TRUE', true],
  ['object', '[1]', [1]],
  ['array', null, null],
])('reads as %s: %j', (type, given, value) => {
  expect(normalizeToolArgument('x', given, type)).toEqual(value);
});

it.each<[type: ApiValueType, given: unknown]>([
  ['string', {}],
  ['number', ''],
  ['number', 'Infinity'],
  ['integer', '12.5'],
  ['boolean', 'yes'],
  ['boolean', 1],
  ['object', '{'],
  ['array', '{}'],
])('refuses as %s: %j', (type, given) => {
  expect(() => normalizeToolArgument('x', given, type)).toThrow(`Argument "x" must be ${type}.`);
});
