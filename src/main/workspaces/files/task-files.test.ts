/*
 * Drives taskFiles on real folders, files and links, and checks what lands on disk, in the
 * recorded changes and in the audit trail. Before each test a new workspace folder is made and a
 * task with a fixed id is pointed at it, so the calls find the folder through the task. The
 * helpers that write and read files go straight to the disk, not through the code under test. The
 * trash and the opening of a file go to a fake desktop.
 */
import { execSync } from 'node:child_process';
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  renameSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';

import { beforeEach, describe, expect, it, onTestFinished, test, vi } from 'vitest';

import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { listAudit } from '../../audit/audit';
import { sha256 } from '../../core/crypto';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { fileChangeRepo } from '../../database/repos/file-change-repo';
import { taskRepo } from '../../database/repos/task-repo';
import { taskFiles } from './task-files';

const data = useTemporaryDatabase();
const ID = 'TK1';
/**
 * Set anew before each test, so the helpers below join their paths when they are called.
 */
let root: string;

beforeEach(() => {
  root = mkdtempSync(join(data, 'workspace-'));
  taskRepo.create({
    id: ID,
    name: 'Files',
    workflowId: 'any',
    status: 'COMPLETED',
    workspaceRoot: root,
  });
});

const at = (path: string) => join(root, path);
/**
 * Latin-1 turns each byte into one letter, so no invalid byte is hidden by a replacement
 * character.
 */
const read = (path: string) => readFileSync(at(path), 'latin1');
function put(path: string, content: string | Buffer = ''): void {
  mkdirSync(dirname(at(path)), { recursive: true });
  writeFileSync(at(path), content);
}
/**
 * Keeps the order of the listing, so the tests that use it check the sorting too.
 */
const names = async (path = '') =>
  (await taskFiles.treeChildren(ID, path)).nodes.map((node) => node.name);

describe('a listing', () => {
  it('shows folders first, and nothing that tools made', async () => {
    for (const path of ['Setup.md', 'readme.md', '.env', '.gitignore', '.npmrc', 'src/a/b.ts']) {
      put(path);
    }
    for (const folder of ['.github', 'node_modules', 'dist', 'Docs']) mkdirSync(at(folder));
    // The link is missing from the expected names, as are node_modules and dist: a listing leaves
    // links out.
    symlinkSync('src', at('link'));
    expect(await taskFiles.tree(ID)).toMatchObject({ truncated: false });
    expect(await names()).toEqual([
      '.github',
      'Docs',
      'src',
      '.env',
      '.gitignore',
      '.npmrc',
      'readme.md',
      'Setup.md',
    ]);
    // A path asked for with backslashes comes back with slashes in its nodes.
    expect(await taskFiles.treeChildren(ID, 'src\\a')).toEqual({
      nodes: [{ name: 'b.ts', path: 'src/a/b.ts', type: 'file' }],
      truncated: false,
    });
    // Below src a folder named build is shown. The next test finds one below lib left out as long
    // as there is no repository.
    put('src/build/rules.ts');
    expect(await names('src')).toEqual(['a', 'build']);
    expect(await names('gone')).toEqual([]);
    // The index promises no order, so the files are sorted before they are compared. That sort
    // goes by character code, which puts Setup.md before readme.md.
    expect(await taskFiles.fileIndex(ID)).toEqual({
      files: expect.toSatisfy(
        (files: string[]) =>
          files.toSorted().join() ===
          '.env,.gitignore,.npmrc,Setup.md,readme.md,src/a/b.ts,src/build/rules.ts',
      ),
      truncated: false,
    });
  });

  it('shows a folder "build" that the repository does not ignore', async () => {
    for (const path of ['lib/build/a.ts', 'lib/dist/a.js', 'vendor/a.go']) put(path);
    // Without a repository the names alone decide: vendor, lib/build and lib/dist are all hidden,
    // which leaves lib looking empty.
    expect([await names(), await names('lib')]).toEqual([['lib'], []]);
    execSync('git init -q', { cwd: root });
    put('.gitignore', 'dist/');
    // Now .gitignore decides about build and dist, and build appears because only dist is ignored.
    // vendor stays hidden although no rule names it.
    expect([await names(), await names('lib')]).toEqual([['lib', '.gitignore'], ['build']]);
    const { files } = await taskFiles.fileIndex(ID);
    expect(files.toSorted()).toEqual(['.gitignore', 'lib/build/a.ts']);
  });

  it('says when there is more', async () => {
    // A file 40 folders down is still indexed, and the depth does not set truncated.
    const deep = `${'d/'.repeat(40)}file`;
    put(deep);
    expect(await taskFiles.fileIndex(ID)).toEqual({ files: [deep], truncated: false });
    // Odd numbers get a leading dot, so hidden files count as well. 3000 entries still fit, and
    // "last" makes 3001, which sets truncated.
    for (let i = 0; i < 3000; i++) put(`many/${i % 2 ? '.' : ''}${i}`);
    expect(await taskFiles.treeChildren(ID, 'many')).toMatchObject({ truncated: false });
    put('many/last');
    expect(await taskFiles.treeChildren(ID, 'many')).toMatchObject({ truncated: true });
  });
});

