/*
 * Runs the move to the trash against real folders, on Linux only. Each test gets a fresh data
 * folder through XDG_DATA_HOME, so the home trash is a throwaway one beside the files to be moved.
 * The last test leaves that folder for a second disk, and therefore has to tidy up after itself.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';

import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { moveToFreedesktopTrash } from './freedesktop-trash';

const otherDisk = '/dev/shm';
/**
 * The check for existence comes first because statSync throws on a missing path. With equal device
 * numbers the home trash would be used, and the test of the other disk would prove nothing.
 */
const hasOtherDisk = existsSync(otherDisk) && statSync(otherDisk).dev !== statSync(tmpdir()).dev;

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'orvane-trash-'));
  vi.stubEnv('XDG_DATA_HOME', home);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
});

/**
 * Writes the path as the content too, and returns it so that calls can be nested.
 */
function create(path: string): string {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, path);
  return path;
}

describe.runIf(process.platform === 'linux')('the trash of Linux desktops', () => {
  it('keeps files of one name apart and records where each came from', async () => {
    // The percent sign and the dash test the encoding: "50% – plan.txt" is recorded as
    // "50%25%20%E2%80%93%20plan.txt". The second file finds its name taken and gets the number 2
    // before its ending.
    const paths = [create(join(home, 'a/50% – plan.txt')), create(join(home, 'b/50% – plan.txt'))];
    for (const path of paths) await moveToFreedesktopTrash(path);

    expect(paths.some((path) => existsSync(path))).toBe(false);
    const trash = join(home, 'Trash');
    expect(readdirSync(join(trash, 'files')).sort()).toEqual([
      '50% – plan 2.txt',
      '50% – plan.txt',
    ]);
    const record = readFileSync(join(trash, 'info/50% – plan 2.txt.trashinfo'), 'utf8');
    expect(record).toMatch(
      /^\[Trash Info\]\nPath=\/.*\nDeletionDate=\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\n$/,
    );
    expect(decodeURIComponent(/Path=(.*)/.exec(record)![1]!)).toBe(paths[1]);
  });

  // The trash lies inside the folder being moved, so the rename fails after the record was
  // written, and the record must go again.
  it('leaves no record of a file that could not be moved', async () => {
    // A folder cannot move into itself.
    await expect(moveToFreedesktopTrash(home)).rejects.toThrow();
    expect(readdirSync(join(home, 'Trash/info'))).toEqual([]);
  });

  it.runIf(hasOtherDisk)('uses the trash of the disk that a file lies on', async () => {
    const folder = mkdtempSync(join(otherDisk, 'orvane-trash-'));
    const trash = join(otherDisk, `.Trash-${userInfo().uid}`);
    const hadTrash = existsSync(trash);
    // Borrowing the random name of the folder avoids a clash in a trash that may already hold
    // files, so no number is added and the cleanup hits only this file.
    const name = `${folder.split('/').at(-1)}.txt`;
    try {
      await moveToFreedesktopTrash(create(join(folder, name)));
      expect(existsSync(join(trash, 'files', name))).toBe(true);
      const record = readFileSync(join(trash, 'info', `${name}.trashinfo`), 'utf8');
      // On another disk the path is recorded from the top of that disk, without a leading slash.
      expect(record).toContain(`Path=${folder.slice(otherDisk.length + 1)}/${name}\n`);
    } finally {
      rmSync(folder, { recursive: true });
      // A trash that was there before belongs to the user: only the two files of this test are
      // taken out.
      if (!hadTrash) rmSync(trash, { recursive: true, force: true });
      else
        for (const file of [`files/${name}`, `info/${name}.trashinfo`])
          rmSync(join(trash, file), { force: true });
    }
  });
});
