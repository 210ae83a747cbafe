/*
 * Checks rendered templates against the exact text expected of them. The tables pair a template or
 * condition with its result, and `render` passes it to `renderBlock` with one shared fixture as
 * both current value and root, unless a case brings its own value. A change to that fixture can
 * therefore alter several tables. The secrets test calls `resolveTemplatePath` instead, as it
 * needs the value before it becomes text.
 */
import { describe, expect, it } from 'vitest';

import { resolveTemplatePath } from '#shared/templates/expressions';
import { renderBlock } from '#shared/templates/render';
import { SecretsView } from '#shared/templates/secrets-view';

const diagram = { source: 'graph TD', engine: 'mermaid' };

/**
 * The id has 20 digits, more than a JavaScript number holds exactly. Parsed as a number it would
 * be rounded, and a case below expects each digit back.
 */
const ORDER = '{"customer":{"name":"Ann"},"id":12345678901234567890}';

/**
 * The secrets `source` and `engine` share their names with fields of `diagram`, yet the view must
 * not be written as a diagram.
 */
const root = {
  name: 'Ada',
  html: '<b>&</b>',
  items: [{ name: 'a' }, { name: 'b', index: 9 }],
  bills: [{ number: 'R-1' }, { sum: 2 }],
  tags: ['x', 'y'],
  fields: { a: 1, b: 2 },
  empty: [],
  no: false,
  nothing: null,
  results: {
    total: 3,
    ok: true,
    text: 'abc',
    ten: '10',
    'a.b': 1,
    list: [5, 6],
    rows: [{ 'Nr.': '00017', 'Tel. 1': '0351' }],
    pairs: [[{ name: 'Ann' }, { name: 'Bo' }]],
    none: null,
    order: ORDER,
    told: 'Here it is:\n```json\n{ "total": 5 }\n```\nAnything else?',
    prose: 'Use { "total": 5 }',
  },
  input: { params: { mode: 'fast', items: [{ name: 'first' }, { name: 'second' }] } },
  diagram,
  excluded: { ...diagram, included: false },
  issue: { type: 'doc', content: [{ type: 'heading', content: [{ type: 'text', text: 'Bug' }] }] },
  secrets: new SecretsView({ TOKEN: 's3cret', source: 'a', engine: 'b' }),
};

const render = (template: string, value: unknown = root) => renderBlock(template, { value, root });

describe('expressions', () => {
  // In `{{{name}}` the three-brace form finds no end, so the match starts one brace later and
  // gives `{Ada`. `{{ name }` lacks a brace and stays text. The second bill has no `number`, so
  // there the bare word calls the helper, which writes nothing.
  it.each([
    ['Hello {{ name }}!', 'Hello Ada!'],
    ['Hello {{ nobody }}!', 'Hello !'],
    ['{{ html }}{{{ html }}}', '<b>&</b><b>&</b>'],
    ['{{ results.total }} {{ results.ok }} {{ fields }}', '3 true {"a":1,"b":2}'],
    ['{{\n name\n}}', 'Ada'],
    ['{{}} {{ name } {{name}}} {{{name}}', '{{}} {{ name } Ada} {Ada'],
    ['{{ input.params.items[1].name }}', 'second'],
    ['{{ input.params.items.length }}{{#if (gt results.list.length 1)}} many{{/if}}', '2 many'],
    ['{{ items.1.name }}|{{ items.length }}|{{ results.list.0 }}', '|2|'],
    ['{{ results.a.b }}', '1'],
    ['{{ results.rows[0].Nr. }} {{ results.rows[0].Tel. 1 }}', '00017 0351'],
    ['{{#each results.pairs}}{{ this.0.name }} & {{ this.1.name }}{{/each}}', 'Ann & Bo'],
    ['{{ results.order.customer.name }} {{ results.order.id }}', 'Ann 12345678901234567890'],
    ['{{ results.told.total }}|{{ results.prose.total }}|{{ results.order }}', `5||${ORDER}`],
    ['{{ constructor }}{{ a.__proto__ }}{{ name.length }}{{ toString }}', ''],
    ['{{ diagram }}|{{ excluded }}|{{ diagram.flow }}', 'graph TD||graph TD'],
    ['{{ issue }}', '## Bug'],
    // The names of helpers are also those of columns.
    ['{{#each bills}}{{ number }}|{{ number results.ten }};{{/each}}', 'R-1|10;|10;'],
    ['{{ secrets }}|{{ secrets.TOKEN }}|{{ secrets.OTHER }}', '[secrets]|s3cret|'],
    ['{{ @root.secrets }}|{{ toJSON secrets }}', '[secrets]|"[secrets]"'],
    ['{{#each secrets}}{{this}}{{else}}none{{/each}}', 'none'],
  ])('%s', (template, expected) => {
    expect(render(template)).toBe(expected);
  });

  // Ann has an `email`, so it is a column of the list, and Bob's stays blank instead of taking the
  // form's. `company` is in no item and does come from the root. `task` is a column but no field
  // of the form, so Bob gets T.
  it("fills no field of a list from the run's form, as that belongs to somebody else", () => {
    const params = { email: 'form@a.test', company: 'Acme' };
    const people = [{ name: 'Ann', email: 'ann@a.test', task: 1 }, { name: 'Bob' }];
    const source = { ...params, input: { params }, task: 'T', people };
    const template = '{{#each people}}{{ name }} <{{ email }}> {{ company }} {{ task }};{{/each}}';
    expect(renderBlock(template, { value: source, root: source })).toBe(
      'Ann <ann@a.test> Acme 1;Bob <> Acme T;',
    );
  });

  it('reads the current value first, and the root only for what is missing', () => {
    const template = '{{ name }}{{ nothing }}{{ results.total }}';
    // A null in the current value counts as found: `results.total` writes nothing here, although
    // the root has 3.
    expect(render(template, { name: 'Bo', results: { total: null } })).toBe('Bo');
    expect(render(template, { other: 1 })).toBe('Ada3');
  });
});

