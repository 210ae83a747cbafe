import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeEach, expect, it, vi } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { runSystemTool } from './run-system-tool';
import { shellIntegration } from './shell-integration';
import { isInsidePath } from './temporary-place';

vi.mock('./run-system-tool');

const home = useTemporaryDataFolder();
const fake = createFakeDesktop({ folders: { home } });
fake.app.packaged = true;
installDesktop(fake);
afterAll(() => installDesktop(undefined));

const entry = join(home, '.local/share/applications/orvane.desktop');
let defaults: Record<string, string>;
beforeEach(async () => {
  // An empty value makes the entry go to .local/share under the home, where the constant above
  // expects it.
  vi.stubEnv('XDG_DATA_HOME', '');
  fake.app.folder = '/opt/orvane';
  defaults = {};
  // Plays xdg-mime on the record. A query has the type as its last argument, and 'default' has the
  // entry first and the type second. Any other call, such as update-desktop-database, lets Orvane
  // take over folders. The answer must be a promise, as callers chain catch to it.
  vi.mocked(runSystemTool).mockImplementation(async (_program, [verb, ...args]) => {
    const [first = '', second = ''] = args;
    if (verb === 'query') return defaults[second] ?? '';
    if (verb === 'default') defaults[second] = first;
    // A desktop without a choice of the user takes the entry that came last.
    else defaults['inode/directory'] = 'orvane.desktop';
    return '';
  });
  // Removes the files of the test before. An entry with unchanged text would not be written again,
  // and the takeover of folders would not happen.
  await shellIntegration.unregister();
});

it.runIf(process.platform === 'linux')('leaves folders to the file manager', async () => {
  // With a file manager present, the entry may offer folders too. The update then gives them to
  // Orvane, and registering has to hand them back.
  defaults['inode/directory'] = 'files.desktop';
  await shellIntegration.register();
  expect(defaults).toEqual({
    'inode/directory': 'files.desktop',
    'x-scheme-handler/orvane': 'orvane.desktop',
  });
  expect(readFileSync(entry, 'utf8')).toContain('MimeType=inode/directory;');
  const all = { contextMenu: true, protocol: true, cli: true };
  expect(await shellIntegration.getStatus()).toEqual(all);
  await shellIntegration.unregister();
  expect(await shellIntegration.getStatus()).toMatchObject({ contextMenu: false, cli: false });
});

it.runIf(process.platform === 'linux')('does not become the file manager', async () => {
  await shellIntegration.register();
  // No program for folders is known here, so the entry names the link scheme alone.
  expect(readFileSync(entry, 'utf8')).toContain('MimeType=x-scheme-handler/orvane;');
});

it('leads nobody to a folder that will soon be gone', async () => {
  // This folder lies in the temporary home, so register stops before it writes a launcher.
  fake.app.folder = join(home, 'unpacked');
  await shellIntegration.register();
  expect(await shellIntegration.getStatus()).toMatchObject({ cli: false });
});

// A folder counts as inside itself, and a trailing slash changes nothing. '/tmpfiles' merely
// shares its first letters with '/tmp'.
it.each([
  ['/tmp/a', '/tmp', 'linux', true],
  ['/tmp', '/tmp/', 'linux', true],
  ['/tmpfiles', '/tmp', 'linux', false],
  ['/a', '/', 'linux', true],
  ['c:\\TEMP\\a', 'C:/Temp', 'win32', true],
] as const)('%s inside %s on %s: %s', (path, parent, platform, isInside) => {
  expect(isInsidePath(path, parent, platform)).toBe(isInside);
});
