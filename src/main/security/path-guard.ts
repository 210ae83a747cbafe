import { existsSync, lstatSync, readlinkSync } from 'node:fs';
import { dirname, isAbsolute, parse, relative, resolve, sep, win32 } from 'node:path';

import { getAppPaths } from '../core/paths';

/** A path was refused because it leaves the folder that it belongs to. */
export class PathSecurityError extends Error {
  override readonly name = 'PathSecurityError';
}

/**
 * The absolute path of a target inside a folder, as written, or a `PathSecurityError` when it leads
 * out of the folder, through ".." or through a link. The target need not exist. Both kinds of slash
 * separate; an absolute path is accepted inside the folder.
 */
export function resolveWithin(root: string, target: string): string {
  const folder = resolve(root);
  const path = resolve(folder, normalizePortableTarget(target));
  if (!isStaticallyWithin(folder, path)) {
    throw new PathSecurityError(`Path "${target}" escapes the allowed root "${root}"`);
  }
  if (!isStaticallyWithin(followLinks(folder), followLinks(path))) {
    throw new PathSecurityError(
      `Path "${target}" resolves via symlink to outside the allowed root "${root}"`,
    );
  }
  return path;
}

/** The same under the name that workspace features call it by. */
export { resolveWithin as resolveInWorkspace };

export function isWithinWorkspaces(path: string): boolean {
  const { workspaces, earlierWorkspaces } = getAppPaths();
  return [workspaces, ...earlierWorkspaces].some((root) => {
    try {
      return Boolean(resolveWithin(root, path));
    } catch {
      return false;
    }
  });
}

/** The target with this system's separators. Forms that mean something else elsewhere are refused. */
export function normalizePortableTarget(target: string): string {
  if (isAbsolute(target)) return target;
  if (win32.isAbsolute(target)) {
    throw new PathSecurityError(
      `Path "${target}" uses an absolute path for another operating system`,
    );
  }
  if (/^[A-Za-z]:/.test(target)) {
    throw new PathSecurityError(`Path "${target}" uses a drive-relative Windows path`);
  }
  return target.replace(/[\\/]+/g, sep);
}

/** Whether a path lies in a folder by its text alone. Both are absolute. */
export function isStaticallyWithin(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return !way.startsWith('..') && !isAbsolute(way);
}

/** The path itself or the nearest folder above it that exists, if any does. */
export function nearestExistingAncestor(path: string): string | undefined {
  if (existsSync(path)) return path;
  const parent = dirname(path);
  return parent === path ? undefined : nearestExistingAncestor(parent);
}

/** More than any system follows: a path with more of them opens nothing. */
const MAX_LINKS = 100;

/**
 * Where a write to the path would end. Unlike the system's own answer this covers what does not
 * exist yet: the end of the path, and a link to a file that the write would create.
 */
export function followLinks(path: string): string {
  let { place, names } = split(path);
  let links = 0;
  while (names.length > 0 && links <= MAX_LINKS) {
    const next = resolve(place, names.shift() ?? '');
    const link = linkTarget(next);
    if (link === undefined) {
      place = next;
    } else {
      links++;
      const target = split(link);
      place = target.place || place;
      names = [...target.names, ...names];
    }
  }
  return names.length === 0 ? place : path;
}

/** Where a path starts, and the names on its way. Only a link may still hold ".." among them. */
function split(path: string): { place: string; names: string[] } {
  const { root } = parse(path);
  return { place: root, names: path.slice(root.length).split(sep).filter(Boolean) };
}

function linkTarget(path: string): string | undefined {
  try {
    return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink()
      ? readlinkSync(path)
      : undefined;
  } catch {
    return undefined;
  }
}