describe('sections', () => {
  // Closing tags are paired by kind with the nearest open one. In the last row the `if` ends
  // first, so its body holds an `each` without an end, and both `each` tags are written as text.
  // In the second row the loop's index gives 1, not the item's own 9.
  it.each([
    ['{{#each items}}{{@index}}:{{name}} {{/each}}', '0:a 1:b '],
    ['{{#each items}}{{index}}{{@last}}{{/each}}', '0false1true'],
    ['{{#each tags}}{{this}},{{@index}}{{/each}}', 'x,y,'],
    ['{{#each fields}}{{@key}}={{value}};{{/each}}', 'a=1;b=2;'],
    ['{{#each tags}}{{../name}}{{../../name}}{{this.name}}{{/each}}', 'AdaAdaAdaAda'],
    ['{{#each empty}}x{{else}}none{{/each}}', 'none'],
    ['{{#each name}}x{{else}}none{{/each}}', 'none'],
    ['{{#each diagram}}x{{/each}}', ''],
    ['{{#unless no}}U{{else}}V{{/unless}}{{#unless name}}U{{/unless}}', 'UV'],
    ['{{#if no}}A{{else if name}}B{{else}}C{{/if}}', 'B'],
    ['{{#if no}}A{{elseif nothing}}B{{else}}C{{/if}}', 'C'],
    ['{{#if no}}{{#if a}}x{{else}}y{{/if}}{{else}}z{{/if}}', 'z'],
    ['{{#if x}} {{name}} {{#if name}}A{{/if}}', '{{#if x}} Ada A'],
    ['{{#if}}{{/if}}{{/each}}', '{{#if}}{{/if}}{{/each}}'],
    ['{{#if name}}{{#each tags}}{{/if}}-{{/each}}', '{{#each tags}}-{{/each}}'],
  ])('%s', (template, expected) => {
    expect(render(template)).toBe(expected);
  });

  it('nests 20 levels, and counts only those that are rendered', () => {
    const nest = (condition: string, depth: number) =>
      `{{#if ${condition}}}`.repeat(depth) + 'x' + '{{/if}}'.repeat(depth);
    // The body of the twentieth `if` is compiled at depth 20, which still passes; one more gives
    // 21 and throws.
    expect(render(nest('name', 20))).toBe('x');
    expect(() => render(nest('name', 21))).toThrow(
      'Template nesting limit exceeded (>20 levels deep).',
    );
    // A body is compiled when it is first rendered, so 30 levels behind a false condition never
    // reach the check.
    expect(render(`{{#if no}}${nest('name', 30)}{{/if}}`)).toBe('');
    expect(render(`${'{{#if name}}'.repeat(20)}{{#if no}}x{{/if}}${'{{/if}}'.repeat(20)}`)).toBe(
      '',
    );
  });
});