describe('a file that is read and saved', () => {
  // The mark U+FEFF is written as the first two bytes, FF FE, and has to be there again after the
  // save.
  const utf16 = (text: string) => Buffer.from(`\ufeff${text}`, 'utf16le');
  // Each row holds the bytes on disk, the encoding to be found, one replacement in the text, and
  // the bytes after the save. The late Latin-1 row has its one telling byte behind 5000 plain
  // letters. The euro sign is not in Latin-1, so that file becomes UTF-8. In the mixed row the
  // first line goes and the others move up, yet b keeps \n and c keeps \r\n, because endings
  // follow the matched lines and not the line numbers.
  it.each<[name: string, file: Buffer, encoding: string, edit: [string, string], saved: Buffer]>([
    [
      'Latin-1',
      Buffer.from('Gr\xfc\xdfe\nan alle\n', 'latin1'),
      'latin1',
      ['alle', 'Jörg'],
      Buffer.from('Gr\xfc\xdfe\nan J\xf6rg\n', 'latin1'),
    ],
    [
      'Latin-1 that shows late',
      Buffer.from(`${'x'.repeat(5000)}\xfc`, 'latin1'),
      'latin1',
      ['x'.repeat(5000), 'y'],
      Buffer.from('y\xfc', 'latin1'),
    ],
    [
      'Latin-1 that gets a letter which it lacks',
      Buffer.from('5 \xa3', 'latin1'),
      'latin1',
      ['£', '€'],
      Buffer.from('5 €'),
    ],
    ['CRLF', Buffer.from('a\r\nb\r\nc'), 'utf-8', ['b', 'x\ny'], Buffer.from('a\r\nx\r\ny\r\nc')],
    [
      'mixed line endings',
      Buffer.from('a\r\nb\nc\r\nd\n}\r\n}\n'),
      'utf-8',
      ['a\nb', 'b'],
      Buffer.from('b\nc\r\nd\n}\r\n}\n'),
    ],
    ['a byte order mark', utf16('a\r\nb'), 'utf-16le', ['a', 'ä'], utf16('ä\r\nb')],
  ])('keeps %s', async (_name, file, encoding, [from, to], saved) => {
    put('file.txt', file);
    const view = await taskFiles.readFile(ID, 'file.txt');
    expect(view).toMatchObject({ encoding, editable: true, truncated: false, size: file.length });
    // The editor hands back every line with the same ending.
    const text = view.content.replaceAll('\r\n', '\n').replace(from, to);
    // No encoding is passed, so the save has to find it again from the bytes that are still on
    // disk.
    await taskFiles.writeFile(ID, 'file.txt', text);
    expect(readFileSync(at('file.txt'))).toEqual(saved);
  });

  it('can be read in an encoding of choice, and is edited only if nothing gets lost', async () => {
    put('file.txt', 'Größe');
    // The name is matched without regard to case. The 7 bytes of the UTF-8 text become 7 Latin-1
    // letters, and these encode back to the same bytes, so the file stays editable however odd it
    // looks.
    const chosen = await taskFiles.readFile(ID, 'file.txt', 'LATIN1');
    expect(chosen).toMatchObject({ encoding: 'latin1', content: 'GrÃ¶Ã\x9fe', editable: true });
    // The save must name the same encoding. Otherwise the file would count as UTF-8, and the odd
    // letters themselves would be written as UTF-8.
    await taskFiles.writeFile(ID, 'file.txt', chosen.content, { encoding: 'latin1' });
    expect(readFileSync(at('file.txt'), 'utf8')).toBe('Größe');
    // An unknown name is no error: the encoding is detected as if none had been given.
    expect(await taskFiles.readFile(ID, 'file.txt', 'EBCDIC')).toMatchObject({ content: 'Größe' });

    // F6 DF is not valid UTF-8. Decoding replaces these bytes, encoding cannot bring them back,
    // and so the view is not editable.
    put('file.txt', Buffer.from('Gr\xf6\xdfe', 'latin1'));
    expect(await taskFiles.readFile(ID, 'file.txt', 'utf-8')).toMatchObject({ editable: false });
    // The size tells of the whole file, while the content ends at MAX_TEXT_BYTES.
    put('file.txt', 'x'.repeat(1_500_000));
    const long = await taskFiles.readFile(ID, 'file.txt');
    expect(long).toMatchObject({ truncated: true, editable: false, size: 1_500_000 });
    expect(long.content).toHaveLength(1_000_000);
    put('file.txt', Buffer.from('\x89PNG', 'latin1'));
    expect(await taskFiles.readFile(ID, 'file.txt')).toMatchObject({
      content: '',
      encoding: null,
      editable: false,
    });
    // An empty path means the workspace folder itself, which is not a regular file.
    await expect(taskFiles.readFile(ID, '')).rejects.toThrow('File not found.');
  });

  it('keeps its rights and its links, and the last of several saves', async () => {
    put('run.sh', 'old');
    // The rights differ from the usual ones of a new file, so a save that lost them would show.
    chmodSync(at('run.sh'), 0o751);
    symlinkSync('run.sh', at('link'));
    // The three saves start together and go through the link. They wait for each other in the
    // order of their calls, so "three" is written last.
    await Promise.all(['one', 'two', 'three'].map((text) => taskFiles.writeFile(ID, 'link', text)));
    expect(read('run.sh')).toBe('three');
    // The mask drops the bits for the file type and leaves the rights.
    expect(statSync(at('run.sh')).mode & 0o777).toBe(0o751);
    expect(readlinkSync(at('link'))).toBe('run.sh');
    // Links are not listed, but a temporary file left by a save would be.
    expect(await names()).toEqual(['run.sh']);
  });
});

