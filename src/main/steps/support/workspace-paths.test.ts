/*
 * Runs the lookups of attachments, PDFs and toolchain folders on real files. The temporary folder
 * is filled once, while the module loads, and removed after the last test. The tests only read
 * from it, so they can share it in any order.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, expect, it } from 'vitest';

import { NonRetryableError } from '#shared/errors';

import { attachedPdfs, resolveAttachmentPaths } from './attachments';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { resolveStepToolchainPaths } from './toolchain-paths';

const folder = mkdtempSync(join(tmpdir(), 'orvane-test-'));
const workspaceDir = join(folder, 'workspace');
mkdirSync(join(workspaceDir, 'attachments'), { recursive: true });
// The last name lands beside the workspace, as out in the temporary folder. So '../out' is refused
// below although that file exists.
for (const name of [
  'a.txt',
  'b.txt',
  'Bill, final.txt',
  'attachments/notes.txt',
  'attachments/Scan.PDF',
  '../out',
]) {
  writeFileSync(join(workspaceDir, name), '');
}
afterAll(() => rmSync(folder, { recursive: true }));

// Repeats stay, in the order given. A comma doesn't split a text that names a file as a whole, and
// JSON entries without a text for their path yield nothing.
it.each([
  ['a.txt, b.txt\n\na.txt', ['a.txt', 'b.txt', 'a.txt']],
  ['Bill, final.txt', ['Bill, final.txt']],
  ['["b.txt", {"path": null, "filePath": "a.txt"}, {"path": 5}, 7]', ['b.txt', 'a.txt']],
  ['[]', []],
  ['', []],
])('finds the files of %j', (text, names) => {
  expect(resolveAttachmentPaths({ workspaceDir }, text)).toEqual(
    names.map((name) => join(workspaceDir, name)),
  );
});

// One bad name fails the whole list, and a folder such as attachments doesn't count as a file.
it.each(['a.txt, missing.txt', '[a.txt', '../out', 'attachments'])(
  'fails when %j names what is no file',
  (text) => {
    expect(() => resolveAttachmentPaths({ workspaceDir }, text)).toThrow('There is no file');
  },
);

it('finds no files without a workspace', () => {
  expect(resolveAttachmentPaths({ workspaceDir: '' }, '')).toEqual([]);
  expect(() => resolveAttachmentPaths({ workspaceDir: '' }, 'package.json')).toThrow();
  expect(attachedPdfs('')).toEqual([]);
});

it('finds the PDFs that came with the prompt', () => {
  expect(attachedPdfs(workspaceDir)).toEqual(['attachments/Scan.PDF']);
  expect(attachedPdfs(folder)).toEqual([]);
});

it('takes toolchain folders that exist', () => {
  // The template gives the folder's path with a space on both sides, which must be gone from the
  // result.
  const run = sampleContext({ folder });
  expect(resolveStepToolchainPaths({ nodePath: ' {{ results.folder }} ' }, run)).toEqual({
    nodePath: folder,
    pythonPath: '',
    javaPath: '',
  });
  const relative = () => resolveStepToolchainPaths({ javaPath: 'src' }, run);
  expect(relative).toThrow(NonRetryableError);
  expect(relative).toThrow('Native toolchain folder does not exist or is not absolute: src');
});
