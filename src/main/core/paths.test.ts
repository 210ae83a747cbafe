/*
 * Checks where the application finds its folders, how a stored workspaces folder takes effect, and
 * how paths are compared. Because the paths are worked out once per process, start() loads fresh
 * modules to play a new process. What carries over from one start to the next is the temporary
 * folder on disk, which is new for each test.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { canonicalPathKey } from './paths';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-paths-'));
});

afterEach(() => {
  // Resetting modules does not undo environment variables, so a stubbed one would turn later tests
  // into automated runs.
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

/** The module as a new process finds it, in an application whose data folder is `folder`. */
async function start() {
  // Drops the remembered paths and the installed desktop. The imports must come after this, so
  // that the paths module and this function share the same new desktop module.
  vi.resetModules();
  const { installDesktop } = await import('../../desktop/desktop');
  const { createFakeDesktop } = await import('../../desktop/fake-desktop');
  installDesktop(createFakeDesktop({ folders: { userData: folder } }));
  return import('./paths');
}

test('a moved workspaces folder counts from the next start', async () => {
  const moved = join(folder, 'elsewhere');
  const first = await start();
  first.setStoredWorkspaceRoot(moved);
  // The paths were worked out before the choice is checked here, so they still show the default
  // folder.
  expect(first.getAppPaths().workspaces).toBe(first.defaultWorkspacesDir());

  const second = await start();
  expect(second.ensureAppDirectories()).toMatchObject({ root: folder, workspaces: moved });
  // Going back to the default puts the folder in use, the moved one, on the earlier list. The
  // default itself is filtered out, as it is the next folder.
  second.setStoredWorkspaceRoot(null);

  const third = await start();
  expect(third.getAppPaths()).toMatchObject({
    workspaces: join(folder, 'workspaces'),
    earlierWorkspaces: [moved],
  });
});

test('a workspaces folder on a missing disk keeps nobody from his data', async () => {
  const disk = join(folder, 'disk');
  // A file stands where a parent folder is needed, so creating the workspaces folder fails on any
  // system.
  writeFileSync(disk, 'No folder can be made in here.');
  (await start()).setStoredWorkspaceRoot(join(disk, 'work'));
  const { data, workspaces } = (await start()).ensureAppDirectories();
  expect([data, workspaces].map((path) => existsSync(path))).toEqual([true, false]);
});

test.skipIf(process.platform === 'win32')('everything is for the user alone', async () => {
  // mkdtemp makes its folder private already, so the rights are widened first to give the call
  // something to correct.
  chmodSync(folder, 0o755);
  mkdirSync(join(folder, 'data'), { mode: 0o755 });
  writeFileSync(join(folder, 'data/orvane.db'), 'secret', { mode: 0o644 });
  (await start()).ensureAppDirectories();
  const mode = (path: string) => (statSync(join(folder, path)).mode & 0o777).toString(8);
  expect(['.', 'data', 'data/orvane.db', 'backups'].map(mode)).toEqual([
    '700',
    '700',
    '600',
    '700',
  ]);
});

// A path is trimmed; a blank text or a number counts as no choice. JSON null is read as an empty
// object, and the lone brace fails to parse, which also leads to the default.
test.each([
  ['{"workspaceRoot":"  /srv/work "}', '/srv/work'],
  ['{"workspaceRoot":" "}', undefined],
  ['{"workspaceRoot":7}', undefined],
  ['null', undefined],
  ['{', undefined],
])('the stored choice %s', async (stored, expected) => {
  mkdirSync(join(folder, 'config'));
  writeFileSync(join(folder, 'config/workspace-root.json'), stored);
  const { resolveWorkspacesDir } = await start();
  expect(resolveWorkspacesDir(folder)).toBe(expected ?? join(folder, 'workspaces'));
});

test('an automated run keeps to its own folder and ignores the stored choice', async () => {
  const isolated = join(folder, 'isolated');
  mkdirSync(join(isolated, 'config'), { recursive: true });
  // A valid choice lies in the isolated folder itself, so the result shows that it is ignored and
  // not merely absent.
  writeFileSync(join(isolated, 'config/workspace-root.json'), '{"workspaceRoot":"/srv/work"}');
  vi.stubEnv('ORVANE_E2E_TEST', '1');
  vi.stubEnv('ORVANE_SMOKE_USER_DATA', isolated);
  const { getAppPaths } = await start();
  const { desktop } = await import('../../desktop/desktop');
  expect(getAppPaths()).toMatchObject({ root: isolated, workspaces: join(isolated, 'workspaces') });
  expect(desktop().app.folders.userData).toBe(isolated);
});

// In the second case PROJ and the two dots cancel out, and the doubled slash becomes one. Linux
// alone keeps the case of letters.
test.each([
  ['win32', 'C:\\Users\\Dev\\Proj\\', 'c:/users/dev/proj'],
  ['win32', 'c:/users/dev//PROJ/../proj', 'c:/users/dev/proj'],
  ['linux', '/home/dev/Proj/', '/home/dev/Proj'],
  ['darwin', '/Users/Dev/Proj', '/users/dev/proj'],
] as const)('on %s %s is %s', (platform, path, key) => {
  expect(canonicalPathKey(path, platform)).toBe(key);
});
