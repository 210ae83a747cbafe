/*
 * Checks that paths with awkward characters survive in the texts that start Orvane: the Unix
 * launcher, the Windows launcher and the desktop entry. The Unix script is really run, while the
 * other two are compared as text.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, it } from 'vitest';

import { desktopEntry, unixLauncher, windowsLauncher } from './start-command';

it.skipIf(process.platform === 'win32')('starts from a folder of any name', () => {
  const root = mkdtempSync(join(tmpdir(), 'orvane-test-'));
  // Quotes, a variable, backticks, a percent sign and a final backslash would each break or run
  // something if the script quoted them badly.
  const folder = join(root, `it's $HOME "\`touch x\`" %1 \\`);
  const bin = join(folder, 'node_modules/.bin');
  mkdirSync(bin, { recursive: true });
  const put = (path: string, text: string) => {
    writeFileSync(path, text);
    chmodSync(path, 0o755);
  };
  put(join(bin, 'node'), `#!/bin/sh\nprintf '<%s>' "$@"\n`);
  put(join(root, 'orvane'), unixLauncher({ folder, node: 'node' }));
  const written = execFileSync(join(root, 'orvane'), ['a folder', '$x'], { encoding: 'utf8' });
  const [setup, start] = ['setup.mjs', 'start.mjs'].map((name) => join(folder, 'scripts', name));
  expect(written).toBe(`<${setup}><--unless-open><${start}><a folder><$x>`);
  rmSync(root, { recursive: true });
});

it('leaves nothing in a Windows path to act', () => {
  const text = windowsLauncher({ folder: 'D:\\100%PATH%', node: 'D:\\node.exe' }, 'C:\\');
  // Two percent signs in the folder, named for two scripts, give four doubled ones. The single one
  // belongs to %*, which passes the arguments on.
  expect(text.match(/%+/g)).toEqual(['%%', '%%', '%%', '%%', '%']);
});

it('leaves the name of the user out of what Windows reads', () => {
  const home = 'C:\\Users\\Jürgen';
  const command = { folder: `${home}\\orvane`, node: 'C:\\Program Files\\node.exe' };
  const text = windowsLauncher(command, `${home}\\.orvane\\bin`);
  // Four steps up from .orvane\bin in the home lead to the root of the drive. %~dp0 already ends
  // with a backslash, so none follows it.
  expect(text).toContain('"%~dp0..\\..\\..\\..\\Program Files\\node.exe"');
  expect(text).toContain('"%~dp0..\\..\\orvane\\scripts\\start.mjs" %*');
});

// Exec text is escaped twice, once for the quotes and once for the value: $ becomes \\$ and one
// backslash becomes four. A percent sign is doubled, as a single one begins a code like %U.
it.each([
  ['/home/me/.orvane/bin/orvane', '/home/me/.orvane/bin/orvane %U'],
  ['/home/50%/orvane', '/home/50%%/orvane %U'],
  ['/home/my self/orvane', '"/home/my self/orvane" %U'],
  ['/home/a$b`c"d\\e/orvane', '"/home/a\\\\$b\\\\`c\\\\"d\\\\\\\\e/orvane" %U'],
  ['/home/a\nHidden=true/orvane', '"/home/a\\nHidden=true/orvane" %U'],
])('the entry starts %j', (launcher, exec) => {
  const lines = desktopEntry(launcher, '/orvane.svg', true).split('\n');
  expect(lines).toContain(`Exec=${exec}`);
  // The same count for every row shows that a line break in the path cannot add a line such as
  // Hidden=true.
  expect(lines).toHaveLength(12);
});
