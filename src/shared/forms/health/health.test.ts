/*
 * Pins down the messages of the form inspection, the references that formReferences collects and
 * the patterns that isSafePattern accepts. Forms come from the shared fixtures. The table compares
 * whole lists of messages, so the order of the checks is tested along with the wording: moving a
 * call within inspectFormHealth can break a case although the same issues are still found.
 */
import { describe, expect, it, test } from 'vitest';

import type { FormConditionGroup } from '#shared/forms/condition';
import { act, calculate, field, layout, rule, when } from '#shared/forms/form.fixture';
import { inspectFormHealth } from '#shared/forms/health/inspect-form';
import { formReferences } from '#shared/forms/health/references';
import { isSafePattern } from '#shared/forms/safe-pattern';
import type { AppFormField, FormLayout } from '#shared/records/app';

/**
 * Without a form, layout fills in the defaults, so a case lists just the parts it is about.
 * Severity and owner are dropped, so these cases don't tell a warning from an error.
 */
const messages = (fields: AppFormField[], form?: Partial<FormLayout>) =>
  inspectFormHealth(fields, layout(form)).map(({ message }) => message);

/**
 * The levels reuse the id x without being duplicates, since inspectNested keeps a new set of ids
 * for each list. nested(2) is a group with two levels inside it.
 */
const nested = (depth: number): AppFormField =>
  field('x', { type: 'group', itemFields: depth ? [nested(depth - 1)] : undefined });

/**
 * groups(0) is one empty group; groups(6) reaches depth 6, one past the deepest level that the
 * inspection allows.
 */
const groups = (depth: number): FormConditionGroup => ({
  operator: 'and',
  conditions: [],
  groups: depth ? [groups(depth - 1)] : [],
});

describe('the health of a form', () => {
  it('has one issue when it is empty', () => {
    // The id joins the category, the position in the list and the owner, which is "form" when the
    // whole form is concerned.
    expect(inspectFormHealth([], null)).toEqual([
      {
        id: 'schema-0-form',
        category: 'schema',
        severity: 'warning',
        message: 'This form has no components and will submit an empty input object.',
      },
    ]);
  });

  // In the names case the second "c" yields two messages, because id and key are judged apart. In
  // the rules case the deleted target appears twice, since rules r and s own one each. In the
  // calculations case the source "gone" is listed twice but reported once: same owner, same text.
  // The field "given" yields nothing, as it has a default value.
  it.each<[string, AppFormField[], Partial<FormLayout>, string[]]>([
    [
      'names',
      [
        field('a', { key: '', label: '' }),
        field('b', { key: 'constructor' }),
        field('c', { key: 'k', section: 'gone', page: 'p' }),
        field('c', { key: 'k' }),
      ],
      { sections: [{ id: '', title: '' }], pages: [{ id: 'p', title: 'P' }] },
      [
        'Section identifier "(missing)" is invalid or duplicated.',
        '"Untitled field" needs a parameter key.',
        '"b" uses a reserved parameter key.',
        '"c" references a missing section.',
        'Field identifier "c" is duplicated.',
        'Parameter key "k" is duplicated.',
      ],
    ],
    [
      'choices, patterns and rows',
      [
        field('a', { type: 'radio', options: [' '] }),
        field('b', { type: 'radio', optionSource: { type: 'field' } }),
        field('c', { validation: [{ id: 'v', type: 'pattern', value: '(' }] }),
        field('d', { type: 'array', minItems: 3, maxItems: 2, itemFields: [nested(0), nested(0)] }),
      ],
      {},
      [
        '"a" needs options or a dynamic option source.',
        '"b" needs a source field for dependent options.',
        'A pattern rule is unsafe or invalid.',
        'A repeating structure has a missing or duplicate child identifier.',
        'A repeating structure has a missing, duplicate, or reserved child key.',
        '"d" has a minimum row count greater than its maximum.',
      ],
    ],
    [
      'what only looks right',
      [
        field('name', { key: 'appName', label: 'App name' }),
        field('month', { label: 'Month' }),
        field('lang', { type: 'select', options: ['c', 'c'] }),
        field('fixed', { required: true, readOnly: true }),
        field('given', { required: true, readOnly: true, defaultValue: 'x' }),
        field('one', { validation: [{ id: 'v', type: 'allowed-values', value: [] }] }),
        field('rows', { type: 'array', itemFields: [nested(0)] }),
        field('total'),
      ],
      { calculations: [calculate('total', 'sum', ['rows', 'one'])] },
      [
        'The steps can\'t read "App name": every run has something of its own under the key "appName". Choose another key.',
        'To show "Month" in a step, write {{ input.params.month }}: {{ month }} is today\'s month.',
        'Several options of "lang" have the same stored value. Nobody can tell them apart.',
        'A rule "Allowed values" has no values, so it refuses every entry.',
        'Calculation "make total" gives nothing: "rows" holds no single number.',
        '"fixed" is required, read-only and empty, so nobody can submit the form.',
      ],
    ],
    ['two levels inside a field', [nested(2)], {}, []],
    [
      'three levels inside a field',
      [nested(3)],
      {},
      ['Repeating structure exceeds the supported nesting depth of 3.'],
    ],
    [
      'rules',
      [field('a'), field('b')],
      {
        rules: [
          rule('r', [when('gone', 'empty')], []),
          rule('r', [], [act('show', 'a'), act('show', 'a'), act('hide', 'a'), act('hide', 'x')]),
          rule('s', [], [act('set-value', 'a', { target: 'section' })]),
          { ...rule('t', [], [act('show', 'a')]), when: groups(6) },
          rule('u', Array(101).fill(when('b', 'empty')), [act('show', 'a')]),
        ],
      },
      [
        'A condition references a deleted field.',
        'Rule "r" has no actions.',
        'Logic rule identifier "r" is invalid or duplicated.',
        'Rule "r" applies conflicting actions to the same target.',
        'A rule action references a deleted target.',
        'A rule action references a deleted target.',
        'Sections and pages only support Show or Hide actions.',
        'Condition groups are nested too deeply.',
        'A rule supports at most 100 conditions.',
      ],
    ],
    [
      'calculations',
      [field('a', { label: 'Net' }), field('b', { label: 'Gross' })],
      {
        calculations: [
          calculate('gone', 'sum', []),
          calculate('a', 'sum', ['b', 'gone', 'gone']),
          calculate('b', 'sum', ['a']),
        ],
        rules: [rule('r', [when('a', 'empty')], [act('set-value', 'a')])],
      },
      [
        'Calculation "make gone" has a missing target field.',
        'Calculation "make gone" needs at least one source field.',
        'Calculation "make a" references a deleted field.',
        'Circular dependency detected: Gross → Net → Gross.',
        'Circular dependency detected: Net → Net.',
      ],
    ],
  ])('tells what is wrong with %s', (_name, fields, form, found) => {
    expect(messages(fields, form)).toEqual(found);
  });

  it('is known in time, also when everything depends on everything', () => {
    const fields = Array.from({ length: 500 }, (_, index) => field(`f${index}`));
    // Each rule links its 100 conditions to the same 100 fields, which makes 100 times 100 links,
    // with each of these fields also depending on itself. Neighbouring rules share 99 fields, so
    // f0 to f348 form one tangle with far more circles than could be listed. The search has to
    // stop at its limit to finish.
    const rules = Array.from({ length: 250 }, (_, index) => {
      const some = fields.slice(index, index + 100);
      return rule(
        `r${index}`,
        some.map(({ id }) => when(id, 'empty')),
        some.map(({ id }) => act('set-value', id)),
      );
    });
    // The clock starts after the form is built, so the two seconds cover the inspection and not
    // the set-up.
    const start = performance.now();
    expect(messages(fields, { rules }).length).toBeGreaterThan(0);
    expect(performance.now() - start).toBeLessThan(2000);
  });
});

