/*
 * Checks the offered field types, the reading of option lists, the making of option values and
 * keys, and what finishing a field keeps, drops or refuses. The cases are plain function calls on
 * fields from a fixture, without rendering a component. Several expectations pin down edge cases
 * in text handling, so a change to a pattern or a fallback is likely to show here first.
 */
import { APP_FIELD_TYPES } from '#shared/forms/field-types';
import { field } from '#shared/forms/form.fixture';

import { finishedField, keyFor, nameMistake } from '../field-dialog/finished-field';
import { addOption, changeFieldType } from './field-edits';
import { FIELD_TYPE_OPTIONS } from './field-types';
import { parseOptions } from './parse-options';

it('offers every type of field once', () => {
  // Sorting both sides leaves the order free, while a type that is missing or offered twice still
  // fails.
  const offered = FIELD_TYPE_OPTIONS.map(({ value }) => value);
  expect(offered.toSorted()).toEqual([...APP_FIELD_TYPES].toSorted());
});

it('reads options from a list', () => {
  const pairs = (text: string) => parseOptions(text).map(({ label, value }) => [label, value]);
  expect(pairs('High: high, Paid hosting\nLow=low')).toEqual([
    ['High', 'high'],
    ['Paid hosting', 'paid_hosting'],
    ['Low', 'low'],
  ]);
  // Only the first '=' splits, and later ones become ':', so 'a=b=c' stores 'b:c'. With nothing
  // before the colon, ':x' takes its label from the second part, and the blank entry is dropped.
  expect(pairs('a=b=c, :x, , !')).toEqual([
    ['a', 'b:c'],
    ['x', 'x'],
    ['!', 'option'],
  ]);
  // Values already given out count as taken while the list is read, so 'C++' gets its value beside
  // the 'c' of 'C'.
  expect(pairs('C, C++, C#')).toEqual([
    ['C', 'c'],
    ['C++', 'C++'],
    ['C#', 'C#'],
  ]);
  // A colon between one or two digits and a minute from 00 to 59 belongs to a time. '5:1' has only
  // one digit after it, so it is split.
  expect(pairs('09:00, 10:30, Noon: 12:00, 5:1')).toEqual([
    ['09:00', '09:00'],
    ['10:30', '10:30'],
    ['Noon', '12:00'],
    ['5', '1'],
  ]);
});

it('adds an option whose value is free, and keeps what the others are called', () => {
  // option_1 is free, yet option_4 is expected: gaps before the existing numbers are not filled.
  const tone = field('tone', { type: 'select', options: ['option_2', 'option_3'] });
  addOption(tone);
  expect(tone.options).toEqual(['option_2', 'option_3', 'option_4']);
  expect(tone.optionLabels).toEqual(['option_2', 'option_3', 'Option 4']);
});

it('makes a key that neither a field nor the run has', () => {
  expect(keyFor('Имя', [])).toBe('field');
  expect(keyFor('Адрес', ['field'])).toBe('field2');
  // No field has appName here, so the number shows that the run itself holds that key.
  expect(keyFor('App name', [])).toBe('appName2');
});

describe('finishedField', () => {
  it('keeps what the dialog does not show', () => {
    const source = { type: 'field' as const, source: 'country' };
    const city = field('city', { type: 'select', optionSource: source, rows: 3 });
    expect(finishedField({ ...city, label: ' City ' }, true)).toEqual({ ...city, label: 'City' });
  });

  it('drops what the new type has no use for, and adds what it needs', () => {
    const list = field('list', { type: 'array', defaultValue: 'x', minItems: 2 });
    changeFieldType(list, 'select');
    const choice = finishedField(list, true);
    expect(choice).toEqual(
      field('list', {
        type: 'select',
        options: ['option_1', 'option_2'],
        optionLabels: ['Option 1', 'Option 2'],
      }),
    );
    changeFieldType(choice, 'editable-grid');
    expect(finishedField(choice, true)).toMatchObject({
      itemFields: [{ key: 'value' }],
      allowDuplicate: true,
    });
    // toMatchObject passes over additional properties, so the absence of options needs its own
    // check.
    expect(finishedField(choice, true)).not.toHaveProperty('options');
  });

  it.each([
    ['', 'a', 'Field label is required.'],
    ['A', '', 'Parameter key is required.'],
    ['A', 'Email', 'Key "Email" is already in use by another field.'],
    ['A', 'mail', ''],
  ])('says what is wrong with "%s" and the key "%s"', (label, key, mistake) => {
    // 'Email' clashes with 'email', so case does not make a key different. An empty string means
    // that nothing is wrong.
    expect(nameMistake({ label, key }, ['email'])).toBe(mistake);
  });
});
