import { mkdirSync, readFileSync } from 'node:fs';
import { join, posix, resolve, win32 } from 'node:path';

import { replaceFileSync } from '#node/files/replace-file';
import { messageOf } from '#shared/errors';

import { desktopIfAny } from '../../desktop/desktop';
import { makePrivate } from './private-files';
import { terminal } from './terminal';

/** Where the application keeps everything that outlives it. All paths are absolute. */
export interface AppPaths {
  /** The data folder, which holds all others. */
  readonly root: string;
  readonly data: string;
  readonly logs: string;
  /** Task workspaces that the application makes itself. The user may move this folder. */
  readonly workspaces: string;
  /** Where it lay before. Tasks from then still have their files there. */
  readonly earlierWorkspaces: readonly string[];
  readonly config: string;
  readonly workflows: string;
  readonly backups: string;
  /** The database of whoever works without an account. */
  readonly dbFile: string;
  readonly vectorIndex: string;
  readonly checkpointObjects: string;
}

let paths: AppPaths | undefined;

/** The same record for the life of the process: a moved workspaces folder counts from the next start. */
export function getAppPaths(): AppPaths {
  paths ??= locateAppPaths();
  return paths;
}

function locateAppPaths(): AppPaths {
  const automated =
    process.env['ORVANE_SMOKE_TEST'] === '1' || process.env['ORVANE_E2E_TEST'] === '1';
  const root = locateDataFolder(automated ? process.env['ORVANE_SMOKE_USER_DATA'] : undefined);
  const data = join(root, 'data');
  return {
    root,
    data,
    logs: join(root, 'logs'),
    workspaces: automated ? join(root, 'workspaces') : resolveWorkspacesDir(root),
    earlierWorkspaces: automated ? [] : readWorkspaceRoots(root).earlier,
    config: join(root, 'config'),
    workflows: join(root, 'workflows'),
    backups: join(root, 'backups'),
    dbFile: join(data, 'orvane.db'),
    vectorIndex: join(data, 'vector-index'),
    checkpointObjects: join(data, 'checkpoint-objects'),
  };
}

function locateDataFolder(isolated: string | undefined): string {
  const app = desktopIfAny()?.app;
  if (!isolated) return app?.folders.userData ?? resolve('.orvane');
  const folder = resolve(isolated);
  try {
    app?.setUserDataFolder(folder);
  } catch {
    // Only the desktop's own files stay where they were; everything of ours goes to the folder.
  }
  return folder;
}

/** The workspaces folder that the user chose, or the one inside the data folder. */
export const resolveWorkspacesDir = (root: string): string =>
  readWorkspaceRoots(root).chosen ?? join(root, 'workspaces');

function readWorkspaceRoots(root: string): { chosen?: string; earlier: readonly string[] } {
  try {
    const stored: unknown = JSON.parse(readFileSync(workspaceRootFile(root), 'utf8'));
    const { workspaceRoot, earlier }: { workspaceRoot?: unknown; earlier?: unknown } =
      Object(stored);
    const isPath = (path: unknown) => typeof path === 'string' && path.trim() !== '';
    return {
      ...(isPath(workspaceRoot) && { chosen: String(workspaceRoot).trim() }),
      earlier: Array.isArray(earlier) ? earlier.filter(isPath) : [],
    };
  } catch {
    // No choice yet, or a broken file: neither may keep the application from starting.
    return { earlier: [] };
  }
}

export function defaultWorkspacesDir(): string {
  return join(getAppPaths().root, 'workspaces');
}

/** Stores a tested folder, or null for the default one. It counts from the next start. */
export function setStoredWorkspaceRoot(workspaceRoot: string | null): void {
  const { root, config, workspaces, earlierWorkspaces } = getAppPaths();
  mkdirSync(config, { recursive: true });
  const next = workspaceRoot ?? defaultWorkspacesDir();
  const earlier = [...new Set([workspaces, ...earlierWorkspaces])].filter((path) => path !== next);
  replaceFileSync(workspaceRootFile(root), JSON.stringify({ workspaceRoot, earlier }, null, 2));
}

/** A file and not a setting: it must be known before any database is open. */
function workspaceRootFile(root: string): string {
  return join(root, 'config', 'workspace-root.json');
}

/**
 * Creates the folders. Only that of the workspaces may be one that the user shares with others. It
 * may also lie on a disk that is not connected: then it is missing, and the rest works without it.
 */
export function ensureAppDirectories(): AppPaths {
  const found = getAppPaths();
  const { root, data, logs, workspaces, config, workflows, backups, vectorIndex } = found;
  const own = [root, data, logs, config, workflows, backups, vectorIndex];
  for (const folder of own) mkdirSync(folder, { recursive: true });
  try {
    mkdirSync(workspaces, { recursive: true });
  } catch (error) {
    terminal.warn(`The folder for workspaces cannot be reached: ${messageOf(error)}`);
  }
  try {
    own.forEach(makePrivate);
  } catch (error) {
    // Some file systems know no rights.
    terminal.warn(`Other users of this machine may be able to read ${root}: ${messageOf(error)}`);
  }
  return found;
}

/** Two paths name the same place when their keys are equal. Compare paths in no other way. */
export function canonicalPathKey(
  path: string,
  platform: NodeJS.Platform = process.platform,
): string {
  const absolute = (platform === 'win32' ? win32 : posix).resolve(path);
  const key = absolute.replaceAll('\\', '/').replace(/\/+$/, '');
  return platform === 'linux' ? key : key.toLowerCase();
}
