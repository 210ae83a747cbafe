/*
 * Pins down how mapping rules are normalized, how a sample's layout is inferred, stored and
 * compared, and how values are converted. The layout tests follow one path: infer from a sample,
 * normalize as a saved layout would be, then compare with a later sample. The tables at the end
 * cover refused layouts and single conversions.
 */
import { expect, test } from 'vitest';

import {
  compareMappingSchemas,
  convertMappingValue,
  inferMappingSchema,
  type MappingTargetType,
  normalizeMappingRules,
  normalizeMappingSchema,
} from '#shared/steps/data/mapping-rules';

test('rules come from a list or from an object of templates', () => {
  const plain = { key: 'a', value: '{{ x }}', type: 'auto', required: false };
  expect(normalizeMappingRules({ a: '{{ x }}' })).toEqual([plain]);
  expect(normalizeMappingRules('a')).toEqual([]);
  // The first rule falls back to the plain one: 'date' is no known type, 'yes' is not true, and
  // 'row' is not 'rows', so its columns are dropped. A null default is kept because the property
  // exists. The 5 becomes a blank rule instead of vanishing, so positions in the list stay the
  // same.
  expect(
    normalizeMappingRules([
      { key: 'a', value: '{{ x }}', type: 'date', required: 'yes', kind: 'row', columns: ['c'] },
      { key: 'b', kind: 'rows', source: 'rows', columns: ['c', null], defaultValue: null },
      5,
    ]),
  ).toEqual([
    plain,
    {
      key: 'b',
      value: '',
      type: 'auto',
      required: false,
      defaultValue: null,
      kind: 'rows',
      source: 'rows',
      columns: ['c', ''],
    },
    { key: '', value: '', type: 'auto', required: false },
  ]);
});

test('a sample is described by its first elements, and a changed layout is told apart', () => {
  const pinned = inferMappingSchema({ id: 'x', items: [{ sku: 1 }, { qty: 1 }], note: null });
  // There is no items[].qty, because it occurs in the second element and just the first is
  // described.
  expect(pinned.fields.map(({ path, type }) => `${path} ${type}`)).toEqual([
    '$ object',
    'id string',
    'items array',
    'items[] object',
    'items[].sku number',
    'note null',
  ]);
  expect(normalizeMappingSchema(JSON.stringify(pinned))).toEqual(pinned);
  expect(compareMappingSchemas(pinned, pinned)).toEqual({
    compatible: true,
    breaking: [],
    changes: [],
  });
  // Losing items also loses the two paths below it, and each is reported. The note was pinned as
  // null, which accepts any later type. The empty list adds "extra" but no "extra[]", having no
  // element to describe.
  expect(compareMappingSchemas(pinned, inferMappingSchema({ id: 5, note: 1, extra: [] }))).toEqual({
    compatible: false,
    breaking: [
      'Source field "id" changed type from string to number.',
      'Required source field "items" is missing.',
      'Required source field "items[]" is missing.',
      'Required source field "items[].sku" is missing.',
    ],
    changes: ['Source field "extra" was added.'],
  });
  expect(inferMappingSchema([[1]]).fields.map(({ path }) => path)).toEqual(['$', '$[]', '$[][]']);
});

// The pinned layout decides: the 19 digits count as a number where a number was pinned, and remain
// a string where a string was.
test('a long id is the number that was pinned, though its digits are kept as a text', () => {
  const long = { id: '1234567890123456789' };
  const pinned = inferMappingSchema({ id: 5 });
  expect(inferMappingSchema(long, pinned)).toEqual(pinned);
  // Fields are sorted by path, so index 0 is "$" and index 1 is "id".
  expect(inferMappingSchema(long, inferMappingSchema({ id: 'x' })).fields[1]?.type).toBe('string');
});

test('the layout of any sample can be pinned', () => {
  // The first name is trimmed, the blank one falls together with the root "$", and the 501
  // characters exceed the path limit of 500 and are left out. What remains are "$" and "name".
  const found = inferMappingSchema({ ' name ': 1, '': 2, ['k'.repeat(501)]: 3 });
  const pinned = normalizeMappingSchema(found);
  // This equality matters for the next line, as comparing with a null layout would also report
  // compatible.
  expect(pinned).toEqual(found);
  expect(compareMappingSchemas(pinned, found).compatible).toBe(true);
});

// The last layout has 2001 fields, one more than the limit of 2000.
test.each<[string, unknown]>([
  ['that is no JSON', ''],
  ['of another version', { version: 2, fields: [] }],
  ['with a blank path', { version: 1, fields: [{ path: ' ', type: 'string', required: true }] }],
  [
    'that is too large',
    { version: 1, fields: Array(2001).fill({ path: 'a', type: 'null', required: true }) },
  ],
])('a layout %s is refused as a whole', (_, value) => {
  expect(normalizeMappingSchema(value)).toBeNull();
});

// A blank text must not become 0, and '1e999' overflows to Infinity, so both are refused as
// numbers. Of the texts for structures, '[1]' parses but is no object, while '1, 2' does not parse
// at all, hence the two messages. Long ids stay texts, even inside parsed JSON, because a number
// would lose digits.
test.each<[unknown, MappingTargetType, unknown]>([
  [' 12.50', 'number', 12.5],
  [true, 'number', 1],
  [' ', 'number', 'Expected a number.'],
  ['1e999', 'number', 'Expected a number.'],
  [' YES ', 'boolean', true],
  [0, 'boolean', false],
  ['on', 'boolean', 'Expected a boolean.'],
  [42, 'string', '42'],
  [null, 'string', ''],
  [{ a: [1] }, 'string', '{"a":[1]}'],
  ['{"a":1}', 'object', { a: 1 }],
  ['[1]', 'object', 'Expected an object.'],
  ['[1]', 'array', [1]],
  ['1, 2', 'array', 'Expected valid JSON.'],
  [{ a: 1 }, 'array', 'Expected valid JSON.'],
  ['as it is', 'auto', 'as it is'],
  ['1029384756473829101', 'number', '1029384756473829101'],
  ['{"id":1029384756473829101}', 'object', { id: '1029384756473829101' }],
])('%j as %s', (value, type, expected) => {
  const convert = () => convertMappingValue(value, type);
  // An expected text that starts with "Expected" is taken for the error message, so a row cannot
  // use such a text as its converted result.
  if (typeof expected === 'string' && expected.startsWith('Expected')) {
    expect(convert).toThrow(expected);
  } else {
    expect(convert()).toEqual(expected);
  }
});
