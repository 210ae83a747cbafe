/*
 * Checks how conflict markers are found in a text and how one conflict is replaced by the side
 * that is kept. The cases cover the base section, Windows line ends, broken or nested beginnings
 * and markers that only look right. Line numbers count from 0 here.
 */
import { type ConflictSide, parseConflictBlocks, resolveConflictBlock } from './conflict-blocks';

const lines = (...all: string[]) => all.join('\n');
const conflict = ['<<<<<<< HEAD', 'mine', 'also mine', '=======', 'theirs', '>>>>>>> other'];
const withBase = ['<<<<<<< HEAD', 'mine', '||||||| base', 'old', '=======', 'theirs', '>>>>>>> x'];

describe('parseConflictBlocks', () => {
  it.each<[string, string, object[]]>([
    ['a conflict', lines(...conflict), [{ startLine: 0, separatorLine: 3, endLine: 5 }]],
    [
      'a conflict in a text from Windows',
      conflict.join('\r\n'),
      [{ startLine: 0, separatorLine: 3, endLine: 5 }],
    ],
    [
      'a conflict with its base',
      lines('', ...withBase),
      [{ startLine: 1, baseLine: 3, separatorLine: 5, endLine: 7 }],
    ],
    [
      'two conflicts',
      lines(...conflict, 'between', ...conflict),
      [{ startLine: 0 }, { startLine: 7, separatorLine: 10, endLine: 12 }],
    ],
    [
      'a beginning that another one breaks off',
      lines('<<<<<<< HEAD', 'x', ...conflict),
      [{ startLine: 2, separatorLine: 5, endLine: 7 }],
    ],
    ['an end before the separator', lines('<<<<<<<', '>>>>>>>', '======='), []],
    ['a separator with more on its line', lines('<<<<<<<', '======= ', '>>>>>>>'), []],
    ['eight signs, and a word right after seven', lines('<<<<<<<< a', '<<<<<<<a'), []],
  ])('finds %s', (_, text, blocks) => {
    const found = parseConflictBlocks(text);
    expect(found).toHaveLength(blocks.length);
    // Only the fields named in a case are compared, so a conflict may be given by its startLine
    // alone.
    expect(found).toMatchObject(blocks);
  });
});

it.each<[ConflictSide, string[]]>([
  ['current', ['mine']],
  ['incoming', ['theirs']],
  ['both', ['mine', 'theirs']],
])('settles a conflict with the side "%s", and leaves others alone', (side, kept) => {
  // The first conflict has a base, whose line "old" must not survive with any side; the second
  // must keep its markers, as only one block is settled.
  const text = lines('before', ...withBase, 'after', ...conflict);
  const [block] = parseConflictBlocks(text);
  expect(block && resolveConflictBlock(text, block, side)).toBe(
    lines('before', ...kept, 'after', ...conflict),
  );
});
