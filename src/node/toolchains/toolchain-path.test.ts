/*
 * Checks how the search path is widened, how versions are ordered and how a command is found. A
 * faked platform and existence check let Windows paths be tested on any system, while the version
 * manager test needs real folders, since those are listed from disk.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, it, onTestFinished, test } from 'vitest';

import { compareVersionDesc, findOnPath, resolveToolchainPath } from './toolchain-path';

const among =
  (...paths: string[]) =>
  (path: string) =>
    paths.includes(path);

// The given path stays as written, with its empty entry and closing slash; only the comparison
// ignores them, so "/usr/bin/" keeps "/usr/bin" from being added.
it.each<[env: Record<string, string>, platform: string, existing: string[], path: string]>([
  [{}, 'linux', ['/usr/bin', '/bin'], '/usr/bin:/bin'],
  [{ PATH: '/own::/usr/bin/' }, 'linux', ['/usr/bin'], '/own::/usr/bin/'],
  [{ PATH: '/own', JAVA_HOME: '/java' }, 'darwin', ['/java/bin'], '/own:/java/bin'],
  [
    { Path: 'C:\\program files\\NodeJS\\' },
    'win32',
    ['C:\\Program Files\\nodejs', 'C:\\Program Files\\Git\\cmd'],
    'C:\\program files\\NodeJS\\;C:\\Program Files\\Git\\cmd',
  ],
])('widens the path of %j on %s', (env, platform, existing, path) => {
  expect(resolveToolchainPath({ HOME: '/none', ...env }, platform, among(...existing))).toBe(path);
});

test('the newest whole version of a version manager counts', () => {
  const home = mkdtempSync(join(tmpdir(), 'orvane-toolchains-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const versions = join(home, '.nvm/versions/node');
  // v20.11.1 is the newest but has no bin folder, and "current" has no digit, so v18.20.4 wins.
  // Sorted as text, v9 would come before it.
  for (const name of ['v9.11.2/bin', 'v18.20.4/bin', 'v20.11.1', 'current/bin']) {
    mkdirSync(join(versions, name), { recursive: true });
  }
  expect(resolveToolchainPath({ HOME: home, PATH: '/own' })).toContain(`${versions}/v18.20.4/bin`);
  expect(['v20', '20.10.0', '20.9.3', '20.0.0'].sort(compareVersionDesc)[0]).toBe('20.10.0');
});

test('finds a command by the order of folders first', () => {
  const files = among('C:\\a\\npm.exe', 'C:\\b\\npm.cmd', 'C:\\b\\npm.exe');
  const find = (path: string) => findOnPath('npm', { PATH: path }, 'win32', files);
  // In C:\b the ending .cmd is tried before .exe, yet C:\a comes first with its .exe.
  expect([find('C:\\a;C:\\b'), find('C:\\b'), find('')]).toEqual([
    'C:\\a\\npm.exe',
    'C:\\b\\npm.cmd',
    undefined,
  ]);
});
