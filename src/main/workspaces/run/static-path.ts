import { realpath, stat } from 'node:fs/promises';
import { join, normalize, relative, resolve, sep } from 'node:path';

import { isStaticallyWithin } from '../../security/path-guard';

/** The file that answers a request, by its real path, or the HTTP status that refuses it. */
export type StaticResolution =
  { readonly status: 200; readonly file: string } | { readonly status: 400 | 403 | 404 };

/** Finds the file of a folder that a request asks for. Nothing outside the folder is one. */
export async function resolveStaticPreviewFile(
  rootDir: string,
  requestUrl: string,
): Promise<StaticResolution> {
  const path = decode(requestUrl.split('?', 1)[0] ?? '');
  if (path === undefined) return { status: 400 };
  if (path.split(/[\\/]/).some(isHidden)) return { status: 403 };

  const root = await realpath(rootDir).catch(() => undefined);
  if (!root) return { status: 404 };
  const asked = resolve(root, normalize(path).replace(/^[\\/]+/, ''));
  if (!isStaticallyWithin(root, asked)) return { status: 403 };

  // Pages with a router of their own load from any path.
  for (const candidate of [asked, join(root, 'index.html')]) {
    const file = await existingFileWithin(root, candidate);
    if (file === 'outside') return { status: 403 };
    if (file) return { status: 200, file };
  }
  return { status: 404 };
}

/** Settings, passwords and the data of git have such names. ".." leads out of the folder. */
const isHidden = (name: string): boolean => name.startsWith('.') && name !== '.';

/** The real path of a file, or of a folder's start page. Links may lead outside of the root. */
export async function existingFileWithin(
  root: string,
  candidate: string,
): Promise<string | 'outside' | null> {
  try {
    let path = await realpath(candidate);
    if (!isStaticallyWithin(root, path)) return 'outside';
    if ((await stat(path)).isDirectory()) {
      path = await realpath(join(path, 'index.html'));
      if (!isStaticallyWithin(root, path)) return 'outside';
    }
    if (relative(root, path).split(sep).some(isHidden)) return 'outside';
    return (await stat(path)).isFile() ? path : null;
  } catch {
    return null;
  }
}

function decode(path: string): string | undefined {
  try {
    return decodeURIComponent(path);
  } catch {
    return undefined;
  }
}
