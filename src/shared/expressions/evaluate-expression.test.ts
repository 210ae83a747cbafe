/*
 * Runs the preview in both its modes: as a form field, where a text without tags is an expression,
 * and as a workflow, where it stays plain text. Tables pair a text with the value or error it
 * should give for one shared context. One case also holds the workflow preview against the block
 * renderer, and the last ones bound the processor time that oversized texts may take.
 */
import { describe, expect, it } from 'vitest';

import { renderBlock } from '#shared/templates/render';

import { evaluateExpression } from './evaluate-expression';
import { FIELD_EXPRESSION_PRESETS } from './presets';

const document = {
  type: 'doc',
  content: [{ type: 'heading', attrs: { level: 1 }, content: [{ type: 'text', text: 'Hi' }] }],
};
/**
 * The flat key 'a.b' stands beside a nested a.b, so the path results.a.b could mean either; the
 * cases below expect the flat one.
 */
const context = {
  input: { name: 'Ada', text: 'no json', tags: ['a', 'b'], document, html: '<b>"x"</b>' },
  steps: { fetch: { output: { id: 7 } }, count: 3 },
  results: {
    x: { y: [1] },
    'a.b': 'flat',
    a: { b: 'nested' },
    list: ['p', 'q'],
    __each_item: 'it',
  },
  items: ['a', 'b'],
};

const ENGINE_ONLY = (name: string) =>
  `The "${name}" helper runs in the workflow engine and cannot be previewed here.`;
const PATHS_ONLY =
  'Workflow tags support variable paths and helpers. Use a Condition or Switch step for comparisons and branching.';

// Values and presets are paired by position, so reordering the presets breaks the pairs. A value
// without a preset has no expression, which evaluates to an empty text and fails the case.
it.each(
  [
    'sample.person@example.com',
    'Found 4 records for RIYADH_CENTRAL (First: SRV-101)',
    'security_escalation',
    '{"task":"Database Index Optimization","priority":"high","indexes":["idx_users_email","idx_orders_created_at"]}',
  ].map((value, index) => ({ ...FIELD_EXPRESSION_PRESETS[index], value })),
)('has an example that works: $name', ({ expression, mockContext, value }) => {
  expect(evaluateExpression(expression, mockContext)).toMatchObject({ success: true, value });
});

it('tells about a result what a person wants to know', () => {
  const [, preset] = FIELD_EXPRESSION_PRESETS;
  expect(evaluateExpression(preset?.expression, preset?.mockContext)).toEqual({
    success: true,
    value: 'Found 4 records for RIYADH_CENTRAL (First: SRV-101)',
    evaluatedType: 'string',
    formattedValue: '"Found 4 records for RIYADH_CENTRAL (First: SRV-101)"',
    referencedTokens: ['steps.dbQuery.output.records', 'input.region'],
    durationMs: expect.any(Number),
  });
  // Blank text succeeds before any parsing, although the expression parser by itself refuses it as
  // empty.
  expect(evaluateExpression(' ')).toMatchObject({ value: '', formattedValue: '""' });
  expect(evaluateExpression('results.x', context)).toMatchObject({
    evaluatedType: 'object',
    formattedValue: '{\n  "y": [\n    1\n  ]\n}',
  });
  expect(evaluateExpression('nobody + ', context)).toEqual({
    success: false,
    evaluatedType: 'undefined',
    formattedValue: 'Error',
    error: 'Unexpected end of expression.',
    referencedTokens: [],
    durationMs: expect.any(Number),
  });
});

// Steps can be read under results too, without their output: 7 + 7 + 3 is 17. A single tag keeps
// its type, so it gives the number 3, while text around it makes 'Total: 3'.
it.each<[text: string, value: unknown]>([
  ['steps.fetch.output.id + results.fetch.id + results.count', 17],
  ['inputs.name', 'Ada'],
  ['{{ 1 + 2 }}', 3],
  [' {{ 1 + 2 }} ', 3],
  ['Total: {{ 1 + 2 }}', 'Total: 3'],
  ['{{ items }}, {{{ items[1] }}}{{ missing }}', '["a","b"], b'],
  ['{{ results.a.b }}|{{ first results.a.b }}', 'flat|f'],
  ['{{ number 3.14159 2 }}', '3.14'],
  ['{{ add input.missing 5 }}', 5],
  ['{{ divide 1 0 }}', ''],
  ["{{ default input.missing 'n/a' }}", 'n/a'],
  ["{{ join items ' - ' }}", 'a - b'],
  ['{{ length items.0 }}', 1],
  ['{{ uppercase constructor.name }}', ''],
  ['{{ input.document }}', '# Hi'],
])('in a form, %s gives %o', (text, value) => {
  expect(evaluateExpression(text, context)).toMatchObject({ success: true, value });
});

