/*
 * Tests the two halves of the workspace folder check. The judgement of the text takes the platform
 * as an argument, so paths of all three systems are tried on whichever one runs the tests. The
 * full check then works on real folders and links.
 */
import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';

import { expect, it } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { checkWorkspaceRoot, validateWorkspaceRoot } from './workspace-root';

const folder = useTemporaryDataFolder();

const fullPath = /full path/;
const drive = /inside a drive/;
const system = /operating system/;

// Null means accepted. The direction matters for the data folder: "/home/me" is refused because it
// contains "/home/me/.orvane", while a folder inside that one is accepted.
it.each<[string, string, RegExp | null]>([
  ['linux', '  ', /Choose a folder/],
  ['linux', 'work', fullPath],
  ['linux', '//', drive],
  ['linux', '/usr/local/work', system],
  ['linux', '/USR/work', null],
  ['linux', '/home/../usr/work', system],
  ['linux', '/home/..', drive],
  ['linux', '/home/me/..work', null],
  ['linux', '/var/tmp', null],
  ['linux', '/opt/orvane/work', /erased when Orvane updates/],
  ['linux', '/home/me', /Orvane’s own data/],
  ['linux', '/home/me/.orvane/work', null],
  ['darwin', '/Library/work', system],
  ['darwin', '/Users/me/Library/work', null],
  ['win32', 'D:', fullPath],
  ['win32', 'D:\\', drive],
  ['win32', 'C:/Windows/Temp', system],
  ['win32', 'D:\\work\\..\\..', drive],
  ['win32', '\\\\server\\', drive],
  ['win32', '\\\\server\\share', null],
])('on %s judges "%s"', (platform, path, refusal) => {
  const context = { platform, appDir: '/opt/orvane', userDataDir: '/home/me/.orvane' };
  const answer = validateWorkspaceRoot(path, context);
  if (refusal) expect(answer).toMatch(refusal);
  else expect(answer).toBeNull();
});

it.skipIf(process.platform === 'win32')(
  'follows links before it accepts or creates anything',
  async () => {
    // The full check asks the desktop for the application's folder.
    installDesktop(createFakeDesktop());
    mkdirSync(join(folder, 'data'));
    symlinkSync('/usr', join(folder, 'data/link'));
    // The path as written passes; followed, it becomes /usr/orvane-work and is refused before any
    // folder is made.
    expect(await checkWorkspaceRoot(join(folder, 'data/link/orvane-work'))).toMatch(system);
    expect(await checkWorkspaceRoot(join(folder, 'data/work'))).toBeNull();
  },
);
