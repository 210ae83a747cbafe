/*
 * Requests workspace files through a custom protocol and checks the status, headers and bytes of
 * each response. The files are real and lie in a temporary folder, while the task lookup, the
 * workspace path and the desktop are replaced. Setup fills the folder and registers the protocol
 * once, and the tests then only read.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, it, vi } from 'vitest';

import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../../core/data-folder.fixture';
import { registerWorkspaceFileProtocol } from './workspace-files';

/**
 * vi.mock is moved above the imports, so what its factories use must be hoisted too. The path is
 * filled in later and read at each call.
 */
const folders = vi.hoisted(() => ({ workspace: '' }));
vi.mock('../../tasks/task-workspace', () => ({ effectiveWorkspaceDir: () => folders.workspace }));
vi.mock('../../database/repos/task-repo', () => ({
  taskRepo: { get: (id: string) => (id === 'TK1' ? { id } : undefined) },
}));

useTemporaryDataFolder();
const fake = createFakeDesktop();
/**
 * Neighbouring bytes differ, so a range that is off by one shows in the contents.
 */
const bytes = Buffer.from(Array.from({ length: 1000 }, (_, index) => index % 256));
let base: string;

beforeAll(() => {
  base = mkdtempSync(join(tmpdir(), 'orvane-workspace-files-'));
  folders.workspace = join(base, 'workspace');
  mkdirSync(join(folders.workspace, 'a folder'), { recursive: true });
  writeFileSync(join(folders.workspace, 'a folder', 'größe.bin'), bytes);
  writeFileSync(join(folders.workspace, 'empty'), '');
  // Lies beside the workspace, to be reached by ".." or by the link inside.
  writeFileSync(join(base, 'secret'), 'secret');
  symlinkSync(join(base, 'secret'), join(folders.workspace, 'link'));
  // Must come first, so that the registration reaches the fake that request() asks.
  installDesktop(fake);
  registerWorkspaceFileProtocol();
});
afterAll(() => {
  installDesktop(undefined);
  rmSync(base, { recursive: true });
});

const request = (path: string, range?: string) =>
  fake.play.request(`orvane-workspace-file://files/${path}`, new Headers(range ? { range } : {}));

// Columns are the range, the status, and the first and last byte expected. "bytes=-100" means the
// last 100 of 1000, so 900 to 999. Ends beyond the file are clipped, and several ranges at once
// give the whole file with 200.
it.each([
  [undefined, 200, 0, 999],
  ['bytes=0-', 206, 0, 999],
  ['bytes=-', 206, 0, 999],
  ['bytes=500-2000', 206, 500, 999],
  ['bytes=10-19', 206, 10, 19],
  ['bytes=-100', 206, 900, 999],
  ['bytes=-5000', 206, 0, 999],
  ['bytes=0-1,5-6', 200, 0, 999],
])('answers the range "%s"', async (range, status, start, end) => {
  const response = await request('TK1/a%20folder/gr%C3%B6%C3%9Fe.bin', range);
  expect(response.status).toBe(status);
  expect(response.headers.get('content-length')).toBe(String(end - start + 1));
  expect(response.headers.get('content-range')).toBe(
    status === 206 ? `bytes ${start}-${end}/1000` : null,
  );
  expect(Buffer.from(await response.arrayBuffer())).toEqual(bytes.subarray(start, end + 1));
});

// Byte 1000 is one past the last, "-0" asks for nothing, and 20-10 runs backwards.
it.each(['bytes=1000-', 'bytes=-0', 'bytes=20-10'])('cannot meet the range "%s"', async (range) => {
  const response = await request('TK1/a%20folder%2Fgr%C3%B6%C3%9Fe.bin', range);
  expect([response.status, response.headers.get('content-range')]).toEqual([416, 'bytes */1000']);
});

it('ignores a range of an empty file', async () => {
  const response = await request('TK1/empty', 'bytes=0-');
  expect([response.status, response.headers.get('content-length')]).toEqual([200, '0']);
});

// An unknown task, a folder, a way out of the workspace and a malformed escape get the same
// answer, which does not tell them apart.
it.each([
  'TK2/empty',
  'TK1/',
  'TK1/a%20folder',
  'TK1/missing',
  'TK1/..%2Fsecret',
  'TK1/link',
  'TK1/%FF',
])('does not find "%s"', async (path) => {
  const response = await request(path);
  expect([response.status, await response.text()]).toEqual([404, 'Not found']);
});