test('a new file replaces nothing', async () => {
  await taskFiles.writeFile(ID, 'a/b.txt', 'kept', { isNew: true });
  await expect(taskFiles.writeFile(ID, 'a/b.txt', '', { isNew: true })).rejects.toThrow(
    '"b.txt" already exists. Choose a different name.',
  );
  expect(read('a/b.txt')).toBe('kept');
  // Both calls below end in makeFolder for a/b.txt, the second because that is the parent of the
  // new file. Hence one message fits both.
  const inTheWay = '"b.txt" cannot be a folder: a file has this name.';
  await expect(taskFiles.createDirectory(ID, 'a/b.txt')).rejects.toThrow(inTheWay);
  await expect(taskFiles.writeFile(ID, 'a/b.txt/c', '', { isNew: true })).rejects.toThrow(inTheWay);
});

test('a folder of the user that has gone is not made anew', async () => {
  // The calls that change or run something could create the folder with mkdir on their way, so
  // they must refuse before they get there. The tree does not throw: it names the missing folder.
  // The last check makes sure that no empty folder has taken its place.
  renameSync(root, `${root}-moved`);
  const gone = 'is not there any more. Put it back, then try again.';
  await expect(taskFiles.writeFile(ID, 'a.txt', 'text')).rejects.toThrow(gone);
  await expect(taskFiles.createDirectory(ID, 'sub')).rejects.toThrow(gone);
  await expect(taskFiles.terminalRun(ID, 'true')).rejects.toThrow(gone);
  expect(await taskFiles.tree(ID)).toEqual({ nodes: [], truncated: false, missingFolder: root });
  expect(existsSync(root)).toBe(false);
});

