/*
 * Checks how texts of several scripts fall into lower-case words, and which words count as long.
 */
import { expect, it } from 'vitest';

import { isLongWord, wordsIn } from './words';

it.each([
  ["Level 2: it's user_id", ['level', '2', 'it', 's', 'user', 'id']],
  ['Отчёт о продажах', ['отчёт', 'о', 'продажах']],
  ['用Git提交代码。', ['用', 'git', '提交', '代码']],
])('the words of %j', (text, words) => {
  expect([...wordsIn(text)]).toEqual(words);
});

it('tells long words by what their signs stand for', () => {
  // Both "да" and "代码" have two signs, but only the second is written in syllables.
  const words = ['ab', 'abc', 'да', '代', '代码', '주문'];
  expect(words.filter((word) => isLongWord(word, 3))).toEqual(['abc', '代码', '주문']);
});
