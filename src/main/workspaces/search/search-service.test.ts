/*
 * Checks search and replacement on real files in a task's workspace. Before each test the same
 * small set of files is written, with several encodings, line ends and awkward contents. Searches
 * run through the service and also directly in the text worker, and both must give the same
 * answer. Replacements run through the service, and the tests then read the bytes back from disk.
 */
import { execSync } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { beforeEach, expect, it, test } from 'vitest';

import type { WorkspaceSearchOptions } from '#shared/worker-calls/text';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskWorkspaceDir } from '../../tasks/task-workspace';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { searchService } from './search-service';
import { workOnTexts } from './text-thread';

const folder = useTemporaryDatabase();
const TASK = 'TK1';

/**
 * Strings are written as UTF-8, Buffers as they are. The 40 letters before "!" in slow.txt make a
 * pattern like (a+)+$ backtrack endlessly. The zero byte in data.json marks it as binary, so no
 * search below expects it.
 */
const FILES: Record<string, Buffer | string> = {
  'src/a.ts': 'const foo = 1;\r\nfoo(foo); // Foo\r\n\r\nfood  \r\n',
  'src/lib/b.ts': 'größe = "foo"; foo\n',
  'latin.txt': Buffer.from('Größe foo\nfoo', 'latin1'),
  'wide.txt': Buffer.from('\ufefföl foo\n', 'utf16le'),
  'marked.txt': '\ufefffoo\n',
  'long.js': `foo${'x'.repeat(2000)}foo\n`,
  'slow.txt': `${'a'.repeat(40)}! foo\n`,
  'node_modules/c.ts': 'foo',
  'data.json': 'fo\0o foo',
};

const read = (path: string) => readFileSync(join(taskWorkspaceDir(TASK), path));

useWorkerPrograms(folder, { text: './text/entry.ts' });

// Replacements change these files, so each test starts by writing them again.
beforeEach(() => {
  for (const [path, content] of Object.entries(FILES)) {
    const file = join(taskWorkspaceDir(TASK), path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, content);
  }
});

// Each row holds a query, its options and the expected hits as "path:line start-end". Positions
// count characters without a byte order mark: in marked.txt "foo" starts at 0. The row '^$' needs
// a line that holds only CRLF to count as empty, and '-foo' must be taken as a text and not as an
// option of ripgrep.
it.each<[query: string, options: WorkspaceSearchOptions, lines: string[]]>([
  ['foo(foo)', {}, ['src/a.ts:2 0-8']],
  [
    'FOO',
    { include: '*.ts' },
    ['src/a.ts:1 6-9', 'src/a.ts:2 0-3 4-7 13-16', 'src/a.ts:4 0-3', 'src/lib/b.ts:1 9-12 15-18'],
  ],
  [
    'foo',
    { include: 'src/*.ts', caseSensitive: true, wholeWord: true },
    ['src/a.ts:1 6-9', 'src/a.ts:2 0-3 4-7'],
  ],
  [
    'foo',
    { exclude: 'src/**, slow.txt,marked.txt', include: '' },
    ['latin.txt:1 6-9', 'latin.txt:2 0-3', 'long.js:1 0-3', 'wide.txt:1 3-6'],
  ],
  ['^fo+$', { isRegex: true }, ['latin.txt:2 0-3', 'marked.txt:1 0-3']],
  ['größe', { wholeWord: true, include: 'src/**' }, ['src/lib/b.ts:1 0-5']],
  ['^$', { isRegex: true }, ['src/a.ts:3 0-0']],
  ['-foo', {}, []],
])('finds %s with %j', async (query, options, lines) => {
  // Sorting makes the comparison independent of the order in which files are searched.
  const show = (hits: Awaited<ReturnType<typeof searchService.search>>) =>
    hits
      .map(({ path, line, matches }) =>
        [`${path}:${line}`, ...matches.map(({ start, end }) => `${start}-${end}`)].join(' '),
      )
      .sort();
  expect(show(await searchService.search(TASK, query, options))).toEqual(lines);
  // The same query goes straight to the worker, which the service uses only when ripgrep is absent
  // or fails. Results must not depend on which of the two searched.
  expect(
    show(await workOnTexts('search', { folder: taskWorkspaceDir(TASK), query, options })),
  ).toEqual(lines);
});

/**
 * Kept in the order of a plain sort(), capitals before small letters, because the sorted results
 * are compared with it directly.
 */
const CODE = ['.env.production', '.github/ci.yml', 'Makefile', 'a/main.cc', 'src/build/rules.mts'];

