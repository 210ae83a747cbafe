/*
 * Runs the form logic from outside, through computed values, runtime state, validation and the
 * description of rules. Calculations and conditions have no direct tests here: a calculation is
 * seen by the value in its target field, a condition by whether its rule hides a field. Most cases
 * are tables in which one row holds the input and the expected outcome. Fields, rules and layouts
 * come from the fixture helpers.
 */
import { afterEach, describe, expect, it, test, vi } from 'vitest';

import { computeFormValues } from '#shared/forms/evaluation/compute-values';
import { describeRule } from '#shared/forms/evaluation/describe-rule';
import { computeRuntimeState } from '#shared/forms/evaluation/runtime-state';
import { validateFormValues } from '#shared/forms/evaluation/validate-values';
import { act, calculate, field, layout, rule, when } from '#shared/forms/form.fixture';
import type { FormCalculation } from '#shared/forms/layout';
import type { ValidationRule } from '#shared/forms/validation-rule';

// The age test replaces the clock; without this the tests after it would run on the frozen date.
afterEach(() => void vi.useRealTimers());

/**
 * Shared with the table of operators below. No test gives "absent" a value.
 */
const sources = [field('a'), field('b'), field('absent'), field('result')];

describe('calculations', () => {
  // Blank text counts as 0 in an average, (10 + 0) / 2 = 5, while fields without a value are left
  // out of the count. Anything filled in that is no number, such as "19,99" or a list of records,
  // makes the result null, as does dividing by 0. With a precision, halves go away from zero: 49.5
  // × 0.19 = 9.405 gives 9.41, and its negative gives -9.41.
  it.each<[FormCalculation['operation'], unknown, unknown, unknown, number?]>([
    ['sum', 10, '', 10],
    ['sum', 0.1, 0.2, 0.3],
    ['average', 10, '', 5],
    ['product', 'x', {}, null],
    ['sum', [{ amount: 10 }, { amount: 90 }], 5, null],
    ['sum', '19,99', 1, null],
    ['product', 49.5, 0.19, 9.41, 2],
    ['product', 19.9, 0.05, 1, 2],
    ['product', -49.5, 0.19, -9.41, 2],
    ['product', 1e-9, 1, 0, 2],
    ['difference', ' 10 ', 4, 6],
    ['divide', 10, 0, null],
    ['divide', 10, 4, 3, 0],
    ['concat', 'Ada', { first: 'L', last: '' }, 'Ada L'],
    ['age', 'soon', '', null],
  ])('%s of %j and %j', (operation, a, b, result, precision) => {
    // "absent" is a field without a value and "gone" is no field at all; neither may spoil the
    // result.
    const calculations = [calculate('result', operation, ['a', 'b', 'absent', 'gone'], precision)];
    const values = computeFormValues(sources, layout({ calculations }), { a, b });
    expect(values['result']).toBe(result);
  });

  it('gives an age from the birthday on', () => {
    // Months count from 0, so this is midnight at the start of 10 May 2026, the first moment at
    // which someone born on 10 May 1996 is 30. Whoever was born a day later is still 29.
    vi.useFakeTimers({ now: new Date(2026, 4, 10, 0, 0), toFake: ['Date'] });
    const age = (a: string) =>
      computeFormValues(sources, layout({ calculations: [calculate('result', 'age', ['a'])] }), {
        a,
      })['result'];
    expect([age('1996-05-10'), age('1996-05-11')]).toEqual([30, 29]);
  });

  it('takes results of others, however they are listed, and rules see only new ones', () => {
    // "total" is listed before "net", which it reads. The first pass gives net 10 and total 10, so
    // "big" does not fire; it would if it saw the old 1000. "taxed" then writes 5, and the next
    // pass makes the total 15.
    const form = layout({
      calculations: [calculate('total', 'sum', ['net', 'tax']), calculate('net', 'sum', ['price'])],
      rules: [
        rule(
          'big',
          [when('total', 'greater-than', '50')],
          [act('set-value', 'note', { value: 1 })],
        ),
        rule('taxed', [when('net', 'greater-than', 0)], [act('set-value', 'tax', { value: 5 })]),
      ],
    });
    const fields = ['price', 'net', 'tax', 'total', 'note'].map((id) => field(id));
    const given = { price: 10, total: 1000, note: '' };
    expect(computeFormValues(fields, form, given)).toMatchObject({ tax: 5, total: 15, note: '' });
    // The caller's object must keep its own total, as the results go into a copy.
    expect(given.total).toBe(1000);
  });
});

