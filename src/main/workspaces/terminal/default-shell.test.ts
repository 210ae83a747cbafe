/*
 * Checks which shell is chosen and how it is started, with platform, environment and existing
 * programs passed in, so that the Windows rows run on any system.
 */
import { expect, it } from 'vitest';

import { defaultShell, shellArguments } from './default-shell';

// The second row drops the empty PATH entry, misses /opt/fish, finds /bin/fish and still answers
// "fish", the name as given. Where nothing exists, the last candidate is the answer.
it.each<[system: NodeJS.Platform, env: NodeJS.ProcessEnv, programs: string[], shell: string]>([
  ['linux', { SHELL: '/bin/fish' }, ['/bin/fish', '/bin/bash'], '/bin/fish'],
  ['linux', { SHELL: 'fish', PATH: ':/opt:/bin' }, ['/bin/fish', '/bin/bash'], 'fish'],
  ['linux', { ORVANE_TERMINAL_SHELL: '/gone', SHELL: '' }, ['/bin/zsh'], '/bin/zsh'],
  ['darwin', {}, [], '/bin/bash'],
  ['win32', { COMSPEC: 'C:\\cmd.exe' }, ['C:\\cmd.exe', 'C:\\powershell.exe'], 'C:\\cmd.exe'],
  ['win32', { Path: 'C:\\a;C:\\b' }, ['C:\\b\\powershell.exe'], 'powershell.exe'],
  [
    'win32',
    { ORVANE_TERMINAL_SHELL: 'pwsh', PATH: 'C:\\b', PATHEXT: '.exe' },
    ['C:\\b\\pwsh.exe'],
    'pwsh',
  ],
  ['win32', {}, [], 'cmd.exe'],
])('on %s with %j and %j it is %s', (platform, env, programs, shell) => {
  const isThere = (file: string) => programs.includes(file);
  expect(defaultShell({ platform, env, isThere })).toBe(shell);
});

// Only names ending in powershell or powershell.exe, in any case, get switches on Windows;
// elsewhere just the missing terminal matters.
it.each<[shell: string, pty: boolean, system: NodeJS.Platform, args: string[]]>([
  ['/bin/bash', true, 'linux', []],
  ['/bin/bash', false, 'darwin', ['-i']],
  ['C:\\PowerShell.EXE', true, 'win32', ['-NoLogo']],
  ['powershell', false, 'win32', ['-NoLogo', '-NoExit']],
  ['cmd.exe', false, 'win32', []],
])('starts %s in a terminal: %s, on %s with %j', (shell, pty, platform, args) => {
  expect(shellArguments(shell, pty, platform)).toEqual(args);
});
