import { hash } from 'node:crypto';
import { lstatSync, readFileSync, type Stats } from 'node:fs';
import { join } from 'node:path';

import { pathTest } from '#shared/agent/path-patterns';
import type { FileHashes } from '#shared/scan-work';

import { isSkippedFolder, walkFiles } from './walk';

const MAX_LEVEL = 12;
const MAX_FILES = 4000;
const MAX_FILE_BYTES = 2_000_000;
const MAX_BYTES = 64_000_000;

/** The hashes of a folder's files, as many as it takes to tell what a command changed. */
export function hashFiles(root: string, protectedPaths: readonly string[]): FileHashes {
  const hashes = new Map<string, string>();
  const isProtected = pathTest(protectedPaths);
  const walk = { maxLevel: MAX_LEVEL, enters: (name: string) => !isSkippedFolder(name) };
  let bytes = 0;
  for (const { path } of walkFiles(root, walk)) {
    if (hashes.size >= MAX_FILES || bytes >= MAX_BYTES) break;
    if (isProtected(path)) continue;
    try {
      const file = join(root, path);
      const stats = lstatSync(file);
      if (stats.size > MAX_FILE_BYTES || bytes + stats.size > MAX_BYTES) continue;
      hashes.set(path, hashOf(file, stats));
      bytes += stats.size;
    } catch {
      // It is gone already, or not for us to read.
    }
  }
  return hashes;
}

interface KnownHash {
  readonly stamp: string;
  readonly hash: string;
}

/** What was hashed before and has not changed since: a scan costs little more than what changed. */
const known = new Map<string, KnownHash>();
const MAX_KNOWN = 50_000;
/** A file can change twice within one tick of its clock. */
const CLOCK_TICK_MS = 100;

function hashOf(file: string, { size, ino, mtimeMs, ctimeMs }: Stats): string {
  const stamp = `${size} ${ino} ${mtimeMs} ${ctimeMs}`;
  const before = known.get(file);
  if (before?.stamp === stamp) return before.hash;
  const isSettled = Date.now() - ctimeMs > CLOCK_TICK_MS;
  const digest = hash('sha256', readFileSync(file));
  if (known.size >= MAX_KNOWN) known.clear();
  if (isSettled) known.set(file, { stamp, hash: digest });
  return digest;
}
