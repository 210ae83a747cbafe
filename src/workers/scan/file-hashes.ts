/*
 * Takes a fingerprint of a workspace and compares it with an earlier one. hashFiles walks the
 * folder within fixed limits and hashes what is neither skipped nor protected. lookAt packs the
 * result into a string that the caller keeps and hands back as before, so no state of a look is
 * held here.
 */
import { lstatSync } from 'node:fs';

import { pathTest } from '#shared/agent/path-patterns';
import type { ScanCalls, WorkspaceLook } from '#shared/worker-calls/scan';

import { hashOf } from './file-hash';
import { skippedIn, walkFiles } from './walk';

const MAX_LEVEL = 12;
const MAX_FILES = 4000;
const MAX_FILE_BYTES = 2_000_000;
const MAX_BYTES = 64_000_000;

/** Looks at a workspace, and counts what has changed since the look before. */
export async function lookAt({
  root,
  protectedPaths,
  before,
}: ScanCalls['look']['input']): Promise<WorkspaceLook> {
  const now = await hashFiles(root, protectedPaths);
  const seen = JSON.stringify([...now]);
  // A first look has nothing to compare with and reports no change.
  if (before === undefined || before === seen) return { seen, changed: 0 };
  const earlier = new Map<string, string>(JSON.parse(before));
  const removed = earlier.keys().filter((path) => !now.has(path));
  // A new file has no earlier hash, so it differs and counts too.
  const changed = now.entries().filter(([path, digest]) => earlier.get(path) !== digest);
  return { seen, changed: [...removed, ...changed].length };
}

/** The hashes of files by their paths. */
export async function hashFiles(
  root: string,
  protectedPaths: readonly string[],
): Promise<ReadonlyMap<string, string>> {
  const hashes = new Map<string, string>();
  const isProtected = pathTest(protectedPaths);
  const isSkipped = await skippedIn(root, MAX_LEVEL);
  const walk = {
    maxLevel: MAX_LEVEL,
    enters: (_name: string, path: string) => !isSkipped(path),
  };
  let bytes = 0;
  for (const { path } of walkFiles(root, walk)) {
    if (hashes.size >= MAX_FILES || bytes >= MAX_BYTES) break;
    if (isProtected(path)) continue;
    try {
      const file = `${root}/${path}`;
      const stats = lstatSync(file);
      // Passes over this file only: a smaller one may still fit into the rest of the 64 million
      // bytes.
      if (stats.size > MAX_FILE_BYTES || bytes + stats.size > MAX_BYTES) continue;
      // Hashing comes before counting, so a file that fails to read uses up none of the limit.
      hashes.set(path, hashOf(file, stats));
      bytes += stats.size;
    } catch {
      // It is gone already, or not for us to read.
    }
  }
  return hashes;
}
