import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, it, onTestFinished } from 'vitest';

import { dependencyRestoreCommand } from './dependency-restore';

it.each([
  ['', undefined],
  ['pom.xml', undefined],
  ['package.json', 'npm install'],
  ['package.json package-lock.json', 'npm ci'],
  ['package.json bun.lock', 'bun install'],
  ['package.json pnpm-lock.yaml yarn.lock', 'pnpm install'],
  ['package.json node_modules go.mod', undefined],
  ['go.mod', 'go mod download'],
  ['go.mod vendor', undefined],
  ['Cargo.toml', 'cargo fetch'],
])('a folder with "%s" is restored with %j', (names, command) => {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-restore-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const name of names.split(' ').filter(Boolean)) writeFileSync(join(folder, name), '');
  expect(dependencyRestoreCommand(folder)).toBe(command);
});
