/*
 * Tests the limits on workflow variables through the schema, each from both sides where it has an
 * edge: count, size, names and depth. Every row gives a value and the exact list of faults, so
 * their order counts as well.
 */
import { expect, test } from 'vitest';

import { workflowVariablesSchema } from '#shared/workflow/variables';

/**
 * Turns each fault into a pair of dotted path and message. A valid value has no `error` and gives
 * an empty list.
 */
const issues = (value: unknown) =>
  workflowVariablesSchema
    .safeParse(value)
    .error?.issues.map(({ path, message }) => [path.join('.'), message]) ?? [];

const named = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [`v${index}`, index]));

/** A value inside so many lists. */
const nested = (levels: number): unknown => (levels === 0 ? 'deep' : [nested(levels - 1)]);

const unsafeName = (name: string) => [
  name,
  `Workflow variable "${name}" must be a safe identifier (letters, numbers, and underscores; maximum 64 characters).`,
];
const tooLarge = ['', 'Workflow variables exceed the 64 KB definition limit.'];

// {"a":""} takes 8 bytes. "é" takes 2, so 32,764 of them fill the limit of 65,536 exactly; 16,382
// emoji of 4 bytes and an "x" make 65,537. The names with "__proto__" come from JSON.parse,
// because an object literal would set the prototype instead of adding a key. 1e400 is parsed as
// Infinity.
test.each<[string, unknown, string[][]]>([
  ['as many as are allowed', named(100), []],
  ['one too many', named(101), [['', 'A workflow supports at most 100 variables.']]],
  ['exactly the size limit', { a: 'é'.repeat((65_536 - 8) / 2) }, []],
  ['one byte more', { a: `${'😀'.repeat((65_536 - 8) / 4)}x` }, [tooLarge]],
  [
    'no JSON',
    { a: 1n },
    [
      ['', 'Workflow variables must contain only JSON values.'],
      tooLarge,
      ['a', 'Workflow variables must contain only JSON values.'],
    ],
  ],
  [
    'good and bad names',
    { _x: 1, '1x': 1, ['k'.repeat(65)]: 1 },
    [unsafeName('1x'), unsafeName('k'.repeat(65))],
  ],
  [
    'names that reach into the prototype',
    JSON.parse('{"__proto__": 1, "a": {"__proto__": {}, "b": 1}}'),
    [
      unsafeName('__proto__'),
      ['a.__proto__', 'Unsafe workflow variable key "__proto__" is not allowed.'],
    ],
  ],
  [
    'an infinite number',
    JSON.parse('{"a": [1e400]}'),
    [['a.0', 'Workflow variable numbers must be finite.']],
  ],
  ['eleven levels of lists', { a: nested(11) }, []],
  [
    'twelve levels of lists',
    { a: nested(12) },
    [[`a${'.0'.repeat(12)}`, 'Workflow variable nesting exceeds 12 levels.']],
  ],
])('%s', (_, variables, expected) => expect(issues(variables)).toEqual(expected));