// The rules ignore every "build" folder but the two that are named again. So lib/build/a.js counts
// as code only in the second case, and goes before the last entry to keep the list sorted.
test.each([
  ['without a repository', '', CODE],
  [
    'where git ignores some',
    'build/\n!/src/build/\n!/lib/build/\n*.log\n',
    [...CODE.slice(0, -1), 'lib/build/a.js', ...CODE.slice(-1)],
  ],
])('searches and replaces in the same files, %s', async (_case, rules, files) => {
  const root = taskWorkspaceDir(TASK);
  rmSync(root, { recursive: true });
  // Files that hold the needle but lie where no search should look. Only lib/build/a.js moves to
  // the expected ones, when the rules of git name it.
  const others = [
    'build/a.js',
    'lib/build/a.js',
    '.git2/a.txt',
    '.vscode/a.json',
    'vendor/a.go',
    'a/sub/.git',
  ];
  for (const path of [...CODE, ...others, 'a/node_modules/a.js']) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), 'a needle and a needle');
  }
  if (rules) execSync('git init -q', { cwd: root });
  if (rules) writeFileSync(join(root, '.gitignore'), rules);
  const pathsOf = (found: readonly { readonly path: string }[]) =>
    found.map(({ path }) => path).sort();
  expect(pathsOf(await searchService.search(TASK, 'needle', {}))).toEqual(files);
  const byWalking = { folder: root, query: 'needle', options: {} };
  expect(pathsOf(await workOnTexts('search', byWalking))).toEqual(files);
  // This file matches *.log, so neither the next search nor the replacement may touch it.
  if (rules) writeFileSync(join(root, 'own.log'), 'a needle');
  expect(pathsOf(await searchService.search(TASK, 'needle', {}))).toEqual(files);
  // Each file holds the needle twice, and excluding "a" takes out a/main.cc: 2 * (5 - 1) = 8
  // without a repository, 2 * (6 - 1) = 10 with one.
  expect(await searchService.replaceAll(TASK, 'needle', 'pin', { exclude: 'a' })).toEqual({
    occurrences: 2 * (files.length - 1),
    modifiedFiles: files.filter((path) => path !== 'a/main.cc'),
    skippedFiles: [],
  });
});

// When the list of tool folders is not whole, globsOfTools leaves out further folders by name
// alone, unless the folder holds a .git. The repository here must keep src/build in the search,
// while "out" is passed over because git ignores it.
test('a search looks into code in "build" in very large repositories, too', async () => {
  const root = taskWorkspaceDir(TASK);
  execSync('git init -q', { cwd: root });
  for (let number = 0; number < 10_001; number++) {
    mkdirSync(join(root, `many/${number}`), { recursive: true });
  }
  const places = ['src/build/deep.ts', 'out/made.ts'];
  for (const place of places) {
    mkdirSync(dirname(join(root, place)), { recursive: true });
    writeFileSync(join(root, place), 'thimble');
  }
  writeFileSync(join(root, '.gitignore'), 'out/');
  // The array must also match in length, so a hit in out/made.ts would fail here.
  expect(await searchService.search(TASK, 'thimble', {})).toMatchObject([{ path: places[0] }]);
  rmSync(join(root, 'many'), { recursive: true });
});

test('a trial tells what would change, and changes nothing', async () => {
  const trial = { include: 'src/a.ts', isTrial: true };
  // Case is ignored: one match in the first line, three in the second and one in "food" make five.
  expect(await searchService.replaceAll(TASK, 'foo', 'bar', trial)).toEqual({
    occurrences: 5,
    modifiedFiles: ['src/a.ts'],
    skippedFiles: [],
  });
  expect(read('src/a.ts').toString()).toContain('foo');
});

// Encodings, byte order marks and line ends must survive. "Foo" stays because case counts, and
// "food" becomes "bärd" because whole words are not asked for.
test('a replacement changes what was found and no other byte', async () => {
  const { modifiedFiles, skippedFiles } = await searchService.replaceAll(TASK, 'foo', 'bär', {
    caseSensitive: true,
    exclude: 'long.js',
  });
  expect(skippedFiles).toEqual([]);
  expect([...modifiedFiles].sort()).toEqual(
    ['latin.txt', 'marked.txt', 'slow.txt', 'src/a.ts', 'src/lib/b.ts', 'wide.txt'].sort(),
  );
  expect(read('latin.txt')).toEqual(Buffer.from('Größe bär\nbär', 'latin1'));
  expect(read('wide.txt')).toEqual(Buffer.from('\ufefföl bär\n', 'utf16le'));
  expect(read('marked.txt').toString()).toBe('\ufeffbär\n');
  expect(read('src/a.ts').toString()).toBe('const bär = 1;\r\nbär(bär); // Foo\r\n\r\nbärd  \r\n');
});

test('a text is replaced by the very text that was entered', async () => {
  // In a JavaScript replacement string $$, $' and $& have meanings of their own. Without isRegex
  // they must arrive in the file unchanged.
  await searchService.replaceAll(TASK, 'foo = 1', "$$x = $'5$&'", { include: 'src/a.ts' });
  expect(read('src/a.ts').toString()).toContain("const $$x = $'5$&';");
});

test('patterns use their groups and see one line at a time', async () => {
  const all = { isRegex: true, include: 'src/a.ts' };
  // $1 is the group and $& the whole match, so "foo" becomes "f" + "f" + "foo", and "Foo" becomes
  // "FFFoo".
  await searchService.replaceAll(TASK, '(f)oo', '$1$1$&', all);
  // Over the whole text, \s+ would swallow line breaks and the blank line too. Line by line, only
  // the two spaces after the last word go.
  await searchService.replaceAll(TASK, '\\s+$', '', all);
  expect(read('src/a.ts').toString()).toBe(
    'const fffoo = 1;\r\nfffoo(fffoo); // FFFoo\r\n\r\nfffood\r\n',
  );
});

test('what cannot be replaced stays as it is, and is told', async () => {
  // Latin-1 has no arrow, and the nested repetition runs too long on slow.txt. Both are reported,
  // and marked.txt is still changed.
  const { skippedFiles } = await searchService.replaceAll(TASK, 'foo|(a+)+$', '→', {
    isRegex: true,
    include: '*.txt',
  });
  expect(skippedFiles).toEqual([
    { path: 'latin.txt', reason: "The file's encoding, latin1, lacks letters of the new text." },
    { path: 'slow.txt', reason: 'The pattern takes too long on this file.' },
  ]);
  expect(read('latin.txt')).toEqual(FILES['latin.txt']);
  expect(read('marked.txt').toString()).toBe('\ufeff→\n');
});
