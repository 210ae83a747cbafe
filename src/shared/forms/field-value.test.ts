/*
 * Follows the value of a field from its first state to the run that takes it. Three tables feed
 * firstValue, coerceFieldValue and submittedValue with a type, a value or settings, and the result
 * to expect. The test of secrets then sends one set of values through replaceSecrets and
 * reviewText, and the last test guards the list of types and the count of inputs.
 */
import { expect, test } from 'vitest';

import { countFormInputFields } from '#shared/forms/count-fields';
import { APP_FIELD_TYPES } from '#shared/forms/field-types';
import {
  coerceFieldValue,
  firstValue,
  replaceSecrets,
  reviewText,
  submittedValue,
} from '#shared/forms/field-value';
import { field } from '#shared/forms/form.fixture';
import type { AppFormField } from '#shared/records/app';

const inner = [field('name'), field('pin', { type: 'pin' }), field('on', { type: 'toggle' })];
/**
 * What blankRecord makes of the inner fields: a text and a PIN begin empty, a toggle begins as
 * false.
 */
const blank = { name: '', pin: '', on: false };

// An empty default gives way to the first value of the type, but 0 is a real default and stays. A
// minimum of '5' comes back as the number 5, and initialItems of 2 wins over minItems of 1.
test.each<[AppFormField['type'], Partial<AppFormField>, unknown]>([
  ['text', {}, ''],
  ['range', { min: '5' }, 5],
  ['checkbox', { defaultValue: null }, false],
  ['color', { defaultValue: '' }, '#3b82f6'],
  ['tags', {}, []],
  ['group', { itemFields: inner }, blank],
  ['array', { itemFields: inner, initialItems: 2, minItems: 1 }, [blank, blank]],
  ['array', { itemFields: inner, minItems: 1 }, [blank]],
  ['number', { defaultValue: 0 }, 0],
])('a new field of type %s with %j', (type, more, value) => {
  expect(firstValue(field('f', { type, ...more }))).toEqual(value);
});

// A list given to a text field is joined into one text, while a multiselect splits "a, b" at the
// comma and trims both parts. Null passes through unchanged.
test.each<[AppFormField['type'], unknown, unknown]>([
  ['checkbox', 'Yes', true],
  ['toggle', 'no', false],
  ['json', { a: 1 }, '{\n  "a": 1\n}'],
  ['text', { id: 1, name: 'Ada' }, 'Ada'],
  ['text', ['a', { x: 1, y: true }], 'a, 1 true'],
  ['text', '[object Object]', ''],
  ['tags', ['a'], ['a']],
  ['multiselect', 'a, b', ['a', 'b']],
  ['number', 5, 5],
  ['text', null, null],
])('a field of type %s reads %j', (type, given, value) => {
  expect(coerceFieldValue(field('f', { type }), given)).toEqual(value);
});

// The long number has to come back as a text, since a JavaScript number would lose its last
// digits. A text that is not JSON is submitted trimmed, and a display field submits undefined, not
// null.
test.each<[AppFormField['type'], Partial<AppFormField>, unknown, unknown]>([
  ['text', {}, undefined, null],
  ['json', {}, ' {"a": 1} ', { a: 1 }],
  ['json', {}, '[1029384756473829101]', ['1029384756473829101']],
  ['json', {}, 'null', null],
  ['json', {}, ' {a ', '{a'],
  ['json', {}, '', null],
  ['multiselect', { options: ['a', 'b'], valueMode: 'boolean-map' }, ['b'], { a: false, b: true }],
  ['multiselect', { options: ['a', 'b'] }, ['b'], ['b']],
  ['file', {}, ['a.txt'], 'a.txt'],
  ['file', { multiple: true }, '', []],
  ['notice', {}, 'x', undefined],
])('a field of type %s with %j submits %j', (type, more, value, submitted) => {
  expect(submittedValue(field('f', { type, ...more }), value)).toEqual(submitted);
});

test('passwords and PINs stay hidden, at any depth', () => {
  const rows = field('rows', { type: 'array', itemFields: inner });
  const fields = [field('word', { type: 'password' }), rows, field('empty', { type: 'pin' })];
  const values = { word: 'secret', rows: [{ name: 'Ada', pin: '1234' }], empty: '', other: 1 };
  // The empty PIN is not sealed, and "other", which belongs to no field, is kept.
  expect(replaceSecrets(fields, values, (secret) => `sealed ${String(secret)}`)).toEqual({
    word: 'sealed secret',
    rows: [{ name: 'Ada', pin: 'sealed 1234' }],
    empty: '',
    other: 1,
  });
  expect(fields.map((one) => reviewText(one, values[one.key as 'word']))).toEqual([
    '••••••••',
    '{"name":"Ada","pin":"••••••••"}',
    'Not provided',
  ]);
});

test('forms can ask for all that they asked for before, and count it', () => {
  // Further types may be added freely; the test fails when one of those named here is gone.
  expect(APP_FIELD_TYPES).toEqual(
    expect.arrayContaining(
      'text textarea number date select multiselect toggle tags address array json file signature hidden heading'.split(
        ' ',
      ),
    ),
  );
  const fields = [
    field('a', { type: 'heading' }),
    field('b', { type: 'hidden' }),
    field('c'),
    field('d', { type: 'array', itemFields: inner }),
    field('e', { type: 'array' }),
  ];
  expect(countFormInputFields(fields)).toBe(5);
});
