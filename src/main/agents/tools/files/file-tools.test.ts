/*
 * Checks the agent's file actions by running them on real folders and comparing the observation,
 * the count of edits and what the disk holds afterwards. Two tables cover single actions: the
 * first those that only read or search, the second those that may change something. The tests
 * after them need more: a shared SeenFiles carries what was read from one action to the next,
 * links lead to protected places, and a costly pattern runs beside a timer that watches this
 * thread.
 */
import { symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import type { AgentAction } from '#shared/agent/actions';
import { toPermissionPolicy } from '#shared/agent/permissions';

import { sampleContext } from '../../../step-kit/step-context.fixture';
import { assertAgentActionAllowed } from '../../guard/guard';
import { act, contentsOf, useToolWorkspaces, type Files } from '../workspace.fixture';
import { SeenFiles } from './seen-files';

const workspaces = useToolWorkspaces();
/**
 * Both ends are included: numbered(5, 204) gives 200 lines, from "5: x" to "204: x".
 */
const numbered = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => `${from + index}: x`).join('\n');
/**
 * The last line ends with a newline too, and the tests expect 999 lines: that newline opens no
 * further one.
 */
const LINES = 'x\n'.repeat(999);

// Each row holds an action, the files it finds and the expected observation. With line_start alone
// a read shows up to 200 lines, so 5 leads to 204; a line_end far away raises that to 400, so 10
// leads to 409. Long lines end a read sooner. Searches of the whole workspace pass over a.bin, yet
// the same file is searched when the path names it.
test.each<[action: AgentAction, files: Files, observation: string | RegExp]>([
  [{ action: 'list_files' }, { 'b/c': '', a: '', '.git/x': '' }, 'a\nb/'],
  [{ action: 'list_files', path: 'a' }, { a: '' }, 'Not a directory: a'],
  [{ action: 'read_file' }, {}, 'read_file requires "path".'],
  [{ action: 'read_file', path: 'a' }, { 'a/b': '' }, 'File not found: a'],
  [{ action: 'read_file', path: 'a' }, { a: Buffer.from('Größe', 'latin1') }, 'Größe'],
  [
    { action: 'read_file', path: 'a', line_start: 5 },
    { a: LINES },
    `${numbered(5, 204)}\n\nLines 5 to 204 of 999. Go on with line_start 205.`,
  ],
  [{ action: 'read_file', path: 'a', line_start: 900 }, { a: LINES }, numbered(900, 999)],
  [
    { action: 'read_file', path: 'a', line_start: 10, line_end: 1000 },
    { a: LINES },
    `${numbered(10, 409)}\n\nLines 10 to 409 of 999. Go on with line_start 410.`,
  ],
  [{ action: 'read_file', path: 'a', line_start: 5000 }, { a: LINES }, ''],
  [
    { action: 'read_file', path: 'a' },
    { a: `${'long line\n'.repeat(400)}end` },
    /^(?:long line\n){385}\nLines 1 to 385 of 401\. Go on with line_start 386\.$/,
  ],
  [
    { action: 'read_file', path: 'a' },
    { a: `${'x'.repeat(5000)}\nend` },
    /^x+\n…\[truncated \d+ chars\]\n\nLines 1 to 1 of 2\. Go on with line_start 2\.$/,
  ],
  [{ action: 'read_file', path: 'a' }, { a: Buffer.from([0x89, 0x50, 0, 1]) }, /^a is no text/],
  [{ action: 'read_file', path: 'skill://a/b' }, {}, 'No skills are available in this session.'],
  [
    { action: 'search', query: 'FOO' },
    { 'a.ts': 'x\n  foo()', 'a.bin': 'foo', 'dist/a.ts': 'foo', '.env': 'foo', 'b/.env': 'foo' },
    'a.ts:2: foo()',
  ],
  [
    { action: 'search', query: 'foo' },
    { 'main.c': 'foo', Makefile: 'foo', 'src/build/rules.kt': 'foo', 'lib/build/a.js': 'foo' },
    /^(?=[^]*^main\.c:1)(?=[^]*^Makefile:1)(?=[^]*^src\/build\/rules\.kt:1)(?![^]*lib\/)/m,
  ],
  [{ action: 'search', query: '/fo+/g' }, { 'a.ts': 'FOO' }, 'a.ts:1: FOO'],
  [{ action: 'search', query: '/^foo/m' }, { 'a.ts': 'FOO' }, 'No matches for regex /^foo/m.'],
  [{ action: 'search', query: '/(/' }, { 'a.ts': '(' }, 'Invalid regex pattern: /(/'],
  [
    { action: 'search', query: 'foo|bar' },
    { 'a.ts': 'foo' },
    'No matches for "foo|bar". It was searched as plain text. For a pattern write /foo|bar/.',
  ],
  [{ action: 'search', query: 'foo', path: './a.bin' }, { 'a.bin': 'foo' }, './a.bin:1: foo'],
  [
    { action: 'search', query: 'x', path: 'a.bin' },
    { 'a.bin': 'foo' },
    'No matches for "x" in a.bin.',
  ],
  [
    { action: 'search', query: 'x', path: '.env' },
    { '.env': 'x' },
    '".env" matches a protected path and cannot be searched.',
  ],
  [
    { action: 'search', query: 'x', path: '../a' },
    {},
    'search scope "../a" is outside the workspace.',
  ],
])('%j', async (action, files, observation) => {
  // A string must match the whole observation, a pattern only what it describes. The count of
  // edits is 0 even for refused and failed actions.
  const outcome = await act(workspaces.create(files), action);
  expect(outcome).toEqual({
    observation: typeof observation === 'string' ? observation : expect.stringMatching(observation),
    edits: 0,
  });
});

