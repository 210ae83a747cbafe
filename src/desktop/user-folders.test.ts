/*
 * Checks that foldersInRegistry fills in variables, keeps spaces and umlauts in names and paths,
 * and copes with Windows line ends.
 */
import { expect, it } from 'vitest';

import { foldersInRegistry } from './user-folders';

it('reads where Windows keeps the folders of the user', () => {
  const text = [
    '',
    'HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders',
    '    Desktop    REG_EXPAND_SZ    %USERPROFILE%\\OneDrive\\Desktop',
    '    My Pictures    REG_SZ    D:\\Jürgens Bilder',
    '    Cache    REG_DWORD    0x1',
    '',
  ].join('\r\n');
  expect([...foldersInRegistry(text, { USERPROFILE: 'C:\\Users\\Jürgen' })]).toEqual([
    ['Desktop', 'C:\\Users\\Jürgen\\OneDrive\\Desktop'],
    ['My Pictures', 'D:\\Jürgens Bilder'],
  ]);
});
