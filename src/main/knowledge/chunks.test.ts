/*
 * Checks how texts and files are cut into passages, down to exact lengths. Most inputs are runs of
 * one letter, so that a length alone shows where a cut fell and nothing offers a break by chance.
 */
import { expect, test } from 'vitest';

import { startOf } from '#shared/text/start-of';

import { chunkFile, withoutPlace } from './chunk-file';
import { chunkText } from './chunk-text';
import { cutText } from './cut-text';

const x = (length: number) => 'x'.repeat(length);

// The empty line between paragraphs counts as two characters towards 1200. So 600 and 598 just fit
// together, while 600 and 599 make 1201 and stay apart. The long paragraph is cut on its own, and
// its short neighbours join none of its pieces.
test.each([
  [[1199], [1199]],
  [
    [600, 599],
    [600, 599],
  ],
  [[600, 598], [1200]],
  [
    [10, 3000, 10],
    [10, 1200, 1200, 600, 10],
  ],
])('paragraphs of %j characters become passages of %j', (paragraphs, passages) => {
  const chunks = chunkText(paragraphs.map(x).join('\r\n\r\n\r\n'));
  expect(chunks.map(({ content }) => content.length)).toEqual(passages);
});

test('a cut falls between lines, sentences or words, and never inside a character', () => {
  expect(cutText('one, two\nthree four', 12)).toEqual(['one, two', 'three four']);
  expect(cutText('One two. Three four', 12)).toEqual(['One two.', 'Three four']);
  expect(cutText('one two three', 10)).toEqual(['one two', 'three']);
  // One visible character made of eight code units, so a cut by plain length could split it.
  const family = '👨‍👩‍👧';
  // A cut at 8 would fall inside the family, so it moves back to 4; the family then fills the next
  // piece exactly.
  expect(cutText(`${x(4)}${family}${x(4)}`, 8)).toEqual([x(4), family, x(4)]);
  expect(startOf(`ab${family}`, 5)).toBe('ab');
});

test('a file is cut along headings; passages name their place and overlap', () => {
  // Both headed blocks have 706 characters and fit together with 1414. The last 200 would make
  // 1616, above 1500, so they open a second passage.
  const text = `# One\n${x(700)}\n# Two\n${x(700)}\n\n${x(200)}`;
  const chunks = chunkFile(text, 'a.pdf', 7);
  expect(chunks.map((chunk) => chunk.split('\n')[0])).toEqual([
    '[source: a.pdf, pages: 7, chunk: 1]',
    '[source: a.pdf, pages: 7, chunk: 2]',
  ]);
  // The second passage repeats the last 180 characters of the first, then follows with its own
  // block.
  expect(withoutPlace(chunks[1]!)).toBe(`${x(180)}\n\n${x(200)}`);
});

test('a passage begins with the indentation of its first line', () => {
  const text = 'services:\n  web: {}\n\n  database:\n    port: 5432';
  expect(chunkText(text)).toEqual([{ content: text }]);
  expect(chunkFile(text, 'a').map(withoutPlace)).toEqual([text]);
  // The line with a single space must not count as content. The two paragraphs need 1218
  // characters, so the second begins a passage, with its two spaces kept.
  const [, second] = chunkText(`${x(1190)}\n \n\n  database:\n    port: 5432`);
  expect(second?.content).toBe('  database:\n    port: 5432');
});

test('sentences stay whole, and tables are cut at the ends of their lines', () => {
  // 4000 characters in sentences of 20, too long for one passage.
  const sentences = chunkFile(`${'This is a sentence. '.repeat(200)}`, 'a').map(withoutPlace);
  expect(sentences.length).toBeGreaterThan(2);
  expect(sentences.every((chunk) => chunk.endsWith('a sentence.'))).toBe(true);
  // Exactly 4000 without a sentence end is still left whole; cutting starts above that.
  expect(chunkFile(x(4000), 'a')).toHaveLength(1);

  // Guards against patterns that become very slow on long runs of space. 200 cuts of 1500 use up
  // 300,000 characters and leave " b"; the pieces of nothing but space are dropped.
  const wide = `a${' '.repeat(300_000)}b`;
  expect(chunkFile(wide, 'a').map(withoutPlace)).toEqual(['a', ' b']);

  const rows = Array.from({ length: 2000 }, (_, at) => `${at};row`);
  const pieces = chunkFile(rows.join('\n'), 'a').map(withoutPlace);
  // Nothing may be lost or repeated: pieces cut at line ends have no overlap.
  expect(pieces.flatMap((piece) => piece.split('\n'))).toEqual(rows);
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThanOrEqual(1500);
});