test('the references of a form are found wherever they stand', () => {
  // The first letter of an id tells as which part it should be found: f for a field, p for a page,
  // s for a section, c for a calculation.
  const condition = { ...when('f-condition', 'equals'), compareFieldId: 'f-comparison' };
  // The outer group has no conditions of its own, so f-condition and f-comparison turn up only if
  // inner groups are walked.
  const deep = {
    operator: 'and' as const,
    conditions: [],
    groups: [{ ...groups(0), conditions: [condition] }],
  };
  // The option source of b has the type context, so user.roles is no field id and the expected
  // list has no entry for it.
  const fields = [
    field('a', {
      section: 's-field',
      page: 'p-field',
      calculationId: 'c-field',
      defaultSource: { type: 'field', source: 'f-default' },
      optionSource: { type: 'runtime', source: 'f-options' },
      validation: [{ id: 'v', type: 'min', compareFieldId: 'f-validation', when: deep }],
    }),
    field('b', {
      defaultSource: { type: 'calculation', calculationId: 'c-default' },
      optionSource: { type: 'context', source: 'user.roles' },
    }),
  ];
  const form = layout({
    sections: [{ id: 's', title: '', page: 'p-section' }],
    rules: [
      rule(
        'r',
        [],
        [
          act('hide', 'p-action', { target: 'page' }),
          act('calculate', 'f-action', { sourceFieldId: 'f-source', calculationId: 'c-action' }),
        ],
      ),
    ],
    calculations: [calculate('f-target', 'sum', ['f-1', 'f-2'])],
  });
  const found = formReferences(fields, form);
  // Fields come first, then sections, rules and calculations. The target of a calculation stands
  // before its sources, and inspectCalculation relies on that when it splits the list.
  expect(found.map(({ owner, part, id }) => `${owner.kind} ${owner.id}: ${part} ${id}`)).toEqual([
    'field a: section s-field',
    'field a: page p-field',
    'field a: calculation c-field',
    'field a: field f-default',
    'field a: field f-options',
    'field a: field f-validation',
    'field a: field f-condition',
    'field a: field f-comparison',
    'field b: calculation c-default',
    'section s: page p-section',
    'rule r: page p-action',
    'rule r: field f-action',
    'rule r: field f-source',
    'rule r: calculation c-action',
    'calculation make-f-target: field f-target',
    'calculation make-f-target: field f-1',
    'calculation make-f-target: field f-2',
  ]);
});

// A repeat around a repeat, as in (a+)+, is refused, since a backtracking engine can need
// exponential time for it; so is a repeat around two equal branches, even within a lookahead.
// Distinct branches, as in (a|b)*, pass. The backreference, the broken syntax and the empty
// pattern are refused, and the limit on length lies between 256 and 257 characters.
test.each([
  ['(a+)+', false],
  ['(a*){2}', false],
  ['(a|b)*', true],
  ['^\\d{3}$', true],
  ['(a)\\1', false],
  ['^(?=(a|a)*$)', false],
  ['^(?=.*[A-Z])(?=.*\\d).{8,}$', true],
  ['[', false],
  ['', false],
  ['a'.repeat(256), true],
  ['a'.repeat(257), false],
])('the pattern %j is safe: %s', (pattern, safe) => {
  expect(isSafePattern(pattern)).toBe(safe);
});
