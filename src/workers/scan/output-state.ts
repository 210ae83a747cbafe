import { hash } from 'node:crypto';
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

import type { WorkspaceOutputState } from '#shared/scan-work';

import { walkFiles } from './walk';

/** These say what to build. They are not what was built. */
const REQUIREMENT_ROOTS = ['specs', 'skills'];
const TOOL_FOLDERS: ReadonlySet<string> = new Set([
  '.git',
  '.idea',
  '.vscode',
  '.orvane',
  'node_modules',
  'vendor',
  'dist',
  'build',
  'target',
  'coverage',
  '.next',
  '.nuxt',
  '.gradle',
]);
/** Larger files are told apart by their size and time. */
const MAX_HASH_BYTES = 8 * 1024 * 1024;

const isRequirement = (path: string): boolean =>
  REQUIREMENT_ROOTS.includes(path.split('/', 1)[0]?.toLowerCase() ?? '');

export function outputState(root: string): WorkspaceOutputState {
  const state = new Map<string, string>();
  const walk = {
    maxLevel: Infinity,
    enters: (name: string, path: string) =>
      !TOOL_FOLDERS.has(name.toLowerCase()) && !isRequirement(path),
  };
  for (const { path } of walkFiles(root, walk)) {
    if (isRequirement(path)) continue;
    try {
      state.set(path, fingerprintOf(join(root, path)));
    } catch {
      // It is gone already, or not for us to read.
    }
  }
  return state;
}

function fingerprintOf(file: string): string {
  const { size, mtimeMs } = statSync(file);
  return size > MAX_HASH_BYTES
    ? `${size}:${size}:${Math.trunc(mtimeMs)}`
    : `${size}:${hash('sha256', readFileSync(file))}`;
}