// The fallback after ?? does not rescue a blocked key, because reading the key throws before there
// is a value to replace.
it.each([
  ['{{ md5 input.name }}', ENGINE_ONLY('md5')],
  ['{{ jsonMinify input.missing }}', 'Value cannot be represented as JSON.'],
  ['{{ jsonMinify input.text }}', 'Unexpected "n". (line 1, column 1)'],
  ['{{ input.__proto__ ?? 1 }}', "Access to '__proto__' is not allowed."],
])('in a form, %s fails', (text, error) => {
  expect(evaluateExpression(text, context)).toMatchObject({ success: false, error });
});

describe('in a workflow', () => {
  // Spaces around a single tag count here: with them the object becomes compact JSON inside a
  // text, without them it stays an object. A missing operand of add gives an empty text, where a
  // form gives 5.
  it.each<[text: string, value: unknown]>([
    [' 1 + 2 ', ' 1 + 2 '],
    ['{{ results.x }}', { y: [1] }],
    [' {{ results.x }} ', ' {"y":[1]} '],
    ['{{ add 2 3 }}', 5],
    ['{{ add input.missing 5 }}', ''],
    ['{{ secrets }}', '[secrets]'],
  ])('%o gives %o', (text, value) => {
    expect(evaluateExpression(text, context, 'workflow')).toMatchObject({ success: true, value });
  });

  it.each([
    ['{{ 1 + 2 }}', PATHS_ONLY],
    ['Total: {{ 1 + 2 }}', PATHS_ONLY],
    ['{{#if input.name}}x{{/if}}', PATHS_ONLY],
    ['{{ md5 input.name }}', ENGINE_ONLY('md5')],
    [
      '{{ uppercase (trim input.name) }}',
      'Nested helpers cannot be previewed here. Use workflow step debugging to verify this template.',
    ],
  ])('%s fails', (text, error) => {
    expect(evaluateExpression(text, context, 'workflow')).toMatchObject({ success: false, error });
  });

  it('gives what a run gives', () => {
    // The last tag of the second line closes on the third, so the joining space ends up inside its
    // braces.
    const text = [
      '{{ input.name }} {{{ results.x }}} {{ results.a.b }} {{ results.list.length }} {{ loop.item }}',
      '{{ default nobody some words }} {{ join input.tags " | " }} {{ first results.list.0 }} {{',
      'input.document }} {{ escapeHtml input.html }} {{ number results.x.y[0] 2 }} {{ secrets }}',
    ].join(' ');
    // The renderer gets a loop entry that the preview's context lacks; that context has the same
    // 'it' only as results.__each_item.
    const root = { ...context, loop: { item: 'it' } };
    const { value } = evaluateExpression(text, context, 'workflow');
    expect(value).toBe(renderBlock(text, { value: root, root }));
    // Equality alone would also hold if both sides came out empty.
    expect(value).toContain('Ada {"y":[1]} flat');
  });
});

it('names what a text refers to, without helpers, texts, numbers and operators', () => {
  // The quoted "input" is a text and does not count, while the path outside the tags does. The
  // list is compared in order of appearance.
  const text = `{{#if input.a}}{{ default !x "input" }} {{ a.b * 2 >= -c ? true : 'd e' }} results.list[0].z`;
  expect(evaluateExpression(text).referencedTokens).toEqual([
    'input.a',
    'x',
    'a.b',
    'c',
    'results.list[0].z',
  ]);
});

// Each costly tag adds up 399 lists, the longest sum that the step limit lets through, so only the
// time limit shared by the tags can stop a thousand of them.
it.each([
  ['open braces', '{{'.repeat(200_000)],
  ['tags that lack a brace', '{{{a}} '.repeat(50_000)],
  ['quotes', `{{ ${`"\\" '`.repeat(50_000)} }}`],
  ['costly tags', `{{ ${Array(399).fill('rows').join('+')} }} `.repeat(1000)],
])('does not freeze on %s', (_, text) => {
  const rows = Array(20_000).fill('row');
  // Processor time is counted in microseconds and leaves out waiting, so the bound is 4 seconds
  // for both modes together.
  const before = process.threadCpuUsage();
  for (const mode of ['field', 'workflow'] as const) evaluateExpression(text, { rows }, mode);
  expect(process.threadCpuUsage(before).user).toBeLessThan(4_000_000);
});
