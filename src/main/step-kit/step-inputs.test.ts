/*
 * Pins how step inputs become texts, values, JSON, lists and addresses, and when a missing value
 * ends the step. Most tests go through `read`, which stores one input under the name `value` and
 * resolves it against the shared `results`. Each call makes new inputs, so no rendered text
 * carries over between cases.
 */
import { expect, it } from 'vitest';

import { sampleWorkflow } from '#shared/workflow/samples';

import { sampleContext } from './step-context.fixture';
import { StepInputs } from './step-inputs';

/**
 * Several entries are bait. `answer` and `json` hold a template for a secret that exists, so a
 * second render would show `s3cret`; `path` names another result; `quoted` would close a JSON text
 * and add a field; `long` is 2^53 + 1, which a number cannot hold exactly.
 */
const results = {
  report: { total: 3 },
  answer: '{{ secrets.KEY }}',
  path: 'results.report',
  quoted: '", "admin": "yes',
  json: '{"a": "{{ secrets.KEY }}"}',
  nothing: null,
  long: '9007199254740993',
};

/**
 * `blank` is a variable that exists but is empty, in contrast to the undefined `variables.unknown`
 * further down.
 */
const read = (value: unknown) =>
  new StepInputs(
    { value },
    sampleContext(
      results,
      { secretsCache: { KEY: 's3cret' } },
      { workflow: sampleWorkflow([], { variables: { blank: '' } }) },
    ),
  );

it('renders what runs put into a text, and never what came out of it', () => {
  expect(read(' {{ results.answer }} ').rendered('value')).toBe(' {{ secrets.KEY }} ');
  expect(read(' {{ results.answer }} ').document('value')).toBe('{{ secrets.KEY }}');
  expect(read('{{ results.path }}').value('value')).toBe('results.report');
  expect(read('{{ results.path }} ').document('value')).toBe('results.report');
  expect(read('{{ results.json }}').json('value')).toEqual({ a: '{{ secrets.KEY }}' });
  expect(read([{ key: 'a', value: '{{ results.answer }}' }]).pairs('value')).toEqual([
    ['a', '{{ secrets.KEY }}'],
  ]);
});

it('gives a copy of what it finds, so that a result never holds itself', () => {
  const run = sampleContext({ a: 1 });
  // The value is read before the assignment, so the copy holds only `a`. Without the copy, `all`
  // would be the results object itself.
  run.bag.results.all = new StepInputs({ value: 'results' }, run).value('value');
  expect(run.bag.results).toEqual({ a: 1, all: { a: 1 } });
});

// The first render is kept under the input's name; a second one could give another id.
it('gives the same text however often a handler asks for it', () => {
  const inputs = read('{{ uuid }}');
  expect(inputs.text('value')).toBe(inputs.text('value'));
});

// Text that is no path falls through to its meaning: the bracketed template is filled in and
// parsed as JSON, while `long` keeps its digits as text.
it.each([
  ['results.report', { total: 3 }],
  ['{{ results.report }}', { total: 3 }],
  ['results.nothing', null],
  ['[1, {{ results.report.total }}]', [1, 3]],
  ['{{ results.long }}', '9007199254740993'],
  ['Some words', 'Some words'],
  [
    ['{{ results.report }}', 5],
    [{ total: 3 }, 5],
  ],
  [undefined, undefined],
])('reads the value of %j', (input, value) => {
  expect(read(input).value('value')).toEqual(value);
});

// A text that is nothing but a path takes the value there, so `a` becomes an object and a null
// result stays null; an unknown path renders as an empty text. Beside other words a value turns
// into text: `n: 3`.
it.each([
  [
    '{"a": "{{ results.report }}", "b": "n: {{ results.report.total }}"}',
    { a: { total: 3 }, b: 'n: 3' },
  ],
  // A quote in a value stays within its text.
  ['{"name": "x {{ results.quoted }}"}', { name: 'x ", "admin": "yes' }],
  ['[null, "{{ results.nothing }}", "{{ results.none }}"]', [null, null, '']],
  ['{"a": ', undefined],
  // As a number, it would name another record.
  ['{"id": 1234567890123456789}', { id: '1234567890123456789' }],
  [{ a: '{{ results.report.total }}' }, { a: 3 }],
])('reads the JSON of %j', (input, value) => {
  expect(read(input).json('value')).toEqual(value);
});

it('reads texts in the ways that inputs are written', () => {
  expect(read(' Strict ').choice('value', ['off', 'strict'], 'off')).toBe('strict');
  // `choice` looks at the text as written, so a template matches no word and gives the fallback.
  expect(read('{{ x }}').choice('value', ['off', 'strict'], 'off')).toBe('off');
  expect(read('On ').isOn('value')).toBe(true);
  expect(read('{{ results.report.total }}').number('value')).toBe(3);
  // `Number('')` is 0, so the empty text needs its own check to come out as undefined.
  expect(['', 'x', undefined].map((value) => read(value).number('value'))).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  expect(read('a, b\n\n{{ results.report.total }},').list('value')).toEqual(['a', 'b', '3']);
});

// Only a lost value that fills a whole path segment ends the step. The last case passes because
// `a` and `3` keep their segments from being empty; in the third, the slash belongs to the query.
it.each([
  ['https://x.test/items/{{ results.none }}', '{{ results.none }} has no value.'],
  ['https://x.test/{{ results.nothing }}/notes?a=1', '{{ results.nothing }} has no value.'],
  ['https://x.test/a?b={{ results.none }}&c=/{{ results.none }}', undefined],
  ['https://x.test/a{{ results.none }}/{{ results.none }}{{ results.report.total }}', undefined],
])('needs each whole part of the path of %j', (value, failure) => {
  const address = () => read(value).address('value');
  if (failure) expect(address).toThrow(failure);
  else expect(address()).toMatch(/^https/);
});

it('lets another value stand in only where a field was left empty', () => {
  const chosen = (value: unknown) => read(value).textOr('value', 'To', 'sender');
  const leftEmpty = [
    ' ',
    '{{ input.params.to }}',
    '{{ task.description }}',
    '{{ variables.blank }}',
  ];
  expect([undefined, ...leftEmpty].map(chosen)).toEqual(Array(5).fill('sender'));
  expect(() => chosen('{{ variables.unknown }}')).toThrow('{{ variables.unknown }} has no value.');
  // The `input.` here follows a dot, so it does not count as a field of the run's form.
  expect(() => chosen('{{ results.input.to }}')).toThrow('{{ results.input.to }} has no value.');
  expect(() => chosen('{{ results.nothing }}')).toThrow(
    'To is empty: {{ results.nothing }} has no value.',
  );
  expect(read('{{ results.nothing }}').textOr('value', 'To')).toBe('');
  expect(() => chosen('{{#if results.nothing}}a{{/if}}')).toThrow('To is empty: ');
});

// An undefined expectation means that the read throws. Under `complete`, even a blank form field
// does, though `textOr` lets it pass.
it.each([
  [{ a: '{{ results.report.total }}%' }, { a: '3%' }],
  [{ a: '{{ input.params.prefix }}%' }, undefined],
  ['[{ "a": "{{ results.nothing }}" }]', undefined],
  ['{{ results.none }}', undefined],
])('ends where a value of %j is missing that cannot be', (input, value) => {
  const json = () => read(input).complete.json('value');
  if (value) expect(json()).toEqual(value);
  else expect(json).toThrow('has no value.');
});