test('a default gives way to what is typed, and a circle comes to an end', () => {
  const fields = [field('a'), field('b'), field('country')];
  // A rule reads what the rules before it have just written: "on" fills the empty field, and "off"
  // clears it straight away. The call has to return all the same.
  const rules = [
    rule('default', [], [act('set-default', 'country', { value: 'SA' })]),
    rule('on', [when('a', 'empty')], [act('set-value', 'a', { value: { x: 1 } })]),
    rule('off', [when('a', 'not-empty')], [act('clear-value', 'a')]),
  ];
  // An empty text counts as not filled in, so the default is written; "F" below is kept.
  expect(computeFormValues(fields, layout({ rules }), { country: '' })['country']).toBe('SA');
  expect(computeFormValues(fields, layout({ rules }), { country: 'F' })['country']).toBe('F');
});

test('a rule writes what the control of its field can show', () => {
  const fields = [field('name', { type: 'name' }), field('text'), field('on', { type: 'toggle' })];
  // A name is a record and its target holds text, so the copy has to arrive as "Ada Lovelace". In
  // the same way "yes" has to become true for a toggle.
  const copies = act('copy-value', 'text', { sourceFieldId: 'name' });
  const rules = [rule('r', [], [copies, act('set-value', 'on', { value: 'yes' })])];
  const values = { name: { first: 'Ada', last: 'Lovelace' } };
  const computed = computeFormValues(fields, layout({ rules }), values);
  expect(computed).toEqual({ ...values, text: 'Ada Lovelace', on: true });
});

// Numbers and their texts are equal, but "007" is not 7. An empty value is not less than 18, and
// false is not empty. Week 1 of 2027 starts on 4 January and week 53 of 2026 on 28 December, so
// weeks are ordered across the turn of the year.
test.each([
  ['equals', 5, '5', true],
  ['equals', true, 'true', true],
  ['equals', { a: 1, b: 2 }, { b: '2', a: 1 }, true],
  ['not-equals', '007', 7, true],
  ['contains', ['a', 'b'], 'b', true],
  ['contains', 'abc', 'bc', true],
  ['starts-with', 'Abc', 'a', false],
  ['greater-than', '10', 9, true],
  ['less-than', '', 18, false],
  ['empty', { first: '', last: '' }, undefined, true],
  ['empty', false, undefined, false],
  ['selected', ['1'], 1, true],
  ['selected', 'x', 'x', true],
  ['date-before', '2026-01-05', '2026-01-06', true],
  ['date-on-or-after', '09:30', '09:30', true],
  ['date-after', '2027-W01', '2026-W53', true],
  ['date-before', 'soon', '2026-01-06', false],
] as const)('%s: %j and %j', (operator, left, right, holds) => {
  // The condition cannot be seen directly, so it hides "b", and "b" is visible exactly when the
  // condition fails.
  const rules = [rule('r', [when('a', operator, right)], [act('hide', 'b')])];
  const state = computeRuntimeState(sources, layout({ rules }), { a: left });
  // Should "b" be missing from the state, this is undefined and matches neither true nor false.
  expect(state.fields.get('b')?.visible).toBe(!holds);
});

test('rules act on what is seen while they hold, the last one over those before', () => {
  const fields = [field('a'), field('secret', { type: 'hidden' }), field('c', { disabled: true })];
  // With "x", rule 2 undoes the hiding by rule 1 and also reveals a field of type hidden. With "y"
  // it does not hold, and both stay out of sight. Requiring "gone", which is no field, must do no
  // harm.
  const form = layout({
    sections: [{ id: 's', title: 'S' }],
    rules: [
      rule('1', [], [act('hide', 'a'), act('set-options', 'c', { options: ['x'] })]),
      rule('2', [when('a', 'equals', 'x')], [act('show', 'a'), act('show', 'secret')]),
      rule('3', [], [act('hide', 's', { target: 'section' }), act('require', 'gone')]),
    ],
  });
  const state = (a: string) => computeRuntimeState(fields, form, { a });
  // The lists below rely on the state keeping the order of the fields: a, secret, c.
  const visible = (a: string) => [...state(a).fields.values()].map((one) => one.visible);
  expect([visible('x'), visible('y')]).toEqual([
    [true, true, true],
    [false, false, true],
  ]);
  // Giving a field new options must not enable it again.
  expect(state('').fields.get('c')).toMatchObject({ enabled: false, options: ['x'] });
  expect(state('').sections.get('s')).toEqual({ visible: false });
});

test('options follow the value of another field', () => {
  const optionSource = { type: 'field', source: 'a', labelPath: 'who.name' } as const;
  const choice = field('c', { type: 'select', options: ['own'], optionSource });
  const options = (a: unknown) =>
    computeRuntimeState([field('a'), choice], null, { a }).fields.get('c')?.options;
  // Records are read along the label path, plain texts stand for themselves, and null and empty
  // entries drop out.
  expect(options([{ who: { name: 'Ada' } }, 'Bo', null, ''])).toEqual(['Ada', 'Bo']);
  // A record offers its keys. A plain text offers nothing, so the field's own options come back.
  expect(options({ x: 1, y: 2 })).toEqual(['x', 'y']);
  expect(options('text')).toEqual(['own']);
});

