/*
 * Checks that a line is followed into the scripts it runs, and that only scripts changed since
 * `before` can be refused.
 */
import { expect, test } from 'vitest';

import { findRefusedScript } from './project-scripts';

const manifest = (scripts: Record<string, unknown>) => JSON.stringify({ scripts });
/**
 * The reason must not be empty, as `findRefusedScript` takes an empty one for none.
 */
const refuse = (command: string) => (/^(?:rm|git push)\b/.test(command) ? 'No.' : undefined);

// In the `npm t` row, `test` runs `a`, and `a` names `test` again: the search must end and still
// find `rm b`.
test.each<[line: string, path: string, now: string, command: string | undefined]>([
  ['npm ci', 'package.json', manifest({ postinstall: 'git push' }), 'git push'],
  ['npm ci', 'package.json', manifest({ 'update-all': 'git push' }), undefined],
  ['npm test', 'package.json', manifest({ test: 'tsc && (rm -rf x)' }), 'rm -rf x'],
  ['npm test', 'package.json', manifest({ test: 'jest --skip "(a|rm x)"' }), undefined],
  ['npm t', 'web/package.json', manifest({ test: 'npm run a', a: 'npm run test; rm b' }), 'rm b'],
  ['npm run build', 'package.json', manifest({ test: 'rm x' }), undefined],
  ['composer test', 'composer.json', manifest({ test: ['phpunit', 'git push'] }), 'git push'],
  ['make', 'Makefile', '.PHONY: all\nX := 1\nall: a b\nb:\n\t-@rm x\nclean:\n\trm y\n', 'rm x'],
  ['npm test', 'package.json', '{', undefined],
])('"%s" with %s: %s', (line, path, now, command) => {
  // An empty `before` holds no scripts, so each one in `now` counts as changed.
  const found = findRefusedScript(line, [{ path, before: '', now }], refuse);
  expect(found?.command).toBe(command);
  expect(findRefusedScript(line, [{ path, before: now, now }], refuse)).toBeUndefined();
});
