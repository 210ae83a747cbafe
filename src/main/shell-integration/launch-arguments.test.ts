/*
 * Checks how launch arguments and links are turned into a folder to open, and how the application
 * recognises its own path. The working folder and, for the executable checks, the platform are
 * passed in, so those inputs do not depend on the machine.
 */
import { expect, it } from 'vitest';

import {
  isApplicationExecutablePath,
  isFocusDeepLink,
  parseWorkspacePath,
} from './launch-arguments';

// A bare 'site' is ignored, since only './', '../' or an absolute path marks a folder. An empty
// folder parameter still wins over path, because only a missing one falls through, and so nothing
// opens. The broken escape %E0%A4 makes that link count as no folder, and the search goes on to
// '/work'.
it.each([
  { args: ['orvane'], folder: undefined },
  { args: ['/opt/orvane', '--flag', '/projects/site'], folder: '/projects/site' },
  { args: ['/opt/orvane', '..'], folder: '/home' },
  { args: ['/opt/orvane', './site', '/later'], folder: '/home/me/site' },
  { args: ['/opt/orvane', 'site', ''], folder: undefined },
  { args: ['orvane://open?folder=/projects/a%20b'], folder: '/projects/a b' },
  { args: ['orvane', 'orvane://?path=site'], folder: '/home/me/site' },
  { args: ['orvane', 'orvane:///projects/a%20b'], folder: '/projects/a b' },
  { args: ['orvane', 'orvane://open/C:/work'], folder: '/home/me/C:/work' },
  { args: ['orvane', 'orvane://open?folder=&path=/work'], folder: undefined },
  { args: ['orvane', 'orvane:///%E0%A4', '/work'], folder: '/work' },
  { args: ['orvane', 'file:///projects/a%20b'], folder: '/projects/a b' },
  { args: ['orvane', 'orvane://signed-in?folder=/x'], folder: undefined },
])('finds the folder to open in $args', ({ args, folder }) => {
  expect(parseWorkspacePath(args, '/home/me')).toBe(folder);
});

it('takes bare paths only where they are allowed', () => {
  const explicit = { allowImplicitPath: false };
  expect(parseWorkspacePath(['orvane', '.', '/work'], '/home/me', explicit)).toBeUndefined();
  // Links are still followed when bare paths are not.
  expect(parseWorkspacePath(['orvane', 'orvane://open?folder=/a'], '/', explicit)).toBe('/a');
});

it('tells a link that only brings the application to the front', () => {
  // URL keeps the letter case of the host for a scheme of one's own, so the code has to lower it
  // before comparing.
  expect(isFocusDeepLink(['orvane', 'orvane://Signed-In/'])).toBe(true);
  expect(isFocusDeepLink(['orvane', 'orvane://open?folder=/a', 'signed-in'])).toBe(false);
});

// Inside a macOS bundle every path counts as the application. Both sides are compared with a
// closing separator, so '/Apps/Orvane.apps/' does not begin with '/Apps/Orvane.app/'.
it.each([
  { candidate: '/opt/orvane/./orvane', executable: '/opt/orvane/orvane', same: true },
  { candidate: '/opt/orvane', executable: '/opt/orvane/orvane', same: false },
  { candidate: '/Apps/Orvane.app/x', executable: '/Apps/Orvane.app/Contents/MacOS/O', same: true },
  { candidate: '/Apps/Orvane.apps', executable: '/Apps/Orvane.app/Contents/MacOS/O', same: false },
  { candidate: ' ', executable: '/opt/orvane', same: false },
])('knows the application itself: $candidate', ({ candidate, executable, same }) => {
  expect(isApplicationExecutablePath(candidate, executable, 'darwin')).toBe(same);
});

it('ignores letter case on Windows', () => {
  // Both sides become 'c:\orvane\o.exe': win32 resolving turns the slashes, and lowering removes
  // the case.
  expect(isApplicationExecutablePath('c:\\ORVANE\\o.exe', 'C:/Orvane/O.exe', 'win32')).toBe(true);
});
