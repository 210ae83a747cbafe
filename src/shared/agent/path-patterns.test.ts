/*
 * Checks path patterns in three tables or cases: whether a pattern covers a path, whether a folder
 * is worth searching for covered paths, and whether a folder is the whole subject of a pattern.
 */
import { expect, test } from 'vitest';

import { globLikeMatch, isFolderOfPattern, mayHoldCovered } from './path-patterns';

test.each([
  ['.ENV', '.env', true],
  ['apps/web/.env.production', '.env.*', true],
  ['server.pem', '*.pem', true],
  ['certs/server.pem', '*.pem', true],
  ['certs/server.crt', '*.crt', false],
  ['server.crt', '**/*.crt', true],
  ['src/deep/er/a.ts', 'src/**/a.ts', true],
  ['src/data.ts', 'src/**/a.ts', false],
  ['private/a/b', 'private/', true],
  ['private', 'private', true],
  ['private/a', 'private', true],
  ['privateer', 'private', false],
  ['certs\\a\\server.pem', './certs/**.pem', true],
  ['secrets/a/b', 'secrets/**', true],
  ['secrets', 'secrets/**', false],
  ['a+b{c,d}', 'a+b{c,d}', true],
  ['aab', 'a+b', false],
])('"%s" against "%s": %s', (path, pattern, covered) => {
  expect(globLikeMatch(path, pattern)).toBe(covered);
});

test.each([
  ['.git', '.git/**', true],
  ['src', 'a.env', false],
  ['config', 'config/.env', true],
  ['config/deep', 'config/.env', false],
  ['con', 'con*/*.key', true],
  ['anything/at/all', '**/*.key', true],
  ['src/lib', 'src/**/x', true],
  ['lib', 'src/**/x', false],
  ['backend', '.env', true],
  ['backend/node_modules', '.env', false],
  ['vendor', 'vendor/keys/**', true],
])('something in "%s" may be covered by "%s": %s', (folder, pattern, may) => {
  expect(mayHoldCovered(folder, [pattern])).toBe(may);
});

test('the folder of a pattern is known by its name', () => {
  expect(isFolderOfPattern('.Git', ['.env', '.git/**'])).toBe(true);
  expect(isFolderOfPattern('.git/hooks', ['.git/**'])).toBe(false);
  // A bare `**` has no folder name before a slash, so it yields nothing to compare.
  expect(isFolderOfPattern('', ['**'])).toBe(false);
});
