import { lstatSync, type Stats } from 'node:fs';
import { join } from 'node:path';

import { looksLikeToolFolder } from '#shared/skipped-folders';
import type { WorkspaceOutputState } from '#shared/worker-calls/scan';

import { hashOf } from './file-hash';
import { walkFiles } from './walk';

/** These say what to build. They are not what was built. */
const REQUIREMENT_ROOTS = ['specs', 'skills'];
const TOOL_FOLDERS: ReadonlySet<string> = new Set([
  '.git',
  '.idea',
  '.vscode',
  '.orvane',
  'node_modules',
  '.next',
  '.nuxt',
  '.gradle',
  '.angular',
  '.venv',
  'venv',
  '__pycache__',
  '.pytest_cache',
]);
/** Larger files are told apart by their size and time. */
const MAX_HASH_BYTES = 8 * 1024 * 1024;

const isRequirement = (path: string): boolean =>
  REQUIREMENT_ROOTS.includes(path.split('/', 1)[0]?.toLowerCase() ?? '');
/** "out" has always counted as work. */
const isToolFolder = (path: string): boolean => {
  const name = path.slice(path.lastIndexOf('/') + 1).toLowerCase();
  return TOOL_FOLDERS.has(name) || (name !== 'out' && looksLikeToolFolder(path.toLowerCase()));
};

export function outputState(root: string): WorkspaceOutputState {
  const state = new Map<string, string>();
  for (const path of outputFiles(root)) {
    try {
      const file = join(root, path);
      state.set(path, fingerprintOf(file, lstatSync(file)));
    } catch {
      // It is gone already, or not for us to read.
    }
  }
  return state;
}

/** The files that are the output of work: all of them, or what is at a path and below it. */
export function* outputFiles(root: string, scope = ''): Generator<string> {
  const names = scope.split('/');
  const above = names.slice(1).map((_name, at) => names.slice(0, at + 1).join('/'));
  if (isRequirement(scope) || above.some(isToolFolder)) return;
  if (scope) {
    const stats = lstatSync(join(root, scope), { throwIfNoEntry: false });
    if (stats?.isFile()) yield scope;
    if (!stats?.isDirectory() || isToolFolder(scope)) return;
  }
  const walk = {
    maxLevel: Infinity,
    enters: (_name: string, path: string) => !isToolFolder(path) && !isRequirement(path),
  };
  for (const { path } of walkFiles(root, walk, scope)) if (!isRequirement(path)) yield path;
}

export const fingerprintOf = (file: string, stats: Stats): string =>
  stats.size > MAX_HASH_BYTES
    ? `${stats.size}:${stats.size}:${Math.trunc(stats.mtimeMs)}`
    : `${stats.size}:${hashOf(file, stats)}`;
