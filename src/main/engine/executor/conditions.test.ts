/*
 * Pins down how a rule compares a value from the run with the text in the rule, how a group
 * combines its rules, and that a costly pattern ends quickly. Each case puts its value into a
 * sample context as `results.x` and lets the rule look it up there.
 */
import { expect, test } from 'vitest';

import type { ConditionOperator } from '#shared/workflow/definition';

import { sampleContext } from '../../step-kit/step-context.fixture';
import { evaluateGroup, evaluateRule } from './conditions';

// The two long numbers differ by 1 but lie far above 2^53, where both round to the same double, so
// they must be compared exactly. A bare pattern ignores case, while one between slashes has just
// its own flags: '^ab' fits 'ABC', '/^ab/' does not. A broken pattern makes `matches` and
// `notMatches` both false.
test.each<[actual: unknown, operator: ConditionOperator, value: string, holds: boolean]>([
  ['007', 'equals', '7', true],
  ['Yes', 'equals', 'yes', false],
  [undefined, 'equals', '', true],
  ['1e3', 'equals', '1000', false],
  [NaN, 'equals', 'NaN', false],
  [null, 'isEmpty', '', true],
  [[], 'isEmpty', '', true],
  [{}, 'isEmpty', '', false],
  [' ', 'isNotEmpty', '', false],
  ['Yes', 'isTrue', '', true],
  [undefined, 'isFalse', '', true],
  ['Ready', 'contains', '', true],
  ['Ready', 'notContains', 'READ', false],
  ['Ready', 'startsWith', 'rea', true],
  ['Ready', 'endsWith', 'DY', true],
  ['1029384756473829102', 'equals', '1029384756473829101', false],
  ['1029384756473829102', 'notEquals', '1029384756473829101', true],
  ['1029384756473829102', 'greaterThan', '1029384756473829101', true],
  ['1029384756473829102', 'greaterThan', '5', true],
  ['2020-05-01', 'lessThan', '2027-01-02', true],
  ['2020-05-01', 'greaterThan', '2027-01-02', false],
  ['2027-01-02 09:15', 'greaterThan', '2027-01-02', true],
  ['1,200.00', 'greaterThan', '1000', true],
  ['1,200', 'greaterThan', '1000', true],
  ['10', 'greaterThan', '9', true],
  ['10', 'greaterThan', '9 items', false],
  [undefined, 'lessThan', '9', false],
  [5, 'lessThanOrEqual', '5.0', true],
  ['ABC', 'matches', '^ab', true],
  ['ABC', 'matches', '/^ab/', false],
  ['x\nab', 'matches', '/^AB/im', true],
  ['xab', 'matches', '/ab/y', false],
  ['a1', 'notMatches', '\\d{2}', true],
  ['a', 'matches', '/[/', false],
  ['a', 'notMatches', '/[/', false],
])('%j %s %j: %s', (actual, operator, value, holds) => {
  const context = sampleContext({ x: actual });
  expect(evaluateRule({ variable: '{{ results.x }}', operator, value }, context)).toBe(holds);
});

test('a group holds when all of its rules do, or any, or when there are none', () => {
  const context = sampleContext({ x: 1 });
  const rule = (value: string) => ({ variable: 'results.x', operator: 'equals' as const, value });
  // As x is 1, the first rule holds and the second fails, which tells `all` from `any`.
  const rules = [rule('1'), rule('2')];
  expect(evaluateGroup({ match: 'all', rules }, context)).toBe(false);
  expect(evaluateGroup({ match: 'any', rules }, context)).toBe(true);
  // `some` on an empty list would give false, so a group without rules needs a case of its own.
  expect(evaluateGroup({ match: 'any', rules: [] }, context)).toBe(true);
  expect(evaluateGroup(undefined, context)).toBe(true);
});

test('no pattern keeps the application waiting', () => {
  // Nested repeats like these can take a backtracking engine exponentially many tries when the
  // text ends in another letter.
  const rule = { variable: 'results.x', operator: 'matches', value: '(a+)+$' } as const;
  // Counts the processor time of this thread in microseconds, so a busy machine does not fail the
  // test. The limit below is half a second.
  const before = process.threadCpuUsage();
  expect(evaluateRule(rule, sampleContext({ x: `${'a'.repeat(50_000)}b` }))).toBe(false);
  expect(process.threadCpuUsage(before).user).toBeLessThan(500_000);
  // A text of a million characters is refused with an error, though this one would fit the
  // pattern.
  expect(() => evaluateRule(rule, sampleContext({ x: 'a'.repeat(1_000_000) }))).toThrow('contains');
});
