/*
 * Checks the repository summary against small folders written to the disk for each case. The
 * helper writes the given files into a temporary workspace, has it removed when the test ends and
 * returns the promise of the summary.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { summarize } from './summarize';

const summaryOf = (files: Record<string, string>) => {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-summary-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), text);
  }
  // A signal made from no others never aborts.
  return summarize(folder, AbortSignal.any([]));
};

test('a repository is described by its manifest', async () => {
  const manifest = {
    scripts: { build: 'tsc', test: '' },
    dependencies: { express: '1', b: '1' },
    devDependencies: { b: '1', c: '1' },
  };
  // The manifest parses, so "flask" must not show up. Four files count, as the one below
  // "node_modules" is skipped.
  const files = {
    'package.json': JSON.stringify(manifest),
    'requirements.txt': 'flask',
    'src/index.ts': '',
    'server.js': '',
    'node_modules/a/index.js': '',
  };
  expect(await summaryOf(files)).toEqual({
    framework: 'Express',
    language: 'TypeScript/JavaScript',
    entryPoints: ['src/index.ts', 'server.js'],
    dependencies: ['express', 'b', 'c'],
    buildCommands: ['build', 'test'],
    fileCount: 4,
  });
});

// In turn: a broken manifest gives way to the requirements, where comment lines stay; a framework
// without a known language is "Unknown" unless there is a manifest; and "h", eight folders down,
// is still read while "i" below it is not.
test.each<[files: Record<string, string>, summary: object]>([
  [
    { 'package.json': '{', 'requirements.txt': 'flask==2.0\nrequests>=2\n\n# tools\n' },
    { dependencies: ['flask', 'requests', '# tools'], buildCommands: [], language: 'Python' },
  ],
  [{ 'go.mod': '' }, { language: 'Unknown', framework: 'Go' }],
  [
    { 'go.mod': '', 'package.json': '{}' },
    { language: 'JavaScript', dependencies: [] },
  ],
  [{ 'a/b/c/d/e/f/g/h/in': '', 'a/b/c/d/e/f/g/h/i/out': '' }, { fileCount: 1 }],
])('%j', async (files, summary) => expect(await summaryOf(files)).toMatchObject(summary));