describe('validation', () => {
  // `more` is spread last, so a case can add a message, a condition or a field to compare with.
  const check = (type: ValidationRule['type'], value?: unknown, more = {}): ValidationRule => ({
    id: type,
    type,
    value,
    ...more,
  });
  // Field "b" is empty in each case, which matters to the rules that compare with it or depend on
  // it.
  const messages = (value: unknown, ...validation: ValidationRule[]) =>
    validateFormValues([field('a', { validation }), field('b')], null, { a: value, b: '' }).map(
      ({ message }) => message,
    );

  // A missing limit holds nothing back, but allowed values that are no list allow nothing. Against
  // the empty "b", "equals-field" fails while "less-than-field" passes, since an empty field sets
  // no bound. The pattern `(a+)+$` does not match "12", yet no message is expected: a pattern of
  // that shape is not applied. A rule's own message is trimmed and replaces the standard one.
  it.each([
    ['', check('min', 5), undefined],
    ['x', check('min', 5), 'Enter 5 or more.'],
    [4, check('min', 5), 'Enter 5 or more.'],
    [4, check('min'), undefined],
    [['a', 'b'], check('min-length', 3), 'Enter at least 3 characters or items.'],
    [12345, check('min-length', 3), undefined],
    ['a@b.c', check('email'), undefined],
    ['a@b', check('email'), 'Enter a valid email address.'],
    ['javascript:1', check('url'), 'Enter a valid http or https URL.'],
    [1.25, check('decimal-precision', 1), 'Use no more than 1 decimal places.'],
    ['x', check('allowed-values', 'x'), 'Choose an allowed value.'],
    [['x', 'y'], check('allowed-values', ['x', 'y', 'z']), undefined],
    ['2026-01-05', check('date-min', '2026-02-01'), 'Choose 2026-02-01 or later.'],
    [[{ a: 1 }, { a: 1 }], check('unique-items'), 'Entries must be unique.'],
    ['12', check('pattern', '^\\d{3}$'), 'Enter a value in the requested format.'],
    ['12', check('pattern', '(a+)+$'), undefined],
    ['x', check('equals-field', null, { compareFieldId: 'b' }), 'The values must match.'],
    [5, check('less-than-field', null, { compareFieldId: 'b' }), undefined],
    ['x', check('number', null, { message: ' No! ' }), 'No!'],
    ['x', check('number', null, { enabled: false }), undefined],
    [
      'x',
      check('number', null, { when: { operator: 'and', conditions: [when('b', 'not-empty')] } }),
      undefined,
    ],
  ])('%j by %o', (value, validation, message) => {
    // Compares the whole list, so a second message would fail the case too.
    expect(messages(value, validation)).toEqual(message ? [message] : []);
  });

  // These limits come from the field and its type, not from rules. A percentage stops at 100
  // unless the field sets its own maximum. The long number lies beyond 2^53, where a number can no
  // longer hold each digit. NaN in a date field asks for the date to be completed or cleared. A
  // minimum of "soon" is no date and sets no bound, and a read-only field is not held to its
  // maximum.
  it.each([
    ['number', { min: 1, max: 10 }, 50, 'Enter 10 or less.'],
    [
      'number',
      {},
      '1029384756473829101',
      'This number has too many digits. Only a text can hold it.',
    ],
    ['percentage', {}, 150, 'Enter 100 or less.'],
    ['number', { min: 1 }, Number.NaN, 'Enter a valid number.'],
    ['number', {}, '5 apples', 'Enter a valid number.'],
    ['date', {}, Number.NaN, 'Complete the date or time, or clear it.'],
    ['date-range', {}, { start: Number.NaN }, 'Complete the date or time, or clear it.'],
    ['email', {}, 'foo', 'Enter a valid email address.'],
    ['url', {}, 'example', 'Enter a web address, such as https://example.com.'],
    ['url', {}, 'example.com/a', undefined],
    ['url', {}, 'localhost', undefined],
    ['percentage', { max: 200 }, 150, undefined],
    ['date', { min: '2027-01-01' }, '2026-12-31', 'Choose 2027-01-01 or later.'],
    ['date', { min: 'soon' }, '2026-12-31', undefined],
    ['text', { minLength: 3 }, 'ab', 'Enter at least 3 characters or items.'],
    ['text', { minLength: 3 }, '', undefined],
    ['number', { max: 10, readOnly: true }, 50, undefined],
  ] as const)('holds a %s field to %j', (type, limits, value, message) => {
    const one = field('a', { type, ...limits });
    // The same field is checked again inside a row, where its message has to carry the label in
    // front.
    const row = field('rows', { type: 'array', itemFields: [one] });
    const errors = validateFormValues([one, row], null, { a: value, rows: [{ a: value }] });
    expect(errors.map((error) => error.message)).toEqual(message ? [message, `a: ${message}`] : []);
  });

  it('lets a calculated value be what it is', () => {
    const fields = [field('sold'), field('planned'), field('share', { type: 'percentage' })];
    const calculations = [calculate('share', 'divide', ['sold', 'planned'])];
    // The share is 300 / 2 = 150, which as a typed percentage would be refused in the table above.
    // Here the user could not correct it, so no error is expected.
    const values = { sold: 300, planned: 2 };
    expect(validateFormValues(fields, layout({ calculations }), values)).toEqual([]);
  });

  it('minds only what the user can reach', () => {
    // "plain", "fixed" and "agreed" must be reported. A read-only field still has to be filled,
    // and an unticked checkbox counts as missing, whereas a toggle that is off is an answer.
    // Disabled fields, notices and whatever is hidden are passed over.
    const fields = [
      field('plain', { required: true }),
      field('fixed', { required: true, readOnly: true }),
      field('off', { required: true, disabled: true }),
      field('elsewhere', { required: true, section: 's' }),
      field('later', { required: true, section: 'on-page-2' }),
      field('note', { required: true, type: 'notice' }),
      field('agreed', { required: true, type: 'checkbox' }),
      field('dark', { required: true, type: 'toggle' }),
    ];
    // "later" is hidden only through its page: the rule names p2, and the section on it has to
    // follow.
    const form = layout({
      sections: [
        { id: 's', title: 'S' },
        { id: 'on-page-2', title: 'T', page: 'p2' },
      ],
      pages: [
        { id: 'p1', title: '1' },
        { id: 'p2', title: '2' },
      ],
      rules: [
        rule(
          'r',
          [],
          [act('hide', 's', { target: 'section' }), act('hide', 'p2', { target: 'page' })],
        ),
      ],
    });
    expect(validateFormValues(fields, form, { agreed: false, dark: false })).toEqual([
      { fieldId: 'plain', key: 'plain', message: 'plain is required.' },
      { fieldId: 'fixed', key: 'fixed', message: 'fixed is required.' },
      { fieldId: 'agreed', key: 'agreed', message: 'agreed is required.' },
    ]);
  });

  it('says where inside rows and groups something is wrong', () => {
    // Were this switched-off rule applied, "Bo" and "xx" would fail it as well.
    const off = check('min-length', 9, { enabled: false });
    const name = {
      ...field('name', { required: true }),
      validation: [check('min-length', 2), off],
    };
    const phones = field('phones', { type: 'array', itemFields: [name] });
    const rows = field('people', { type: 'array', minItems: 3, itemFields: [name, phones] });
    const group = field('home', { type: 'group', itemFields: [name] });
    // Two rows where three are wanted, one name that is too short, and a second phone without a
    // name. The group "home" has no value at all, and its required name is still reported.
    const people = [{ name: 'A' }, { name: 'Bo', phones: [{ name: 'xx' }, {}] }];
    const errors = validateFormValues([rows, group], null, { people });
    // The id is that of the outermost field, and the path leads to the inner one. Paths count from
    // 0 and messages from 1, so `phones[1]` goes with "item 2".
    expect(errors.map(({ fieldId, path, message }) => [fieldId, path, message])).toEqual([
      ['people', undefined, 'Add at least 3 item(s).'],
      ['people', 'people[0].name', 'name: Enter at least 2 characters or items.'],
      ['people', 'people[1].phones[1].name', 'name is required in item 2.'],
      ['home', 'home.name', 'name is required.'],
    ]);
  });
});

test('a rule reads as a sentence', () => {
  // "gone" has neither a field nor a label, so it shows the missing wording on both sides of the
  // sentence.
  const described = rule(
    'r',
    [when('a', 'date-on-or-after', '2026'), when('gone', 'empty')],
    [act('hide', 's', { target: 'section' }), act('set-value', 'gone')],
  );
  described.when.operator = 'or';
  const form = layout({ sections: [{ id: 's', title: 'Details' }] });
  const city = field('c', { options: ['bergen'], optionLabels: ['Bergen'] });
  expect(describeRule(rule('r', [when('c', 'equals', 'bergen')], []), [city], null)).toBe(
    'When c equals Bergen, then do nothing.',
  );
  // "Start" is the label; "date on or after" is the operator.
  expect(describeRule(described, [field('a', { label: 'Start' })], form)).toBe(
    'When Start date on or after 2026 OR Missing field empty, then hide Details, set value missing target.',
  );
  // A rule without conditions holds at all times, and the sentence has to say so.
  expect(describeRule(rule('r', [], []), [], null)).toBe('When always, then do nothing.');
});
