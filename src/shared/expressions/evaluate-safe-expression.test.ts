/*
 * Pins down the expression language by itself, without tags or modes: what operators and member
 * access yield, which message each fault gives, and where the limits on length and steps lie.
 */
import { expect, it } from 'vitest';

import { evaluateSafeExpression } from './evaluate-safe-expression';

/**
 * The own key toString can be read, whereas inherited members such as items.map give undefined.
 */
const scope = {
  input: { name: 'Ada', 'a b': 1, toString: 'own' },
  items: ['a', 'b', 'c'],
  rows: [{ id: 7 }],
};

// Two texts compare letter by letter, so "10" < "9" holds, but a number on either side makes both
// numbers. Unlike JavaScript, || and ?? mix without parentheses, and || binds tighter.
it.each<[expression: string, value: unknown]>([
  ['1 + 2 * 3', 7],
  ['(1 + 2) * 3', 9],
  ['-7 % 3', -1],
  ['1 / 0', Infinity],
  ['0 / 0 == 0 / 0', false],
  ['10 - 2 - 3', 5],
  ['"a" + 1', 'a1'],
  ['1 + "2"', '12'],
  ['1 + true', 2],
  ['[1, 2] + 3', '1,23'],
  ['null + 1', 1],
  ['undefined + 1', NaN],
  ['undefined + ""', 'undefined'],
  ['input + ""', '[object Object]'],
  ['"10" == 10', true],
  ['"10" === 10', false],
  ['[5] == 5', true],
  ['true == "1"', true],
  ['input == "x"', false],
  ['null == undefined', true],
  ['null == 0', false],
  ['[] == []', false],
  ['"10" < "9"', true],
  ['"10" < 9', false],
  ['undefined >= undefined', false],
  ['0 ?? 1', 0],
  ['0 || 1', 1],
  ['"" && 1', ''],
  ['missing ?? "x"', 'x'],
  ['null || null ?? 3', 3],
  ['false ? 1 : true ? 2 : 3', 2],
  ['!"0"', false],
  ['- -"0x10"', 16],
  ['items.length', 3],
  ['items[1]', 'b'],
  ['items["1"]', 'b'],
  ['items[-1]', undefined],
  ['items[5]', undefined],
  ['rows[0].id', 7],
  ['"abc".length', 3],
  ['"abc"[1]', 'b'],
  ['"abc".toUpperCase', undefined],
  ['input.toString', 'own'],
  ['items.map', undefined],
  ['toString', undefined],
  ['input["a b"]', 1],
  ['missing.__proto__', undefined],
  ['1e3', 1000],
  ['.5', 0.5],
  [String.raw`'it\'s'`, "it's"],
  [String.raw`"a\nb"`, 'a\nb'],
  ['[]', []],
  ['[1, [2]]', [1, [2]]],
])('%s gives %o', (expression, value) => {
  // toEqual takes NaN as equal to itself and compares lists by content.
  expect(evaluateSafeExpression(expression, scope)).toEqual(value);
});

// A blocked name fails even in the branch not chosen, since both are evaluated. The key
// [["prototype"]] is turned into text before the check, so wrapping it in a list does not get it
// past.
it.each([
  ['', 'Expression is empty.'],
  [' \n', 'Expression is empty.'],
  ['true ? 1 : __proto__', "Access to '__proto__' is not allowed."],
  ['input.constructor', "Access to 'constructor' is not allowed."],
  ['input[["prototype"]]', "Access to 'prototype' is not allowed."],
  ['items.0', "Unexpected token '.0'."],
  ['5.', 'Expected a property name after ".".'],
  ['0x10', "Unexpected token 'x10'."],
  ['a?.b', "Unexpected token '.'."],
  ["'abc", 'Unterminated string literal at position 0.'],
  ['1 # 2', "Unexpected character '#' at position 2."],
  ['a = 1', "Unexpected character '=' at position 2."],
  ['f(1)', "Unexpected token '('."],
  ['(1', "Expected ')'."],
  ['[1, 2', "Expected ']'."],
  ['true ? 1', "Expected ':'."],
  ['1 +', 'Unexpected end of expression.'],
  ['1 2', "Unexpected token '2'."],
  ['[1,]', "Unexpected token ']'."],
  ['1'.padEnd(10_001), 'Expression is too long to evaluate.'],
])('%s fails: %s', (expression, message) => {
  expect(() => evaluateSafeExpression(expression, scope)).toThrow(message);
});

const sum = (terms: number) => Array(terms).fill('1').join('+');
const nested = (levels: number) => '('.repeat(levels) + '1' + ')'.repeat(levels);

// The limit is 2000 steps. A sum of n terms takes 5n + 2, so 399 terms take 1997 and 400 take
// 2002. Parentheses take 7 for each level and 7 for the operand: 1995 at 284 levels, 2002 at 285.
// A prefix takes one, plus 7 for the operand. The 10,000 open brackets just fit the length limit,
// so they fail for complexity instead.
it.each([
  ['a sum', sum(399), 399, sum(400)],
  ['parentheses', nested(284), 1, nested(285)],
  ['prefixes', `${'!'.repeat(1993)}1`, false, `${'!'.repeat(1994)}1`],
  ['a long text', '1'.padEnd(10_000), 1, '('.repeat(10_000)],
])('bounds %s', (_, allowed, value, tooMuch) => {
  expect(evaluateSafeExpression(allowed)).toBe(value);
  expect(() => evaluateSafeExpression(tooMuch)).toThrow('Expression is too complex to evaluate.');
});