test('changes are told in the files of the task and in the audit trail', async () => {
  await taskFiles.writeFile(ID, 'a.txt', 'one');
  await taskFiles.renameFile(ID, 'a.txt', 'sub/b.txt');
  // The file is in this folder already, so its path stays the same and neither a change nor an
  // audit entry is recorded.
  await taskFiles.moveEntry(ID, 'sub/b.txt', 'sub');
  expect(await taskFiles.moveEntry(ID, 'sub/b.txt', '')).toEqual({
    oldPath: 'sub/b.txt',
    newPath: 'b.txt',
  });
  await taskFiles.deleteFile(ID, 'b.txt');
  await taskFiles.createDirectory(ID, 'sub');
  const hash = sha256('one');
  // The save, the rename, the real move and the delete record six changes, but the list has one
  // row for each file: its latest, newest first. Every file ends with an empty hash, since each
  // path was left or deleted.
  expect(fileChangeRepo.listByTask(ID)).toMatchObject([
    { file: 'b.txt', beforeHash: hash, afterHash: '' },
    { file: 'sub/b.txt', beforeHash: hash, afterHash: '' },
    { file: 'a.txt', beforeHash: hash, afterHash: '' },
  ]);
  expect(listAudit(9).map(({ action }) => action)).toEqual([
    'Workspace Dir Created',
    'Workspace File Deleted',
    'Workspace Entry Moved',
    'Workspace File Renamed',
    'Workspace File Saved',
  ]);
});

test('what goes to the trash is moved, not deleted', async () => {
  const desktop = createFakeDesktop();
  installDesktop(desktop);
  put('a.txt', 'one');
  await taskFiles.deleteFile(ID, 'a.txt', true);
  // The fake desktop only notes the path. That the file is still there proves that deleteFile did
  // not remove it by itself.
  expect([desktop.system.trashed, existsSync(at('a.txt'))]).toEqual([[at('a.txt')], true]);
});

