import { tmpdir } from 'node:os';
import { join, posix, win32 } from 'node:path';

/** Whether a path is a folder itself, or lies in it. */
export function isInsidePath(
  candidate: string,
  parent: string,
  platform: NodeJS.Platform = process.platform,
): boolean {
  const { resolve, sep } = platform === 'win32' ? win32 : posix;
  const [inner, outer] = [candidate, parent].map((path) => {
    const resolved = `${resolve(path)}${sep}`.replace(/[\\/]+$/, sep);
    return platform === 'win32' ? resolved.toLowerCase() : resolved;
  });
  return inner?.startsWith(outer ?? '') === true;
}

/** Whether the system may soon remove what lies there. */
export function isVolatileTempPath(candidate: string): boolean {
  const { TEMP, TMP, TMPDIR, LOCALAPPDATA } = process.env;
  const folders = [tmpdir(), TEMP, TMP, TMPDIR, LOCALAPPDATA && join(LOCALAPPDATA, 'Temp')];
  return folders.some((folder) => folder && isInsidePath(candidate, folder));
}
