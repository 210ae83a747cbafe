/*
 * Pins how parseAction picks the first action out of a model's answer, and when it must find none
 * at all.
 */
import { expect, it } from 'vitest';

import { parseAction } from './parse-action';

it.each([
  ['{"action":"write_file","path":"a","contents":"one,\n\t\\"two\\"\n"}', 'one,\n\t"two"\n', false],
  ['Now:\n{"action":"write_file","path":"a","contents":"[1,]",}', '[1,]', false],
  ['{"action":"write_file","contents":"\t1"}\n{"action":"finish"}', '\t1', true],
  [
    'It is 5" wide: {"a": 1} {"action":"write_file","contents":"{\\"b\\": [1,]}\n"}',
    '{"b": [1,]}\n',
    false,
  ],
])('reads the action in %j', (answer, contents, isFirstOfSeveral) => {
  expect(parseAction(answer)).toMatchObject({
    action: { action: 'write_file', contents },
    isFirstOfSeveral,
  });
});

// Each object breaks off or has unescaped quotes. The whole delete_file inside the second must not
// be taken for the action.
it.each([
  '{"action":"write_file","path":"a","contents":"one\ntwo',
  '{"files": [{"action":"delete_file"}, "one\n',
  '{"action":"write_file","contents":"say "hello""}',
])('finds none in %j', (answer) => expect(parseAction(answer)).toBeUndefined());