describe('a paste', () => {
  it('finds a free name for a copy', async () => {
    put('src/app.ts', 'app');
    put('src/.env');
    put('src/a.tar.gz');
    mkdirSync(at('src/docs.old'));
    // "copy" goes before the last extension. A name that merely starts with a dot has none, and
    // neither has a folder, so docs.old becomes "docs.old copy".
    const copies = ['app.ts', 'app.ts', '.env', 'a.tar.gz', 'docs.old'];
    const paths = [];
    // One after the other, as the second copy of app.ts must find the first to become "copy 2".
    for (const name of copies) paths.push(await taskFiles.copyEntry(ID, `src/${name}`, 'src'));
    expect(paths.map(({ path }) => path)).toEqual([
      'src/app copy.ts',
      'src/app copy 2.ts',
      'src/.env copy',
      'src/a.tar copy.gz',
      'src/docs.old copy',
    ]);
    expect(read('src/app copy 2.ts')).toBe('app');
  });

  it('copies links as they are', async () => {
    put('lib/real.txt', 'one');
    symlinkSync('real.txt', at('lib/link.txt'));
    await taskFiles.copyEntry(ID, 'lib', '');
    // The target is relative, so the copied link leads to the real.txt beside it in the copy.
    expect(readlinkSync(at('lib copy/link.txt'))).toBe('real.txt');
  });

  it('refuses what would lose something, and changes nothing', async () => {
    put('lib/sub/a.txt', 'inner');
    put('a.txt', 'outer');
    // link/sub is lib/sub by another way, so comparing the paths as text would miss that the
    // folder goes into itself.
    symlinkSync('lib', at('link'));
    // This link leads nowhere but still takes the name. A check that follows links would call
    // b.txt free, and the move would replace the link.
    symlinkSync('nowhere', at('lib/b.txt'));
    put('b.txt');
    // Functions, not promises, so that each attempt starts only after the one before was refused.
    // A message may be just a part of the error's text.
    const refusals: [() => Promise<unknown>, string][] = [
      [() => taskFiles.copyEntry(ID, '', 'lib'), 'The workspace root cannot be copied or moved.'],
      [() => taskFiles.moveEntry(ID, '.', 'lib'), 'The workspace root cannot be copied or moved.'],
      [() => taskFiles.copyEntry(ID, 'gone', 'lib'), '"gone" no longer exists.'],
      [() => taskFiles.copyEntry(ID, 'a.txt', 'gone'), 'The destination folder no longer exists.'],
      [() => taskFiles.copyEntry(ID, 'lib', 'lib/sub'), 'A folder cannot be copied into itself.'],
      [() => taskFiles.copyEntry(ID, 'lib', 'link/sub'), 'A folder cannot be copied into itself.'],
      [() => taskFiles.moveEntry(ID, 'lib', 'lib'), 'A folder cannot be moved into itself.'],
      [
        () => taskFiles.moveEntry(ID, 'a.txt', 'lib/sub'),
        '"a.txt" already exists in the destination folder.',
      ],
      [
        () => taskFiles.moveEntry(ID, 'b.txt', 'lib'),
        '"b.txt" already exists in the destination folder.',
      ],
      [
        () => taskFiles.renameFile(ID, 'a.txt', 'lib/sub/a.txt'),
        '"a.txt" already exists. Choose a different name.',
      ],
      [
        () => taskFiles.renameFile(ID, 'lib', 'lib/sub/lib'),
        'A folder cannot be moved into itself.',
      ],
      [() => taskFiles.renameFile(ID, 'gone', 'b'), 'Source file not found.'],
      [() => taskFiles.deleteFile(ID, 'gone'), 'File not found.'],
      [() => taskFiles.deleteFile(ID, '.'), 'The workspace folder itself cannot be deleted'],
      [() => taskFiles.deleteFile(ID, '../outside.txt'), 'escapes the allowed root'],
      [() => taskFiles.writeFile(ID, '../outside.txt', ''), 'escapes the allowed root'],
    ];
    for (const [attempt, message] of refusals) await expect(attempt()).rejects.toThrow(message);
    // Both files named a.txt still hold their own text, so no refused call had written before it
    // threw.
    expect([read('a.txt'), read('lib/sub/a.txt')]).toEqual(['outer', 'inner']);
    expect(lstatSync(at('lib/b.txt')).isSymbolicLink()).toBe(true);
    expect(existsSync(at('lib/sub/lib'))).toBe(false);
  });
});

test('a single command tells how it went', async () => {
  const run = (command: string) => taskFiles.terminalRun(ID, command);
  // The command comes back without its outer spaces. An exit code of 3 is an answer and not an
  // error.
  expect(await run(' echo out; echo err >&2; exit 3 ')).toEqual({
    command: 'echo out; echo err >&2; exit 3',
    cwd: root,
    stdout: 'out\n',
    stderr: 'err\n',
    exitCode: 3,
    timedOut: false,
  });
  // 600,000 bytes exceed the limit of 512,000 letters. The sleep keeps the command alive, so it is
  // ended by the limit and not by itself.
  const flood = await run('yes | head -c 600000; sleep 9');
  expect(flood).toMatchObject({ timedOut: true, stderr: expect.stringContaining('too much') });
  expect(flood.stdout).toHaveLength(512_000 + '\n\n[output truncated]'.length);
  await expect(run('  ')).rejects.toThrow('Enter a terminal command to run.');
});

it('says that no program opens a file', async () => {
  // The file must exist, or openFileExternal would say "File not found." before it asks the
  // desktop.
  put('page.html');
  const failure = new Error('The system has no program that opens "page.html".');
  const desktop = createFakeDesktop();
  vi.spyOn(desktop.system, 'openPath').mockRejectedValueOnce(failure);
  installDesktop(desktop);
  // Registered before the check, so the fake desktop is taken away even when the check fails.
  onTestFinished(() => installDesktop(undefined));
  // The very same error object must arrive, with its message for the user and not wrapped in
  // another.
  await expect(taskFiles.openFileExternal(ID, 'page.html', 'open')).rejects.toBe(failure);
});
