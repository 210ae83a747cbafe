/*
 * Checks the value helpers of the form runtime, and the lines shown for a last look, through
 * tables of inputs and expected texts. Fields and layouts come from a shared fixture, and times
 * and file sizes are set by hand, so that no result hangs on the clock or on large files.
 */
import { calculate, field, layout } from '#shared/forms/form.fixture';

import { reviewLines } from '../layout/review-lines';
import { runtimeOptions } from './choices';
import { fileValidationErrors } from './files';
import { firstValues, todayValueFor } from './first-values';
import { singularLabel } from './singular-label';

// Months count from 0 here, so `2024, 11, 30` is 30 December. The two weeks cover both edges of a
// year: early January may belong to the old year, and late December to the next.
it.each([
  ['week', new Date(2021, 0, 1), '2020-W53'],
  ['week', new Date(2024, 11, 30), '2025-W01'],
  ['date', new Date(2021, 0, 1), '2021-01-01'],
  ['datetime-local', new Date(2021, 4, 9, 7, 5), '2021-05-09T07:05'],
  ['time', new Date(2021, 4, 9, 7, 5), '07:05'],
])('writes today for a %s field', (type, now, text) => {
  expect(todayValueFor(type, now)).toBe(text);
});

// The order of the endings shows here: 'Status' is caught before the plain rule could make it
// 'Statu', and 'Invoices' passes the rule for 'es' and loses its 's' alone. 'Open Tasks' gets a
// small letter because the whole word is replaced.
it.each([
  ['Line items', 'Line item'],
  ['Open Tasks', 'Open task'],
  ['Categories', 'Category'],
  ['Boxes', 'Box'],
  ['Invoices', 'Invoice'],
  ['Status', 'Status'],
  ['Address', 'Address'],
  ['Glass', 'Glass'],
  [' ', 'item'],
])('calls one of "%s" "%s"', (plural, singular) => {
  expect(singularLabel(plural)).toBe(singular);
});

it('takes first values from later fields, calculations and the application', () => {
  // `copy` stands before its source and `total` before the sum on purpose: a single pass from top
  // to bottom would find neither.
  const fields = [
    field('copy', { defaultSource: { type: 'field', source: 'origin' } }),
    field('total', { defaultSource: { type: 'calculation', calculationId: 'make-sum' } }),
    field('who', { defaultSource: { type: 'context', source: 'user.name' } }),
    field('origin', { defaultValue: 'Oslo', defaultSource: { type: 'static' } }),
    field('one', { type: 'number', defaultValue: 1 }),
    field('sum', { type: 'number' }),
  ];
  const setup = {
    fields,
    layout: layout({ calculations: [calculate('sum', 'sum', ['one', 'one'])] }),
    context: { user: { name: 'Ada' } },
  };
  const values = { copy: 'Oslo', total: 2, who: 'Ada', origin: 'Oslo', one: 1, sum: 2 };
  expect(firstValues(setup, {}, {})).toEqual(values);
  // The kept 'Bob' beats the draft's 'Cy'. The draft's 'Rome' replaces the default of `origin`
  // before the copy is made, so `copy` follows it.
  expect(firstValues(setup, { who: 'Bob' }, { who: 'Cy', origin: 'Rome' })).toMatchObject({
    who: 'Bob',
    copy: 'Rome',
  });
});

it('calls choices from elsewhere by their own names, not by those of written ones', () => {
  const written = { options: ['option_1', 'b'], optionLabels: ['Option 1', 'Bee'] };
  const labels = (
    ruled: string[],
    type: 'static' | 'field' | 'runtime',
    control: 'select' | 'radio' = 'select',
  ) => {
    const choice = field('c', { type: control, ...written, optionSource: { type, source: 'a' } });
    // 'Oslo' stands at the same index as 'option_1', so a label taken by position alone would be
    // wrong.
    const sources = {
      fields: [field('a')],
      values: { a: ['Oslo', 'b'] },
      context: {},
      found: ['x'],
    };
    return runtimeOptions(choice, ruled, sources).map(({ label }) => label);
  };
  // 'new' is no written option and is shown as itself, while 'b' finds its label.
  expect(labels(['new', 'b'], 'static')).toEqual(['new', 'Bee']);
  // For these two sources a select ignores the ruled list, so an empty one hides nothing.
  expect(labels([], 'field')).toEqual(['Oslo', 'Bee']);
  expect(labels([], 'runtime')).toEqual(['Option 1', 'Bee', 'x']);
  // Written options of radio buttons come before those of their source, and rules before both.
  expect(labels(['new', 'b'], 'field', 'radio')).toEqual(['new', 'Bee']);
});

it('shows rows for a last look by the names of their parts, and no secret', () => {
  // The PIN must come out as dots of a fixed text, and a row without one leaves that part out.
  const people = field('people', {
    type: 'array',
    itemFields: [field('name', { label: 'Name' }), field('pin', { label: 'PIN', type: 'pin' })],
  });
  expect(reviewLines(people, [{ name: 'Ada', pin: '9731' }, { name: 'Bob' }])).toBe(
    'Name: Ada, PIN: ••••••••\nName: Bob',
  );
  expect(reviewLines(people, [])).toBe('Not provided');
  const apis = field('apis', { type: 'api' });
  // An empty entry still gets its line, with nothing before the colon.
  expect(reviewLines(apis, [{ name: 'orders', apis: [{ apiName: 'Pay' }] }, {}])).toBe(
    'orders: Pay\n: no APIs',
  );
  const design = field('design', { type: 'catalog' });
  expect(reviewLines(design, { id: 'sky', title: 'Sky', rendered: '<p>' })).toBe('Sky');
});

// The last column says whether the files pass. 'scan.PDF' has no MIME type and passes by its
// ending, whatever the case.
it.each([
  [
    'file-type',
    '.pdf,image/*',
    [
      ['scan.PDF', ''],
      ['a.png', 'image/png'],
    ],
    true,
  ],
  ['file-type', '.pdf,image/*', [['notes.txt', 'text/plain']], false],
  [
    'file-count',
    undefined,
    [
      ['a', ''],
      ['b', ''],
    ],
    false,
  ],
  ['file-size', undefined, [['a', '']], false],
  ['file-size', 1, [['a', '']], true],
] as const)('checks files by the rule %s with %s', (type, value, files, isRight) => {
  const upload = field('up', { type: 'file', validation: [{ id: 'rule', type, value }] });
  // Every file holds one byte. That is more than the zero a size rule allows without a value, but
  // not more than a limit of 1.
  const chosen = files.map(([name, mimeType]) => new File(['x'], name, { type: mimeType }));
  expect(fileValidationErrors([upload], new Map([['up', chosen]])).length === 0).toBe(isRight);
});

it.each([
  [[11], ['"f0" has 11.0 MB. A run takes at most 10.0 MB.']],
  [[9, 9, 9], ['All files together have 27.0 MB. A run takes at most 25.0 MB.']],
  [[9, 9], []],
])('says before it reads files of %j MB whether a run takes them', (sizes, expected) => {
  const files = sizes.map((size, index) => {
    // An own property hides the `size` that `File` inherits, so the limits can be tested without
    // filling megabytes of memory.
    const file = new File([], `f${index}`);
    return Object.defineProperty(file, 'size', { value: size * 1024 * 1024 });
  });
  const errors = fileValidationErrors([field('up', { type: 'file' })], new Map([['up', files]]));
  expect(errors.map(({ message }) => message)).toEqual(expected);
});