const patch = (path: string, old_str: string, new_str: string): AgentAction => ({
  action: 'patch_file',
  path,
  old_str,
  new_str,
});

// The last column is what the disk holds afterwards, and null means that nothing changed. Some
// rows guard fine points of patching: "$&$1" goes in as plain text, "aa" is found twice in "aaa"
// because overlaps count, and Windows line ends survive. Line numbers copied from a read are
// dropped while they count on from each other, so "4: d" becomes "d" but "80: e" stays.
test.each<[action: AgentAction, before: Files, observation: string, after: Files | null]>([
  [{ action: 'write_file', path: 'a' }, {}, 'write_file requires "path" and "contents".', null],
  [{ action: 'write_file', path: 'a', contents: '' }, {}, 'Wrote a.', { a: '' }],
  [
    { action: 'write_file', path: 'a', contents: '1' },
    { a: '1' },
    'a already matched the requested contents; no workspace change was made.',
    null,
  ],
  [
    { action: 'write_file', path: 'a', contents: '1' },
    { 'a/b': '1' },
    'write_file failed: a is a folder.',
    null,
  ],
  [
    { action: 'write_file', path: 'a/b/c', contents: '1' },
    { a: '1' },
    'write_file failed: a is a file, and no folder.',
    null,
  ],
  [patch('a', 'x', 'y'), {}, 'File not found: a. Use write_file to create it.', null],
  [patch('a', 'b', '$&$1'), { a: 'abc' }, 'Patched a.', { a: 'a$&$1c' }],
  [
    patch('a', 'b', 'b'),
    { a: 'abc' },
    'patch_file produced identical content for a; no workspace change was made.',
    null,
  ],
  [
    patch('a', 'aa', 'b'),
    { a: 'aaa' },
    'patch_file failed: "old_str" matched 2 locations in a.',
    null,
  ],
  [
    patch('a', 'if (x) {\n\ny()', 'z()'),
    { a: '1\n\tif  (x) {\n  \n    y()\n' },
    'patch_file failed: "old_str" was not found',
    null,
  ],
  [
    patch('a', 'if (x) {\n\n y()', 'z()'),
    { a: '1\n\tif (x) {\n  \n    y()\n' },
    'Patched a.',
    { a: '1\nz()\n' },
  ],
  [patch('a', 'b  c', 'x'), { a: 'a b c' }, 'patch_file failed: "old_str" was not found', null],
  [
    patch('a', '2: b\n3: ', '2: c\n3: \n4: d\n80: e'),
    { a: 'a\nb\n\n' },
    'Patched a.',
    { a: 'a\nc\n\nd\n80: e\n' },
  ],
  [patch('a', '3: b', 'c'), { a: 'a b' }, 'patch_file failed: "old_str" was not found', null],
  [
    patch('a', 'const limit = 12;', 'x'),
    { a: `${'const other = 1;\n'.repeat(300)}const limit = 11;\n${'}\n'.repeat(300)}` },
    '(copy "old_str" from here verbatim):\nconst other = 1;\n',
    null,
  ],
  [patch('a', '', 'x'), { a: ' \n' }, 'Wrote a. The file was empty', { a: 'x' }],
  [patch('a', '', 'x'), { a: 'b' }, 'patch_file failed: "old_str" was empty', null],
  [patch('a', 'b\nc', 'x\ny'), { a: 'a\r\nb\r\nc\r\n' }, 'Patched a.', { a: 'a\r\nx\r\ny\r\n' }],
  [patch('a', 'e', 'f'), { a: Buffer.from('Größe', 'latin1') }, 'Patched a.', { a: 'Größf' }],
  [
    patch('a', 'e', 'f'),
    { a: Buffer.from([0, 1, 2, 0x65, 0xff, 0]) },
    'patch_file failed: a is not a text file.',
    null,
  ],
  [{ action: 'delete_file', path: 'a' }, { 'a/b': '', c: '' }, 'Deleted a.', { c: '' }],
  [
    { action: 'delete_file', path: 'a' },
    {},
    'a was already absent; no workspace change was made.',
    null,
  ],
  [
    { action: 'rename_file', path: 'a', new_path: './a' },
    { a: '' },
    'rename_file source and destination are identical; no workspace change was made.',
    null,
  ],
  [
    { action: 'rename_file', path: 'a', new_path: 'b/c' },
    { a: '1' },
    'Renamed a to b/c.',
    { 'b/c': '1' },
  ],
  [{ action: 'rename_file', path: 'a', new_path: 'b' }, {}, 'File not found: a', null],
  [
    { action: 'rename_file', path: 'a', new_path: 'b' },
    { a: '1', b: '2' },
    'rename_file failed: "b" already exists.',
    null,
  ],
  [
    { action: 'create_directory', path: '.' },
    {},
    'Directory . already exists; no workspace change was made.',
    null,
  ],
  [{ action: 'create_directory', path: 'a/b' }, {}, 'Created directory a/b.', {}],
])('%j', async (action, before, observation, after) => {
  const root = workspaces.create(before);
  // Taken before the action runs, as this is what a row with null is compared with.
  const untouched = contentsOf(root);
  const outcome = await act(root, action);
  expect(outcome.observation).toContain(observation);
  // An empty object is truthy: the new directory counts as one edit, although contentsOf is
  // expected to show no files.
  expect(outcome.edits).toBe(after ? 1 : 0);
  expect(contentsOf(root)).toEqual(after ?? untouched);
});

