/*
 * Checks path resolution against a real temporary folder, because links can only be followed on
 * disk. The folder "root" is the allowed one and "outside" lies beside it as the place that links
 * try to reach. Refusals by text alone come first, then those that need links, which the tests
 * create as they go in the shared root.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, describe, expect, it } from 'vitest';

import { nearestExistingAncestor, PathSecurityError, resolveWithin } from './path-guard';

const posix = process.platform !== 'win32';
let base: string;
let root: string;

beforeAll(() => {
  base = mkdtempSync(join(tmpdir(), 'orvane-path-guard-'));
  root = join(base, 'root');
  mkdirSync(join(root, 'a'), { recursive: true });
  mkdirSync(join(base, 'outside'));
});
afterAll(() => rmSync(base, { recursive: true }));

it.each([
  ['', ''],
  ['a/../x', 'x'],
  ['a\\b//c', 'a/b/c'],
  ['new/folder/file', 'new/folder/file'],
])('resolves "%s"', (target, path) => {
  expect(resolveWithin(root, target)).toBe(join(root, path));
  // The absolute form of a path inside the folder gives the same answer as the relative one.
  expect(resolveWithin(root, join(root, path))).toBe(join(root, path));
});

// The forms added for posix are native absolute paths on Windows, so there they would not be
// refused as those of another system.
it.each<[string, RegExp]>([
  ['../x', /escapes the allowed root/],
  ['a/../../x', /escapes the allowed root/],
  ['..cache', /escapes the allowed root/],
  ['C:notes', /drive-relative/],
  ...(posix
    ? ([
        ['/etc/passwd', /escapes the allowed root/],
        ['C:\\x', /another operating system/],
        ['C:/x', /another operating system/],
        ['\\x', /another operating system/],
        ['\\\\server\\share', /another operating system/],
      ] satisfies [string, RegExp][])
    : []),
])('refuses "%s"', (target, reason) => {
  expect(() => resolveWithin(root, target)).toThrow(PathSecurityError);
  expect(() => resolveWithin(root, target)).toThrow(reason);
});

describe.runIf(posix)('with links', () => {
  // A relative target counts from the folder that holds the link, here the root.
  const link = (name: string, target: string) => symlinkSync(target, join(root, name));
  const viaLink = /resolves via symlink/;

  it('refuses a way out, whether or not its end exists', () => {
    link('out', '../outside');
    link('created-by-a-write', join(base, 'outside/new-file'));
    link('by-two-links', 'created-by-a-write');
    // By its text this stays in the root. Followed, "out" leads to base/outside and ".." from
    // there to base, so the file would be base/new-file.
    link('up-from-outside', 'out/../new-file');
    link('below-a-missing-folder', join(base, 'outside/missing/new-file'));
    for (const target of [
      'out',
      'out/new-file',
      'created-by-a-write',
      'by-two-links',
      'up-from-outside',
      'below-a-missing-folder',
    ]) {
      expect(() => resolveWithin(root, target), target).toThrow(viaLink);
    }
  });

  it('accepts links that stay inside, and a folder that is a link itself', () => {
    link('in', 'a');
    link('soon', 'a/new-file');
    // Both the folder and the path are followed before they are compared, so they meet at the same
    // real place. The answer still keeps the alias as it was written.
    symlinkSync(root, join(base, 'alias'));
    for (const folder of [root, join(base, 'alias')]) {
      expect(resolveWithin(folder, 'in/file')).toBe(join(folder, 'in/file'));
      expect(resolveWithin(folder, 'soon')).toBe(join(folder, 'soon'));
    }
  });

  it('comes to an end on links that lead in a circle', () => {
    // Each step puts "circle" back in front of "file". After 101 links the walk stops with names
    // left over and answers with the path as given, which lies inside.
    link('circle', 'circle');
    expect(resolveWithin(root, 'circle/file')).toBe(join(root, 'circle/file'));
  });
});

it('finds the nearest folder that exists', () => {
  expect(nearestExistingAncestor(join(root, 'a/b/c'))).toBe(join(root, 'a'));
});
