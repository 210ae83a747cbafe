import { readdirSync, type Dirent } from 'node:fs';
import { join } from 'node:path';

import { toolFolders } from '#node/files/tool-folders';
import { isAlwaysSkipped, looksLikeToolFolder } from '#shared/skipped-folders';

export interface FoundFile {
  /** Below the root, with "/" between its parts. */
  readonly path: string;
  readonly name: string;
}

export interface Walk {
  /** The folder that the walk starts in is level 0. */
  readonly maxLevel: number;
  readonly enters: (name: string, path: string) => boolean;
}

/** Tells by their paths which folders hold what tools made or fetched, down to the deepest level. */
export async function skippedIn(
  root: string,
  deepest?: number,
): Promise<(path: string) => boolean> {
  const { paths, isWhole } = await toolFolders(root, deepest);
  return (path) =>
    isAlwaysSkipped(path) || paths.has(path) || (!isWhole && looksLikeToolFolder(path));
}

/**
 * The regular files of a folder, depth first and in the order of the system. Links are neither
 * followed nor listed: they may lead anywhere.
 */
export function* walkFiles(root: string, walk: Walk, folder = '', level = 0): Generator<FoundFile> {
  for (const entry of readFolder(join(root, folder))) {
    const { name } = entry;
    const path = folder ? `${folder}/${name}` : name;
    if (entry.isFile()) yield { path, name };
    else if (entry.isDirectory() && level < walk.maxLevel && walk.enters(name, path)) {
      yield* walkFiles(root, walk, path, level + 1);
    }
  }
}

/** Empty for a folder that cannot be read. */
export function readFolder(path: string): Dirent[] {
  try {
    return readdirSync(path, { withFileTypes: true });
  } catch {
    return [];
  }
}
