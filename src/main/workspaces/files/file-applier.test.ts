/*
 * Runs edits through applyEdits in real folders and checks what they leave behind: the files on
 * disk, the changes returned and, for single edits, the task's history. Since applyEdits turns the
 * failure of an edit into a warning and goes on, the tests collect the warnings and compare them
 * too.
 */
import { chmodSync, statSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { fileChangeRepo } from '../../database/repos/file-change-repo';
import { contentsOf, useToolWorkspaces, type Files } from '../../agents/tools/workspace.fixture';
import { applyEdits, type FileEdit } from './file-applier';

const workspaces = useToolWorkspaces();
/**
 * The action is "create" even where a file exists already, as every action but "delete" takes the
 * same path.
 */
const write = (path: string, contents: string): FileEdit => ({ path, contents, action: 'create' });
const remove = (path: string): FileEdit => ({ path, contents: '', action: 'delete' });

// A null for "after" means that the edit changes nothing: the files stay as in "before", and no
// change is returned or recorded. The first row expects "Ã©" because "é" is written as the UTF-8
// bytes 0xC3 and 0xA9, here compared as one character per byte.
test.each<[name: string, before: Files, edit: FileEdit, after: Files | null]>([
  ['a new file in new folders', {}, write('a/b/c.txt', 'é\r\n'), { 'a/b/c.txt': 'Ã©\r\n' }],
  ['a file over a file', { a: '1' }, write('a', '2'), { a: '2' }],
  ['a file over a folder', { 'a/b': '1' }, write('a', '2'), { a: '2' }],
  ['a file below a file', { a: '1' }, write('a/b/c.txt', '2'), { 'a/b/c.txt': '2' }],
  ['the same contents', { a: '1' }, write('a', '1'), null],
  ['an empty file', {}, write('a', ''), { a: '' }],
  ['a folder that goes', { 'a/b': '1', c: '2' }, remove('a'), { c: '2' }],
  ['a file that is gone already', { c: '2' }, remove('a/b'), null],
])('applies %s', async (_name, before, edit, after) => {
  const root = workspaces.create(before);
  const warnings: string[] = [];
  const changes = await applyEdits('TK1', root, [edit], (message) => warnings.push(message));
  expect(warnings).toEqual([]);
  expect(contentsOf(root)).toEqual(after ?? before);
  expect(changes).toHaveLength(after ? 1 : 0);
  expect(fileChangeRepo.listByTask('TK1').map(({ file }) => file)).toEqual(
    after ? [edit.path] : [],
  );
});

test('an edit that fails stops no other, and each sees what the one before left', async () => {
  const root = workspaces.create({ 'run.sh': 'old' });
  chmodSync(join(root, 'run.sh'), 0o755);
  const warnings: string[] = [];
  // The middle edit leads out of the workspace, so it fails between two good ones.
  const edits = [write('run.sh', '1'), write('../out', 'x'), write('run.sh', '2')];
  const changes = await applyEdits('TK1', root, edits, (message) => warnings.push(message));
  expect(warnings).toEqual([expect.stringContaining('Skipped file edit "../out": ')]);
  expect(changes).toHaveLength(2);
  // The second write hashes the file anew, so it starts from "1" and not from "old".
  expect(changes[1]?.beforeHash).toBe(changes[0]?.afterHash);
  expect(statSync(join(root, 'run.sh')).mode & 0o777).toBe(0o755);
});

test('nothing takes the workspace or what is protected along', async () => {
  const root = workspaces.create({
    '.env': 'SECRET=1',
    '.git/config': 'x',
    'project/.git/config': 'x',
    'sub/certs/a.key': 'k',
    'sub/b': 'b',
  });
  // Through this link "link/config" means ".git/config", which only following links brings to
  // light.
  symlinkSync('.git', join(root, 'link'));
  const before = contentsOf(root);
  const warnings: string[] = [];
  const edits = [
    ...['.', '', '.git', 'sub', 'sub/certs', './sub/../.git', 'link/config'].flatMap((path) => [
      remove(path),
      write(path, 'gone'),
    ]),
    write('.env/x', 'gone'),
    write('.git/hooks/pre-commit', 'evil'),
    write('project/.git/config', 'evil'),
    write('project/.Git/hooks/pre-commit', 'evil'),
    write('new/.git', 'evil'),
    write('link', 'gone'),
  ];
  // The key's pattern is in capitals and the file's name is not, yet deleting "sub" must be
  // refused for it.
  const patterns = ['.env', '.git/**', 'sub/*/*.KEY'];
  const changes = await applyEdits('TK1', root, edits, (text) => warnings.push(text), patterns);
  expect(changes).toEqual([]);
  // Seven paths, each deleted and written, and six more writes make 20 edits, and each must warn.
  // One that changed nothing would be passed over in silence.
  expect(warnings).toHaveLength(edits.length);
  expect(warnings.filter((text) => !text.endsWith('is protected from changes.'))).toEqual([]);
  expect(contentsOf(root)).toEqual(before);
});
