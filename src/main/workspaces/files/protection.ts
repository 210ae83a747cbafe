import { realpath, stat } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';

import { isFolderOfPattern, isProtectedPath } from '#shared/agent/path-patterns';

import { nearestExistingAncestor } from '../../security/path-guard';
import { findCovered } from './folder-scans';

/**
 * Whether a change at a path would take more than the path: the workspace itself, or something that
 * the patterns protect. The path is absolute and inside the workspace.
 */
export async function takesProtected(
  root: string,
  path: string,
  patterns: readonly string[],
): Promise<boolean> {
  const places = await placesOf(root, path);
  for (const place of [...places, ...placesOfGit(places)]) {
    if (place === '' || isFolderOfPattern(place, patterns)) return true;
    if (foldersAbove(place).some((folder) => isProtectedFolder(folder, patterns))) return true;
  }
  for (const place of places) {
    const isFolder = (await stat(path).catch(() => undefined))?.isDirectory();
    if (isFolder && (await findCovered(root, place, patterns))) return true;
  }
  return false;
}

/** Whether a pattern covers the path, be it by its own name or by that of the file it leads to. */
export async function isProtectedPlace(
  root: string,
  path: string,
  patterns: readonly string[],
): Promise<boolean> {
  const places = await placesOf(root, path);
  return [...places, ...placesOfGit(places)].some((place) => isProtectedPath(place, patterns));
}

/**
 * The data of git in repositories below the workspace, as if it were the workspace's own: it can make
 * git run programs wherever it lies.
 */
const placesOfGit = (places: readonly string[]): string[] =>
  places.flatMap((place) => /\/(\.git(?:\/.*)?)$/i.exec(place)?.[1] ?? []);

/** The path below the workspace as it is written, and last as it is once links are followed. */
export async function placesOf(root: string, path: string): Promise<readonly string[]> {
  const existing = nearestExistingAncestor(path) ?? root;
  const real = join(await realpath(existing), relative(existing, path));
  const realRoot = await realpath(root).catch(() => root);
  const places = [relative(root, path), relative(realRoot, real)];
  return [...new Set(places.map((place) => place.replaceAll(sep, '/')))];
}

const isProtectedFolder = (folder: string, patterns: readonly string[]): boolean =>
  isProtectedPath(folder, patterns) || isFolderOfPattern(folder, patterns);

/** "a/b/c" lies in "a" and "a/b". */
const foldersAbove = (path: string): string[] =>
  path
    .split('/')
    .slice(0, -1)
    .map((_name, index, names) => names.slice(0, index + 1).join('/'));
