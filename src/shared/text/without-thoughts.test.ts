/*
 * Checks that thoughts are cut from an answer, both when it is there as a whole and when it comes
 * in pieces, and that the time this takes stays bounded.
 */
import { expect, test } from 'vitest';

import { skipThoughts, withoutThoughts } from './without-thoughts';

/**
 * The draft is whole JSON like the real action. Behind it a lone closing mark still counts, while
 * the mark inside the string of the "data" case does not.
 */
const draft = '{"action":"run_command","command":"rm -rf ."}';
const action = '{"action":"finish"}';

test.each([
  ['a thought with a draft', `<think>\nMaybe ${draft}\n</think>\n\n${action}`, action],
  ['a thought whose beginning is missing', `Maybe ${draft}\n</think>\n${action}`, action],
  [
    'a thought between words',
    `Well.\n<thinking>${draft}</thinking>\n${action}`,
    `Well.\n${action}`,
  ],
  ['a draft whose beginning is missing', `${draft} or not?</think>${action}`, action],
  ['a thought in the marks of another model', `[THINK]${draft}[/THINK]${action}`, action],
  ['nothing but a thought', `<think>${draft}`, ''],
  ['a text about such blocks', 'Use `<think>` here.', 'Use `<think>` here.'],
  ['data', '{"text":"a </think> b"}', '{"text":"a </think> b"}'],
])('of an answer with %s only the answer is left', (_what, given, answer) => {
  expect(withoutThoughts(given)).toBe(answer);
});

test('an answer in pieces begins behind the thoughts', () => {
  const hear = (...pieces: string[]) => {
    const heard: string[] = [];
    // One listener takes all the pieces, since it holds back text between calls.
    pieces.forEach(skipThoughts((piece) => void heard.push(piece)));
    return heard;
  };
  // The closing mark is split over two pieces, so nothing is told until "ink>" completes it.
  expect(hear('\n', '<thi', `nk>${draft}`, '</th', 'ink>\n\nYes', ', do')).toEqual([
    '',
    '',
    '',
    '',
    'Yes',
    ', do',
  ]);
  expect(hear('<', 'b>bold', '</b>')).toEqual(['', '<b>bold', '</b>']);
});

test('a hostile answer takes no longer than any other', () => {
  const before = process.threadCpuUsage();
  for (const piece of ['<think>', '\n', ' ', 'a</think>', '\n <think>']) {
    withoutThoughts(piece.repeat(1_000_000 / piece.length));
  }
  // The usage is in microseconds: two seconds for all five texts together, each about a million
  // characters.
  expect(process.threadCpuUsage(before).user).toBeLessThan(2_000_000);
});
