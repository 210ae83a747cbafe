import { globToRegExp } from '#shared/text/globs';

import { keepBest } from '../../../../kit/list/keep-best';
import { baseName } from '../../base-name';

const MOST_FILES = 200;

/** A path of the index, with what a search compares. */
export interface IndexedFile {
  readonly path: string;
  readonly lower: string;
  /** Where the name begins. */
  readonly name: number;
}

/** Sorted, as file systems list their files in no order that a user knows. */
export const toIndex = (paths: readonly string[]): readonly IndexedFile[] =>
  paths
    .toSorted()
    .map((path) => ({ path, lower: path.toLowerCase(), name: path.lastIndexOf('/') + 1 }));

/**
 * How well a word fits a file whose path has all its letters: the first rule that applies counts,
 * and the later, the worse.
 */
const FITS: readonly ((file: IndexedFile, word: string) => boolean)[] = [
  ({ lower, name }, word) => lower.length === name + word.length && lower.endsWith(word),
  ({ lower, name }, word) => lower.startsWith(`${word}.`, name),
  ({ lower, name }, word) => lower.startsWith(word, name),
  ({ lower, name }, word) => /[^a-z0-9]/.test(lower[lower.indexOf(word, name) - 1] ?? 'a'),
  ({ lower }, word) => lower.startsWith(word) || lower.includes(`/${word}`),
  ({ lower, name }, word) => lower.includes(word, name),
  ({ lower }, word) => lower.includes(word),
  ({ lower, name }, word) => hasLetters(lower, word, name),
  () => true,
];
/** More than any path has letters. */
const STEP = 10_000;

/** "cmpl" is in "command-palette". */
function hasLetters(text: string, letters: string, from: number): boolean {
  let at = from - 1;
  for (const letter of letters) {
    at = text.indexOf(letter, at + 1);
    if (at === -1) return false;
  }
  return true;
}

/**
 * The files that fit best come first, of equal ones those that were open lately, then the shorter
 * paths. Every word of the query must fit.
 */
export function findFiles(
  query: string,
  files: readonly IndexedFile[],
  recentFiles: readonly string[],
): readonly string[] {
  const wanted = query.trim().toLowerCase().replaceAll('\\', '/');
  const rank = /[*?]/.test(wanted) ? rankGlob(wanted) : rankWords(wanted.split(/\s+/));
  const recent = new Set(recentFiles);
  const best: { readonly path: string; readonly rank: number }[] = [];
  for (const file of files) {
    const fit = rank(file);
    if (fit === undefined) continue;
    const { path } = file;
    const next = { path, rank: fit * STEP + (recent.has(path) ? 0 : path.length) };
    keepBest(best, next, MOST_FILES, (one, other) => one.rank - other.rank);
  }
  return best.map(({ path }) => path);
}

type Rank = (file: IndexedFile) => number | undefined;

function rankWords(words: readonly string[]): Rank {
  return (file) => {
    if (!words.every((word) => hasLetters(file.lower, word, 0))) return undefined;
    return words.reduce((sum, word) => sum + FITS.findIndex((fits) => fits(file, word)), 0);
  };
}

function rankGlob(glob: string): Rank {
  const { full, baseOnly } = globToRegExp(glob);
  return ({ lower }) =>
    full.test(lower) || (baseOnly && full.test(baseName(lower))) ? 0 : undefined;
}
