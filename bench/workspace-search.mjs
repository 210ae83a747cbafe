// Searches and replaces in a workspace of 50,000 files, beside ripgrep alone on the same files.
// Run it with `node bench/workspace-search.mjs`.
import './own-node.mjs';

import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { rgPath } from '@vscode/ripgrep';
import { build } from 'esbuild';

const FILES = 50_000;
const FILES_PER_FOLDER = 250;

const root = mkdtempSync(join(tmpdir(), 'orvane-bench-search-'));
// Runs on the way out even when the benchmark throws. An exit handler cannot wait, hence the
// synchronous removal.
process.on('exit', () => rmSync(root, { recursive: true, force: true }));
Object.assign(process.env, { ORVANE_E2E_TEST: '1', ORVANE_SMOKE_USER_DATA: join(root, 'data') });

/** Every file says "common", one in a hundred says "seldom". */
const tree = join(root, 'tree');
/**
 * 40 lines of 46 characters, so each file has a little over 1.8 KB to search.
 */
const filler = 'export const value = compute(input, options);\n'.repeat(40);
for (let file = 0; file < FILES; file++) {
  const folder = join(tree, `src/part${Math.floor(file / FILES_PER_FOLDER)}`);
  // The first file of each group creates the folder: file 250 opens `part1`. There are 200 folders
  // in all.
  if (file % FILES_PER_FOLDER === 0) mkdirSync(folder, { recursive: true });
  // Files 0, 100, 200 and so on get the rare word, which makes 500 hits.
  const rare = file % 100 === 0 ? 'seldom\n' : '';
  writeFileSync(join(folder, `file${file}.ts`), `// common ${file}\n${filler}${rare}`);
}

const source = (path) => join(import.meta.dirname, '../src', path);
// The ending `.mjs` makes Node read the results as modules, as the temporary folder has no
// package.json to say so.
await build({
  entryPoints: {
    search: source('main/workspaces/search/ripgrep.ts'),
    replace: source('workers/text/replace-all.ts'),
  },
  bundle: true,
  platform: 'node',
  format: 'esm',
  outdir: root,
  outExtension: { '.js': '.mjs' },
  external: ['@vscode/ripgrep'],
});
const load = (name) => import(pathToFileURL(join(root, `${name}.mjs`)));
const { searchWithRipgrep } = await load('search');
const { replaceAll } = await load('replace');

async function milliseconds(run) {
  const times = [];
  for (let round = 0; round < 7; round++) {
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  // Index 3 is the middle of seven rounds; change both together.
  return times.sort((a, b) => a - b)[3];
}

const search = (query) => searchWithRipgrep(rgPath, tree, query, {});
/**
 * The shell is needed for the pipe in `then`. It receives the program's path as `$0`, so spaces in
 * that path do no harm, while `query` becomes part of the command and has to be a plain word. The
 * `.` names the folder, since ripgrep might otherwise read its standard input.
 */
const ripgrep = (query, then = '') =>
  execFileSync('sh', ['-c', `"$0" --json --ignore-case ${query} . ${then}`, rgPath], { cwd: tree });

const found = await milliseconds(() => search('seldom'));
const foundAlone = await milliseconds(() => ripgrep('seldom'));
const first = await milliseconds(() => search('common'));
/**
 * `head` closes the pipe once it has its lines, so that ripgrep too may stop early instead of
 * reading all files.
 */
const firstAlone = await milliseconds(() => ripgrep('common', '| head -n 4000'));
const times = (one, other) => `${(one / other).toFixed(2)} times ripgrep alone`;
console.log(
  `500 hits in ${FILES} files: ${found.toFixed()} ms, ${times(found, foundAlone)} (at most 1.3)`,
);
console.log(
  `the first 2000 hits of a common word: ${first.toFixed()} ms (at most 100), ${times(first, firstAlone)}`,
);

/**
 * Returns a function, so that each round starts a replacement of its own.
 */
const replace = (query, replacement) => () =>
  replaceAll({ folder: tree, query, replacement, options: { isRegex: true } });
/**
 * The group puts the `o` back and a space is added: `seldom` becomes `seldom ` with one space,
 * then two. The pattern therefore still fits, and every round changes the same 500 files. It comes
 * last because it alters the tree that the searches read.
 */
const changing = await milliseconds(replace('seld(.)m', 'seld$1m '));
console.log(
  `a pattern replaced in 500 of the files: ${changing.toFixed()} ms, ${(changing / found).toFixed(1)} times a search`,
);