test('a file that was read in part is not replaced by that part', async () => {
  const lines = Array.from({ length: 900 }, (_, index) => `line ${index + 1}`);
  const root = workspaces.create({ a: lines.join('\n'), b: lines.join('\n') });
  // One object for all actions of the test. A new one for each would forget what has been read.
  const seenFiles = new SeenFiles();
  const run = async (action: AgentAction) => (await act(root, action, { seenFiles })).observation;
  const write = (path: string, contents: string) => run({ action: 'write_file', path, contents });

  await run({ action: 'read_file', path: 'a' });
  // The patch keeps the number of lines, so the numbers below it still fit the list.
  await run(patch('a', 'line 3\n', 'line three\n'));
  const refusal = await write('a', 'line 1\nline 2');
  // Where the first read stopped depends on the length of its text, so the number is taken from
  // the refusal. Lines count from 1 and the list from 0, hence next - 1.
  const next = Number(/read on from line_start (\d+) /.exec(refusal)?.[1]);
  expect(lines[next - 1]).toBe(`line ${next}`);
  // This drops the first ten lines, which were read, and keeps all that were not, so it passes.
  // After it the agent has written the whole file itself, and may even empty it.
  expect(await write('a', `${lines.slice(10).join('\n')}\nmore`)).toBe('Wrote a.');
  expect(await write('a', '')).toBe('Wrote a.');

  // Five reads of up to 200 lines cover all 900, the last one from 801 to 900. No single read
  // shows the file whole, but together they allow it to be emptied.
  for (const from of [1, 201, 401, 601, 801]) {
    await run({ action: 'read_file', path: 'b', line_start: from });
  }
  expect(await write('b', '')).toBe('Wrote b.');
});

