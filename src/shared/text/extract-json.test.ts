/*
 * Checks that extractJson picks the right object or list from among prose, fences and stray
 * brackets, and mends small faults. It also checks that broken or cut-off text ends in an error
 * and not in a part of the answer.
 */
import { expect, it } from 'vitest';

import { ANSWER_CUT } from '#shared/ai/chat';

import { extractJson } from './extract-json';

it.each([
  ['[1, 2]', [1, 2]],
  ['Here you are:\n```json\n{"a": {"b": 1}}\n```\nAnything else?', { a: { b: 1 } }],
  ['Set {name} as in [1] first: {"a": 1}', { a: 1 }],
  ['The best is [2].', [2]],
  ['{ wrapped: [{"a": 1}] }', [{ a: 1 }]],
  ['{"a": "}", "b": "\\"]", "c": "\\\\"}', { a: '}', b: '"]', c: '\\' }],
  ['It is 5" wide: {"a": "{"}', { a: '{' }],
  ['["a" and {"a": 1}', { a: 1 }],
  ['- [ ] Write {"a": 1}', { a: 1 }],
  ['Nothing to do: []', []],
  ['For example {"a": 0}:\n```json\n{"a": 1}\n```\nand {"a": 2}', { a: 1 }],
  ['{"a": 1}\n```sh\nls {a,b}\n```', { a: 1 }],
  ['{"a": 1}\nStart it with:\n```json\n{"b": 2}\n```', { a: 1 }],
  ['{"a":\n```\n[2]\n```\n}, or {"a": 1}', { a: 1 }],
  [
    '{"name": "Shop", "parts": [{"a": 1}, {"a": 2},],}',
    { name: 'Shop', parts: [{ a: 1 }, { a: 2 }] },
  ],
  [
    'Here:\n```json\n{"text": "one,\n\t\\"two\\"", "parts": [{"a": 1}]}\n```',
    { text: 'one,\n\t"two"', parts: [{ a: 1 }] },
  ],
  ['For example {"a": 0,}:\n```json\n{"a": 1,}\n```', { a: 1 }],
  ['{"note: x}\nThe result is {"a": 1}', { a: 1 }],
])('finds the JSON in %s', (text, value) => {
  expect(extractJson(text)).toEqual(value);
});

// toThrow looks for this sentence inside the message, so the longer message for a text that breaks
// off, as '{"a": 1' does, passes too.
it.each(['', 'no brackets', '{"a": 1', '{[}]', "{'a': 1}"])('finds none in "%s"', (text) => {
  expect(() => extractJson(text)).toThrow('AI response did not contain valid JSON.');
});

// Each of these holds nothing whole or only whole parts of something larger. The last one ends on
// a comma once the mark for a cut answer is taken off.
it.each([
  '[[1], [2]',
  '[{"id": 1}, {"id": 2}, {"na',
  '[{"id": 1}, {"id": tr',
  '```json\n{"a": {"b": 1}, "c": "it says \\"',
  '{"parts": [{"a": 1}, {"text": "one\ntwo',
  `[{"id": 1},${ANSWER_CUT}`,
])('takes no part of an answer that was cut off for the whole: %s', (text) => {
  expect(() => extractJson(text)).toThrow('It was cut off before its end.');
});

it('reads a long answer of any kind at once', () => {
  // Counts the processor time of this thread, so that other work on the machine does not matter.
  const before = process.threadCpuUsage();
  for (const part of ['{[', '[', '{"a":', '{\\"', '["[",', '{"\\"', '[1,']) {
    expect(() => extractJson(`${part.repeat(50_000)}x${']'.repeat(50_000)}`)).toThrow();
  }
  // The unit is microseconds: three seconds for all seven texts together.
  expect(process.threadCpuUsage(before).user).toBeLessThan(3_000_000);
});
