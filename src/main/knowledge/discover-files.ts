import { readdir, stat } from 'node:fs/promises';
import { extname, isAbsolute, join, relative, sep } from 'node:path';

import type { SkippedFile } from '#shared/records/knowledge';

import { PathSecurityError, resolveWithin } from '../security/path-guard';
import { fileFailure } from './file-failure';

/** The files that can be taken in, by the ends of their names. */
export const SUPPORTED_EXTENSIONS =
  'pdf docx txt md markdown json csv ts tsx js jsx html css scss yml yaml xml sql log xlsx pptx'.split(
    ' ',
  );

/** What programs make, never people. */
const SKIPPED_FOLDERS =
  '.git node_modules dist build out coverage .angular .next .nuxt .turbo .venv venv'.split(' ');

/** Also of those that have not changed. */
const MOST_FILES = 1000;

/** A folder may hold any number of other files; nobody reads more lines than these. */
const MOST_SKIPPED = 200;

export function failIfCancelled(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new Error('RAG operation cancelled.');
}

export interface DiscoveredFiles {
  readonly files: readonly string[];
  readonly skipped: readonly SkippedFile[];
}

interface Limits {
  /** Files that are still as they were when they were read do not count. */
  readonly maxFiles: number;
  readonly maxDepth: number;
  readonly isUnchanged: (path: string) => Promise<boolean>;
}

/** Finds the files at the given places, all of them inside the root. */
export async function discoverFiles(
  root: string,
  paths: readonly string[],
  { maxFiles, maxDepth, isUnchanged }: Limits,
  signal?: AbortSignal,
): Promise<DiscoveredFiles> {
  const files = new Set<string>();
  let toRead = 0;
  const skipped: SkippedFile[] = [];
  let isFull = false;
  const skip = (path: string, reason: string) => {
    if (skipped.length < MOST_SKIPPED) skipped.push({ path: pathBelow(root, path), reason });
  };

  async function visit(target: string, depth: number): Promise<void> {
    failIfCancelled(signal);
    if (isFull) return;
    try {
      const path = resolveWithin(root, target);
      const found = await stat(path);
      if (found.isDirectory()) await visitFolder(path, depth);
      else if (found.isFile()) await visitFile(path);
    } catch (error) {
      failIfCancelled(signal);
      const isOutside = error instanceof PathSecurityError;
      skip(
        target,
        isOutside ? 'Path is outside the task workspace and was rejected.' : fileFailure(error),
      );
    }
  }

  async function visitFolder(path: string, depth: number): Promise<void> {
    if (depth > maxDepth) {
      skip(path, `Folder depth exceeds ${maxDepth}.`);
      return;
    }
    for (const name of (await readdir(path)).toSorted()) {
      if (!SKIPPED_FOLDERS.includes(name)) await visit(join(path, name), depth + 1);
    }
  }

  async function visitFile(path: string): Promise<void> {
    if (files.has(path)) return;
    if (!SUPPORTED_EXTENSIONS.includes(extname(path).slice(1).toLowerCase())) {
      skip(path, 'Unsupported file type.');
      return;
    }
    if (files.size < MOST_FILES && (await isUnchanged(path))) {
      files.add(path);
    } else if (toRead === maxFiles || files.size === MOST_FILES) {
      isFull = true;
      skipped.push({
        path: pathBelow(root, path),
        reason: `Only ${maxFiles} files are read at a time. This one and those after it are left.`,
      });
    } else {
      files.add(path);
      toRead++;
    }
  }

  for (const path of paths) await visit(path, 0);
  return { files: [...files], skipped };
}

/** What a folder holds below this is left: hardly anybody keeps documents there. */
const DEEPEST_FOLDER = 12;

/** The files at places that the user chose, in folders all that can be taken in. */
export async function filesAt(paths: readonly string[]): Promise<DiscoveredFiles> {
  const files: string[] = [];
  const skipped: SkippedFile[] = [];
  const limits = {
    maxFiles: MOST_FILES,
    maxDepth: DEEPEST_FOLDER,
    isUnchanged: () => Promise.resolve(false),
  };
  for (const path of paths) {
    // What can't be read is told when it is taken in.
    const isFolder = await stat(path)
      .then((found) => found.isDirectory())
      .catch(() => false);
    if (!isFolder) files.push(path);
    else {
      const found = await discoverFiles(path, ['.'], limits);
      files.push(...found.files);
      skipped.push(...found.skipped);
    }
  }
  return { files, skipped };
}

/** The path as seen from the root, with "/" on every system; the whole path outside of it. */
export function pathBelow(root: string, path: string): string {
  const way = relative(root, path);
  const isOutside = way.startsWith('..') || isAbsolute(way);
  return isOutside ? path : way.split(sep).join('/') || '.';
}
