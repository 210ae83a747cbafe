/*
 * Checks the palette's entries together with the file search beneath them, on real indexes built
 * by `toIndex` and without any component.
 */
import { findFiles, toIndex } from './find-files';
import { paletteEntries, paletteIcon } from './palette-entries';

const files = toIndex(['package.json', 'config/app.json', 'config/dev/app.json', 'docs/Read.md']);
const many = toIndex(Array.from({ length: 300 }, (_, index) => `src/file-${index}.ts`));

// Entries carry the path in its own case, though the search ignores case. A glob without a slash
// fits names in all folders, one with a slash only the folder it names.
it.each([
  ['*.json', ['package.json', 'config/app.json', 'config/dev/app.json']],
  ['config/*.json', ['config/app.json']],
  ['READ', ['docs/Read.md']],
  ['dev/', ['config/dev/app.json']],
  ['nothing', []],
])('%s finds the files %j', (query, paths) => {
  expect(paletteEntries(query, files, []).map(({ desc }) => desc)).toEqual(paths);
});

it('puts first what was most likely meant, and what was open lately among equals', () => {
  const paths = [
    'cart/old/notes.md',
    'src/a/cart.ts',
    'src/b/cart.ts',
    'src/cartoon.ts',
    'src/shopping-cart.ts',
    'src/uncarted.ts',
    'src/c-a/r-t.ts',
  ];
  // The two `cart.ts` files fit equally well, but the recent one ranks 10,000 and the other 10,000
  // plus its 13 letters.
  const expected = [2, 1, 3, 4, 0, 5, 6].map((index) => paths[index]);
  expect(findFiles('cart', toIndex(paths), ['src/b/cart.ts'])).toEqual(expected);
  expect(findFiles('cart b', toIndex(paths), [])).toEqual(['src/b/cart.ts']);
  // Sorting puts `n10.md` before `n2.md`, and the shorter path then wins.
  expect(findFiles('n', toIndex(['n2.md', 'n10.md', 'n1.md']), [])).toEqual([
    'n1.md',
    'n2.md',
    'n10.md',
  ]);
  expect(findFiles('shca', toIndex(paths), [])).toEqual(['src/shopping-cart.ts']);
});

it('shows no more files than somebody would look through', () => {
  const found = paletteEntries('file', many, []);
  // Shorter paths come first: 10 with one digit, 90 with two, then 100 to 199 fill the 200.
  expect([found.length, found[199]?.desc]).toEqual([200, 'src/file-199.ts']);
});

it('offers commands behind a ">", and recent files before anything is typed', () => {
  expect(paletteEntries(' >', files, [])).toHaveLength(9);
  expect(paletteEntries('> TERM', files, []).map(({ label }) => label)).toEqual([
    'Toggle Terminal',
  ]);
  // Recent files follow the fixed entries, so the last one is the file.
  const recent = paletteEntries('  ', files, ['docs/Read.md']).at(-1);
  expect(recent).toMatchObject({ label: 'Read.md', shortcut: 'recently opened' });
  expect(recent && paletteIcon(recent)).toBe('file-text');
});
