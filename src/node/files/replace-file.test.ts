/*
 * Runs `replaceFile` on real files in a fresh temporary folder for each test. Failing writes
 * happen in a child process, because the size limit set by the shell would otherwise hit the test
 * runner as well. Contents and folder listings are then read back from disk, where a leftover
 * draft would show.
 */
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, onTestFinished, test } from 'vitest';

import { replaceFile } from './replace-file';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-replace-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
});

const OLD = 'old\n'.repeat(5000);

/** Writes 400 kB where the system takes 64 kB of a file and then fails, as on a full disk. */
const writeTooMuch = (path: string): string =>
  execFileSync(
    'sh',
    [
      '-c',
      'ulimit -f 128 && exec "$0" "$@"',
      process.execPath,
      '--disable-warning=ExperimentalWarning',
      '--input-type=module',
      '--eval',
      `import { replaceFile } from '#node/files/replace-file';
       await replaceFile(process.argv[1], 'new!'.repeat(100_000)).then(
         () => console.log('written'),
         (error) => console.log(error.code),
       );`,
      path,
    ],
    { cwd: join(import.meta.dirname, '../../..'), encoding: 'utf8' },
  ).trim();

test('a write that fails half-way leaves the old file, and nothing beside it', () => {
  const file = join(folder, 'a.txt');
  writeFileSync(file, OLD);
  expect(writeTooMuch(file)).toBe('EFBIG');
  expect(readFileSync(file, 'utf8')).toBe(OLD);

  // A second link makes `nlink` 2, which sends the write through `overwrite` instead of a draft
  // and a rename.
  linkSync(file, join(folder, 'same.txt'));
  expect(writeTooMuch(file)).toBe('EFBIG');
  expect(readFileSync(file, 'utf8')).toBe(OLD);

  // Without an old file the draft is made for a missing path, and has to go as well.
  expect(writeTooMuch(join(folder, 'new.txt'))).toBe('EFBIG');
  expect(readdirSync(folder).sort()).toEqual(['a.txt', 'same.txt']);
});

test('keeps the rights of a file and the links that lead to it', async () => {
  mkdirSync(join(folder, 'real'));
  const file = join(folder, 'real/run.sh');
  writeFileSync(file, OLD);
  chmodSync(file, 0o750);
  symlinkSync('real/run.sh', join(folder, 'soft'));
  await replaceFile(join(folder, 'soft'), 'first');
  expect([readFileSync(file, 'utf8'), statSync(file).mode & 0o777]).toEqual(['first', 0o750]);

  // A rename would leave "hard" with the old contents. The file grows from 5 bytes to 18 and
  // shrinks to 5 again, where a missing truncate would leave the tail of the longer text.
  linkSync(file, join(folder, 'hard'));
  for (const text of ['longer than before', 'short']) {
    await replaceFile(file, text);
    expect(readFileSync(join(folder, 'hard'), 'utf8')).toBe(text);
  }
  expect(readdirSync(join(folder, 'real'))).toEqual(['run.sh']);
});