describe('comparisons', () => {
  it.each([
    ['(eq input.params.mode "fast")', true],
    ["(eq input.params.mode 'fast')", true],
    ['eq input.params.mode fast', true],
    ['eq results.total 3', true],
    ['eq results.total 3.0', false],
    ['eq nobody undefined', true],
    ['neq nobody ""', false],
    ['eq nothing null', true],
    ['gt results.ten 5', true],
    ['gt results.text 5', true],
    ['lte results.total results.total', true],
    ['and name (gt results.total 2)', true],
    ['and name no', false],
    ['or no (not nothing)', true],
    ['not eq results.total 3', false],
  ])('%s', (condition, expected) => {
    expect(render(`{{#if ${condition}}}true{{else}}false{{/if}}`)).toBe(String(expected));
  });

  it.each([
    [false, 'no'],
    ['false', 'no'],
    ['', 'no'],
    [0, 'no'],
    [NaN, 'no'],
    [[], 'no'],
    ['0', 'yes'],
    ['False', 'yes'],
    [{}, 'yes'],
    [[0], 'yes'],
  ])('takes %j as %s', (value, expected) => {
    expect(render('{{#if this}}yes{{else}}no{{/if}}', value)).toBe(expected);
  });
});

it('limits the depth of conditions', () => {
  // An even run of `not` cancels out and an odd one does not. Neither counts as nesting, but the
  // brackets below do.
  expect(render(`{{#if ${'not '.repeat(100_000)}name}}yes{{/if}}`)).toBe('yes');
  expect(render(`{{#if ${'not '.repeat(99_999)}name}}yes{{/if}}`)).toBe('');
  expect(() => render(`{{#if ${'not (and '.repeat(9999)}name${')'.repeat(9999)}}}{{/if}}`)).toThrow(
    'A condition in this template is nested more than 20 levels deep.',
  );
});

it('ends loops that take too long, or write too much', () => {
  const rows = Array.from({ length: 6000 }, (_, id) => ({
    id,
    name: `Row ${id}`,
    note: 'x'.repeat(999),
  }));
  const before = process.threadCpuUsage();
  const render = (template: string) => renderBlock(template, { value: { rows }, root: { rows } });
  // Each turn writes some 6 million characters, 6000 rows with 999 in `note` alone, so a few turns
  // pass the limit.
  expect(() => render('{{#each rows}}{{ toJSON rows }}{{/each}}')).toThrow(
    'This template gives more than 20 million characters.',
  );
  // Three loops of 6000 make 216 billion turns that write nothing. The length check cannot end
  // them, so the turns are counted too.
  const nested = '{{#each rows}}{{#each ../rows}}{{#each ../../rows}}{{#if no}}x{{/if}}';
  expect(() => render(`${nested}{{/each}}{{/each}}{{/each}}`)).toThrow(
    'This template takes too long.',
  );
  // Microseconds of this thread's own processor time, so 5 seconds however busy the machine is.
  expect(process.threadCpuUsage(before).user).toBeLessThan(5_000_000);
});

it('gives secrets as their text, also where a value is wanted', () => {
  const frame = { value: root, root };
  expect(resolveTemplatePath('secrets', frame)).toBe('[secrets]');
  // A structured clone ignores `toJSON` and skips fields that are not enumerable. A view left in
  // the root would arrive as an empty object, so the text must replace it before.
  expect(
    structuredClone(resolveTemplatePath('@root', { value: 1, root: { secrets: root.secrets } })),
  ).toEqual({
    secrets: '[secrets]',
  });
  expect(resolveTemplatePath('secrets.TOKEN', frame)).toBe('s3cret');
});

it('takes templates with many broken tags without delay', () => {
  const before = process.threadCpuUsage();
  // Each part leaves 50,000 tags or sections open. If each searched to the end for its close, the
  // time would grow with the square of the length.
  for (const part of ['{{a', '{{{a', '{{#if a', '{{#if a}}', '{{#each a}', '{{ ']) {
    render(part.repeat(50_000));
  }
  expect(process.threadCpuUsage(before).user).toBeLessThan(3_000_000);
});
