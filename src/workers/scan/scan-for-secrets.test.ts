import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { expect, it, onTestFinished } from 'vitest';

import { scanForSecrets } from './scan-for-secrets';

const SECRET = 'password: "abcdefghijkl"';

it.each([
  ['a.yml', SECRET, true],
  ['a.yml', 'password: "abcdefghijk"', false],
  ['a.json', '{ "password": "abcdefghijkl" }', false],
  ['run.sh', 'set -e\nexport MY_SECRET=abcdefghijk12', true],
  ['notes.txt', 'export MY_SECRET=abcdefghijk12', false],
  ['.env', 'TOKEN = abcdefghijklm', true],
  ['.env.local', 'TOKEN = abcdefghijklm', false],
  ['main.py', 'monkey = abcdefghijklm', true],
  ['main.py', '  monkey = abcdefghijklm', false],
  ['1/2/3/4/5/6/a.ts', SECRET, true],
  ['1/2/3/4/5/6/7/a.ts', SECRET, false],
  ['node_modules/a.ts', SECRET, false],
  ['dist/a.ts', SECRET, true],
])('in %s, %j is a finding: %j', (path, text, isFound) => {
  const root = mkdtempSync(join(tmpdir(), 'orvane-secrets-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
  expect(scanForSecrets(root)).toEqual(isFound ? [path] : []);
});
