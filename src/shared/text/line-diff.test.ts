/*
 * Checks the rows, numbers and counts that computeDiff gives for two texts. Fixed examples settle
 * the numbering, line ends and ties. Random texts are then compared with a simple but slow
 * alignment at the end of the file, which must agree row by row. Large files set a limit on the
 * time.
 */
import { expect, it } from 'vitest';

import { computeDiff } from './line-diff';

const lines = (...texts: string[]) => texts.join('\n');
/** "-old", "+new" and " same", one for each row. */
const marks = (original: string, modified: string) =>
  computeDiff(original, modified).unified.map(
    ({ type, content }) => ({ same: ' ', del: '-', add: '+' })[type] + content,
  );

// The split view pairs deleted and added lines by their order: "b" stands beside "x", and "c" has
// nothing on its right.
it('numbers the rows of both views', () => {
  expect(computeDiff(lines('a', 'b', 'c', 'd'), lines('a', 'x', 'd'))).toEqual({
    stats: { additions: 1, deletions: 2, unchanged: 2 },
    unified: [
      { lineNumOld: 1, lineNumNew: 1, type: 'same', content: 'a' },
      { lineNumOld: 2, type: 'del', content: 'b' },
      { lineNumOld: 3, type: 'del', content: 'c' },
      { lineNumNew: 2, type: 'add', content: 'x' },
      { lineNumOld: 4, lineNumNew: 3, type: 'same', content: 'd' },
    ],
    split: [
      {
        left: { lineNum: 1, type: 'same', content: 'a' },
        right: { lineNum: 1, type: 'same', content: 'a' },
      },
      {
        left: { lineNum: 2, type: 'del', content: 'b' },
        right: { lineNum: 2, type: 'add', content: 'x' },
      },
      { left: { lineNum: 3, type: 'del', content: 'c' } },
      {
        left: { lineNum: 4, type: 'same', content: 'd' },
        right: { lineNum: 3, type: 'same', content: 'd' },
      },
    ],
  });
});

// An empty text has no lines at all, but a line end at the close of a text leaves one empty line
// behind it, which shows as "-".
it.each([
  ['', '', []],
  ['a', '', ['-a']],
  ['a\r\nb\rc', 'a\nb\nc', [' a', ' b', ' c']],
  ['a\n', 'a', [' a', '-']],
  // Two equally good ways: the repeated line is the older one.
  ['a\nb', 'a\nb\na\nb', ['+a', '+b', ' a', ' b']],
  ['a\nx', 'a\na\ny', [' a', '-x', '+a', '+y']],
])('compares %j with %j', (original, modified, rows) => {
  expect(marks(original, modified)).toEqual(rows);
});

it('aligns lines as a table over all of them does', () => {
  let seed = 1;
  // Yields a number from 0 up to, but not including, the limit. The seed is fixed, so every run
  // compares the same texts and a failure can be repeated.
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
  const randomLines = (most: number) =>
    Array.from({ length: random(most) + 1 }, () => 'abcd'[random(4)] ?? '');
  // Takes out up to three lines at a random place and puts two in, so a long text stays mostly the
  // same.
  const edit = (text: readonly string[]) =>
    text.toSpliced(random(text.length), random(4), 'x', 'a');
  for (let round = 0; round < 300; round++) {
    const short = [randomLines(9), randomLines(9)] as const;
    const long = randomLines(150);
    for (const [one, other] of [short, [long, edit(edit(edit(long)))]] as const) {
      const [original, modified] = [lines(...one), lines(...other)];
      const expected = alignWithWholeTable(original, modified);
      expect(lines(...marks(original, modified))).toBe(lines(...expected));
    }
  }
});

it('compares large files within a moment', () => {
  const many = (word: string) => Array.from({ length: 20_000 }, (_, index) => `${word} ${index}`);
  const file = lines(...many('line'));
  const changed = file.replace('line 10\n', '').replace('line 19990\n', 'x\n');
  // Changes the 199 lines from 100 to 19900 whose numbers end in 00, spread over the whole file.
  const scattered = file.replace(/00$/gm, 'xx');
  const before = process.threadCpuUsage();
  const few = computeDiff(file, changed);
  const some = computeDiff(file, scattered);
  // Only the first and the last line are shared, so nothing between them can be aligned.
  const all = computeDiff(lines('first', file, 'last'), lines('first', ...many('other'), 'last'));
  expect(process.threadCpuUsage(before).user).toBeLessThan(3_000_000);
  expect(few.stats).toEqual({ additions: 1, deletions: 2, unchanged: 19_998 });
  expect(some.stats).toEqual({ additions: 199, deletions: 199, unchanged: 19_801 });
  expect(all.stats).toEqual({ additions: 20_000, deletions: 20_000, unchanged: 2 });
  expect(all.unified[1]?.type).toBe('del');
});

/**
 * Aligns by the longest common subsequence, in time and memory that grow with the product of both
 * lengths. An empty text would count as one empty line here, unlike in computeDiff, but the random
 * texts are never empty.
 */
function alignWithWholeTable(original: string, modified: string): string[] {
  const [a, b] = [original.split('\n'), modified.split('\n')];
  // The additional row and column stand for no lines yet and stay 0.
  const table = Array.from({ length: a.length + 1 }, () => Array.from(b, () => 0).concat(0));
  a.forEach((line, i) =>
    b.forEach((other, j) => {
      // Each cell holds how many lines the first i + 1 and the first j + 1 lines can share in
      // order.
      table[i + 1]![j + 1] =
        line === other ? table[i]![j]! + 1 : Math.max(table[i + 1]![j]!, table[i]![j + 1]!);
    }),
  );
  const rows: string[] = [];
  // Walks back from the end and puts each row in front. On a tie the added line is taken first, so
  // it ends up below the deleted one: "a, x" against "a, a, y" takes +y, +a, -x and then the
  // shared a.
  for (let i = a.length, j = b.length; i > 0 || j > 0;) {
    if (i > 0 && j > 0 && a[i - 1] === b[j - 1]) {
      rows.unshift(` ${a[--i]}`);
      j--;
    } else if (j > 0 && (i === 0 || table[i]![j - 1]! >= table[i - 1]![j]!)) {
      rows.unshift(`+${b[--j]}`);
    } else rows.unshift(`-${a[--i]}`);
  }
  return rows;
}