test('what the user writes while the agent works is not replaced unread', async () => {
  const root = workspaces.create({ a: 'one\ntwo\n' });
  const seenFiles = new SeenFiles();
  const run = async (action: AgentAction) => (await act(root, action, { seenFiles })).observation;
  const write: AgentAction = { action: 'write_file', path: 'a', contents: 'one\n2\n' };

  await run({ action: 'read_file', path: 'a' });
  // Written past the tools, so seenFiles knows nothing of the third line.
  writeFileSync(join(root, 'a'), 'one\ntwo\nby the user\n');
  expect(await run(write)).toContain('read on from line_start 3 ');
  expect(contentsOf(root)).toEqual({ a: 'one\ntwo\nby the user\n' });
  await run({ action: 'read_file', path: 'a', line_start: 3 });
  // The same write passes now, though it drops the user's line: what counts is that the line was
  // read, not that it is kept.
  expect(await run(write)).toBe('Wrote a.');
});

test('what is protected stays, whatever name or link leads to it', async () => {
  const root = workspaces.create({
    '.env': 'SECRET',
    '.git/config': '1',
    'conf/deep/.env': '2',
    'specs/a.md': '3',
    other: '4',
  });
  // The names of these links match no pattern below. Only following them shows that they lead to
  // something protected or, for "out", out of the workspace.
  symlinkSync('.env', join(root, 'settings'));
  symlinkSync('.git', join(root, 'history'));
  symlinkSync(workspaces.create({ x: '5' }), join(root, 'out'));
  const before = contentsOf(root);
  const policy = {
    protectedPaths: ['.env', '.git/**', 'conf/**/.env'],
    immutablePaths: ['specs/**'],
  };
  // Some of these are protected themselves, some only hold something that is: deleting "conf"
  // would take conf/deep/.env along.
  const places = [
    '.',
    '.git',
    'specs',
    'conf',
    'conf/deep',
    '.env/x',
    'settings',
    'history/config',
  ];
  // Each path is deleted, written to and used as the target of a rename, which makes 33 actions
  // for 11 paths.
  const actions = [...places, 'out/x', '../x', '/etc/x'].flatMap((path): AgentAction[] => [
    { action: 'delete_file', path },
    { action: 'write_file', path, contents: 'gone' },
    { action: 'rename_file', path: 'other', new_path: path },
  ]);
  // The first five places are folders, and moving one away would take its protected files along.
  const renames = places
    .slice(0, 5)
    .map((path) => ({ action: 'rename_file' as const, path, new_path: 'new' }));
  // All actions share one workspace, so one that got through could also disturb those after it.
  // The JSON names the action that failed.
  for (const action of [...actions, ...renames]) {
    await expect(act(root, action, { policy }), JSON.stringify(action)).rejects.toThrow(
      /is protected from changes\.$|is outside the workspace\.$/,
    );
  }
  const review = { ...toPermissionPolicy(), ...policy, approvalMode: 'review' } as const;
  const context = sampleContext({}, {}, { workspaceDir: root });
  const wish: AgentAction = { action: 'delete_file', path: 'conf' };
  // Nobody is asked first.
  await expect(assertAgentActionAllowed(review, wish, context)).rejects.toThrow('protected');
  await expect(act(root, { action: 'read_file', path: 'settings' }, { policy })).rejects.toThrow(
    'protected path',
  );
  // The pattern matches any character, and .git/config holds one. No match therefore means that
  // nothing behind the link was shown.
  const found = await act(root, { action: 'search', query: '/./', path: 'history' }, { policy });
  expect(found.observation).toBe('No matches for regex /./.');
  expect(contentsOf(root)).toEqual(before);
});

test('a pattern that never ends holds up nobody, and the other files are searched', async () => {
  // One line of 400,000 characters without "bar" makes the pattern try again from place to place.
  // The second file has a match that must still be found.
  const root = workspaces.create({ 'long.js': 'foo '.repeat(100_000), 'z.js': 'foo bar' });
  const late = vi.fn();
  // Processor time of this thread, in microseconds, and not time on the clock: a busy machine
  // alone does not fail the test.
  let last = process.threadCpuUsage();
  const beat = setInterval(() => {
    const { user } = process.threadCpuUsage(last);
    // More than 1.5 seconds of work between two beats means that the search ran on this thread and
    // held up everything else.
    if (user > 1_500_000) late(user);
    last = process.threadCpuUsage();
  }, 10);
  const { observation } = await act(root, { action: 'search', query: '/.*foo.*bar/' });
  // Stopped before the expectations, so that a failing one leaves no timer behind.
  clearInterval(beat);
  expect(observation).toMatch(/^z\.js:1: foo bar\n\n\[Not searched, .* there: long\.js\./);
  expect(late).not.toHaveBeenCalled();
});
