import { hash } from 'node:crypto';
import {
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  type Stats,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { threadId } from 'node:worker_threads';
import { gunzipSync, gzipSync } from 'node:zlib';

import type { ScanCalls } from '#shared/worker-calls/scan';

import { knownHash, readAndHash } from './file-hash';
import { fingerprintOf } from './output-state';
import { readFolder } from './walk';

// The contents of files, each once, under the names of their hashes: "ab/cdef….gz".

const MAX_KEPT_BYTES = 4 * 1024 * 1024;
const HASHED = /^\d+:([0-9a-f]{64})$/;
const SHARD = /^[0-9a-f]{2}$/;

const contentHash = (fingerprint: string): string | undefined => HASHED.exec(fingerprint)?.[1];
const placeOf = (store: string, digest: string): string =>
  join(store, digest.slice(0, 2), `${digest.slice(2)}.gz`);

/** Marks what is there as used, so that a clean-up under way leaves it alone. */
function isKept(store: string, digest: string): boolean {
  const now = new Date();
  try {
    utimesSync(placeOf(store, digest), now, now);
    return true;
  } catch {
    return false;
  }
}

function keep(store: string, digest: string, bytes: Buffer): void {
  if (isKept(store, digest)) return;
  const place = placeOf(store, digest);
  const draft = `${place}.${process.pid}-${threadId}.tmp`;
  try {
    mkdirSync(dirname(place), { recursive: true });
    writeFileSync(draft, gzipSync(bytes), { flush: true, mode: 0o600 });
    renameSync(draft, place);
  } catch (error) {
    rmSync(draft, { force: true });
    throw error;
  }
}

/** The fingerprint of the very bytes that are kept. A file that cannot be kept has one as well. */
export function keepAndFingerprint(store: string, file: string, stats: Stats): string {
  const digest = knownHash(file, stats);
  if (stats.size > MAX_KEPT_BYTES || (digest && isKept(store, digest))) {
    return fingerprintOf(file, stats);
  }
  const read = readAndHash(file, stats);
  try {
    keep(store, read.hash, read.bytes);
  } catch {
    // The full disk of today must not lose the record of what was done.
  }
  return `${read.bytes.length}:${read.hash}`;
}

/** Keeps the contents that a fingerprint names, where the file still has them. */
export function keepIfUnchanged(store: string, file: string, fingerprint: string): void {
  const digest = contentHash(fingerprint);
  if (!digest || isKept(store, digest)) return;
  try {
    if (lstatSync(file).size > MAX_KEPT_BYTES) return;
    const bytes = readFileSync(file);
    if (hash('sha256', bytes) === digest) keep(store, digest, bytes);
  } catch {
    // As above.
  }
}

/** Whether nothing is lost when the file is replaced: its contents are kept, or there is none. */
export function keepBeforeReplacing({ store, file }: ScanCalls['keepFile']['input']): boolean {
  const stats = lstatSync(file, { throwIfNoEntry: false });
  if (!stats) return true;
  if (!stats.isFile() || stats.size > MAX_KEPT_BYTES) return false;
  const bytes = readFileSync(file);
  try {
    keep(store, hash('sha256', bytes), bytes);
    return true;
  } catch {
    return false;
  }
}

export const keptAmong = ({ store, fingerprints }: ScanCalls['keptAmong']['input']): string[] =>
  fingerprints.filter((fingerprint) => {
    const digest = contentHash(fingerprint);
    return digest !== undefined && isKept(store, digest);
  });

/** Nothing for what is missing or damaged. */
export function readKept({
  store,
  fingerprint,
}: ScanCalls['readKept']['input']): Uint8Array | undefined {
  const digest = contentHash(fingerprint);
  if (!digest) return undefined;
  try {
    const packed = readFileSync(placeOf(store, digest));
    const bytes = gunzipSync(packed, { maxOutputLength: MAX_KEPT_BYTES });
    return hash('sha256', bytes) === digest ? bytes : undefined;
  } catch {
    return undefined;
  }
}

/** Deletes what no fingerprint names and nobody has used since. Answers how many files that were. */
export function releaseKept({
  store,
  fingerprints,
  unusedSince,
}: ScanCalls['releaseKept']['input']): number {
  const live = new Set(fingerprints.map(contentHash));
  let released = 0;
  for (const shard of readFolder(store)) {
    if (!shard.isDirectory() || !SHARD.test(shard.name)) continue;
    const folder = join(store, shard.name);
    for (const name of readdirSync(folder)) {
      if (name.endsWith('.gz') && live.has(shard.name + name.slice(0, -'.gz'.length))) continue;
      try {
        const file = join(folder, name);
        if (statSync(file).mtimeMs >= unusedSince) continue;
        rmSync(file);
        released++;
      } catch {
        // The next start tries again.
      }
    }
    try {
      rmdirSync(folder);
    } catch {
      // It still holds something.
    }
  }
  return released;
}
