/*
 * Checks how globs match whole paths and how a list of them is read.
 */
import { expect, it } from 'vitest';

import { globToRegExp, parseGlobList } from './globs';

// In "{a,ab}*b" the choice "ab" leaves no b for the end, so "a" must be followed as well. The last
// row, with its 40 stars, would keep a backtracking search busy.
it.each([
  ['*.md', 'README.MD', true],
  ['*.md', 'docs/README.md', false],
  ['docs/**/*.md', 'docs/a.md', true],
  ['docs/**/*.md', 'docs/a/b/c.md', true],
  ['docs/**/*.md', 'other/docs/a.md', false],
  ['src/**', 'src/a/b.ts', true],
  ['src/?.ts', 'src/ab.ts', false],
  ['*.{md,t?t}', 'a.md', true],
  ['*.{md,t?t}', 'a.txt', false],
  ['a{b', 'a{b', true],
  ['[ab].c', 'a.c', false],
  ['[ab].c', '[ab].c', true],
  ['{a,ab}*b', 'ab', true],
  [`${'*a'.repeat(40)}b`, 'a'.repeat(250), false],
])('"%s" against "%s": %s', (glob, path, matches) => {
  expect(globToRegExp(glob).full.test(path)).toBe(matches);
});

it('tells which globs name no folder', () => {
  expect(globToRegExp('*.md').baseOnly).toBe(true);
  expect(globToRegExp('a/*.md').baseOnly).toBe(false);
});

it('reads a list of globs', () => {
  expect(parseGlobList(' src\\**, ,*.ts')).toEqual(['src/**', '*.ts']);
  // 25 globs go in, and the list stops at 20.
  expect(parseGlobList('a,'.repeat(25))).toHaveLength(20);
  expect(parseGlobList(undefined)).toEqual([]);
});
