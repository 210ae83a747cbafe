import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { expect, it, onTestFinished } from 'vitest';

import { scanForSecrets } from './scan-for-secrets';

const SECRET = 'password: "abcdefghijkl"';

it.each([
  ['a.yml', SECRET, true],
  ['a.yml', 'password: "abcdefghijk"', false],
  ['settings.json', '{ "dbPassword": "Tr0ub4dor&3" }', true],
  ['de.json', '{ "password": "Benutzerkennwort", "token": "{{ token1234 }}" }', false],
  ['compose.yml', '  POSTGRES_PASSWORD: hunter2hunter2', true],
  ['compose.yml', '  - DB_PASSWORD=hunter2hunter2', true],
  ['compose.yml', '  POSTGRES_PASSWORD: ${DB_PASSWORD_1}\n  KEY: /run/secrets/db1', false],
  ['app.properties', 'db.password=hunter2hunter2', true],
  ['de.properties', 'label.password=Passwort mit 8 Zeichen', false],
  ['server.key', `-----BEGIN PRIVATE KEY-----\n${'MIIE'.repeat(9)}`, true],
  ['read.ts', "if (text.includes('-----BEGIN PRIVATE KEY-----')) return;", false],
  ['main.tf', `id = "AKIA${'ABCD2345'.repeat(2)}"`, true],
  ['ci.yml', `run: curl -H ghp_${'a1B2c3'.repeat(6)}`, true],
  ['db.ts', "connect('postgres://shop:hunter2@db/shop')", true],
  ['db.ts', "connect('postgres://user:password@host') // `redis://${user}:${key}@host`", false],
  ['run.sh', 'set -e\nexport MY_SECRET=abcdefghijk12', true],
  ['notes.txt', 'export MY_SECRET=abcdefghijk12', false],
  ['.env', 'TOKEN = abcdefghijklm', true],
  ['.env.production', 'TOKEN = abcdefghijklm', true],
  ['.env.example', 'TOKEN = abcdefghijklm', false],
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
