import { mkdir, rm, stat, writeFile } from 'node:fs/promises';
import { join, posix, resolve, win32 } from 'node:path';

import { desktop } from '../../desktop/desktop';
import { getAppPaths } from '../core/paths';
import { followLinks } from './path-guard';

interface WorkspaceRootContext {
  readonly platform: string;
  /** The folder of the installed application. */
  readonly appDir?: string;
  /** The folder of the application's own data. */
  readonly userDataDir?: string;
}

/** The folders of each operating system. */
const PROTECTED_PREFIXES: Readonly<Record<string, readonly string[]>> = {
  win32: [
    'c:\\windows',
    'c:\\program files',
    'c:\\program files (x86)',
    'c:\\programdata',
    'c:\\$recycle.bin',
  ],
  darwin: ['/system', '/library', '/applications', '/private/var', '/usr', '/bin', '/sbin', '/etc'],
  linux: [
    '/usr',
    '/bin',
    '/sbin',
    '/etc',
    '/boot',
    '/proc',
    '/sys',
    '/dev',
    '/var/lib',
    '/lib',
    '/lib64',
  ],
};

/**
 * Why a folder cannot hold the managed workspaces, as a sentence for the user, or null when it can.
 * A folder that does not exist is created on the way.
 */
export async function checkWorkspaceRoot(candidate: string): Promise<string | null> {
  const folder = candidate.trim();
  const context = {
    platform: process.platform,
    appDir: desktop().app.folder,
    userDataDir: getAppPaths().root,
  };
  const refusal =
    validateWorkspaceRoot(folder, context) ??
    // Where links lead counts as much as what the path says.
    validateWorkspaceRoot(followLinks(resolve(folder)), context);
  if (refusal !== null) return refusal;
  if (await isFile(folder)) return 'That path is a file, not a folder.';
  try {
    await mkdir(folder, { recursive: true });
  } catch {
    return 'That folder could not be created. Choose somewhere you have permission to write.';
  }
  try {
    const probe = join(folder, `.orvane-write-test-${Date.now()}`);
    await writeFile(probe, 'ok');
    await rm(probe);
  } catch {
    return 'Orvane cannot write to that folder. Choose one you own.';
  }
  return null;
}

async function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    (found) => !found.isDirectory(),
    () => false,
  );
}

/** The part of the check that needs the text of the path only. */
export function validateWorkspaceRoot(
  candidate: string,
  { platform, appDir, userDataDir }: WorkspaceRootContext,
): string | null {
  const windows = platform === 'win32';
  const path = withoutDots(candidate.trim(), windows ? win32 : posix);
  const isInside = (child: string, parent: string) =>
    `${comparable(child, platform)}/`.startsWith(`${comparable(parent, platform)}/`);

  if (!path) return 'Choose a folder for your workspaces.';
  if (!(windows ? /^([a-z]:|\\\\[^\\/]+)[\\/]/i : /^\//).test(path)) {
    return windows
      ? 'Enter a full path, such as D:\\Orvane\\workspaces.'
      : 'Enter a full path, starting with /.';
  }
  if ((windows ? /^([a-z]:|\/\/[^/]+)$/i : /^$/).test(comparable(path, platform))) {
    return 'Pick a folder inside a drive, not the drive itself.';
  }
  if ((PROTECTED_PREFIXES[platform] ?? []).some((own) => isInside(path, own))) {
    return 'That folder belongs to the operating system. Choose somewhere in your own files.';
  }
  if (appDir && isInside(path, appDir)) {
    return 'That folder is part of the Orvane installation and would be erased when Orvane updates.';
  }
  if (userDataDir && isInside(userDataDir, path)) {
    return 'That folder contains Orvane’s own data. Choose a separate folder for workspaces.';
  }
  return null;
}

/** "/home/../usr" is "/usr". Nothing else about the path changes. */
const withoutDots = (path: string, { normalize }: typeof posix): string =>
  /(^|[\\/])\.\.?([\\/]|$)/.test(path) ? normalize(path) : path;

function comparable(path: string, platform: string): string {
  const plain = path.replaceAll('\\', '/').replace(/\/+$/, '');
  return platform === 'linux' ? plain : plain.toLowerCase();
}
