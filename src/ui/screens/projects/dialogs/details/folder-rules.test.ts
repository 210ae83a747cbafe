/*
 * Checks the path helpers and the folder verdict as plain functions, with no folder on disk. The
 * path cases run both ways, joining first and then splitting the result, so Unix, drive and
 * network paths must come back as the same parent and name.
 */
import { folderVerdict, joinPath, splitPath } from './folder-rules';

it.each([
  ['/home/ada', 'shop', '/home/ada/shop'],
  ['/', 'shop', '/shop'],
  ['C:\\', 'shop', 'C:\\shop'],
  ['C:\\Users\\ada', 'shop', 'C:\\Users\\ada\\shop'],
  ['\\\\server\\work', 'shop', '\\\\server\\work\\shop'],
])('joins %s and %s, and parts them again', (parent, name, path) => {
  expect(joinPath(parent, name)).toBe(path);
  expect(splitPath(path)).toEqual({ parent, name });
});

it('has no path while a part of it is missing', () => {
  expect(joinPath(' ', 'shop')).toBe('');
  expect(joinPath('/home', ' ')).toBe('');
});

it.each([
  [{ exists: false }, { kind: 'new' }],
  [{ empty: true }, { kind: 'empty' }],
  [{}, { kind: 'adopt', hasSpecs: true }],
  [
    { isDirectory: false, projectName: 'Shop' },
    { kind: 'blocked', message: /^A file with/ },
  ],
  [
    { empty: true, projectName: 'Shop' },
    { kind: 'blocked', message: /“Shop”\.$/ },
  ],
])('judges a folder: %o', (found, { message, ...verdict }: { kind: string; message?: RegExp }) => {
  // A folder with files and specs that no project owns. The rows override single fields of it, so
  // the row `{}` is the plain "adopt" case.
  const folder = { path: '/p', exists: true, isDirectory: true, empty: false, hasSpecs: true };
  const judged = folderVerdict({ ...folder, projectName: null, ...found });
  expect(judged).toMatchObject(verdict);
  // The message is matched by pattern, apart from the rest of the verdict, and just for the
  // blocked rows.
  if (message) expect(Object(judged).message).toMatch(message);
});
