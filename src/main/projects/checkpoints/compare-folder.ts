/*
 * Compares two listings of a folder by fingerprint and sorts the differing paths by whose business
 * they are. A path that the attempt touched is a conflict unless the caller's isExplained accepts
 * its present fingerprint.
 */
import type { ManifestEntry } from '#shared/worker-calls/scan';

import type { SpecCheckpoint } from './spec-checkpoint';

export interface FolderComparison {
  readonly changedPaths: readonly string[];
  /** Changed, though the attempt has written them. */
  readonly conflictingPaths: readonly string[];
  /**
   * Also holds touched paths whose change was explained, not only files that the attempt never
   * wrote.
   */
  readonly safeUserPaths: readonly string[];
  /** Those in conflict that are gone. */
  readonly missingPaths: readonly string[];
}

/** How the folder differs from what a checkpoint knows. */
export function compareFolder(
  { manifest, touchedPaths }: Pick<SpecCheckpoint, 'manifest' | 'touchedPaths'>,
  current: readonly ManifestEntry[],
  isExplained: (path: string, fingerprint: string | undefined) => boolean,
): FolderComparison {
  const before = new Map(manifest.map(({ path, fingerprint }) => [path, fingerprint]));
  const now = new Map(current.map(({ path, fingerprint }) => [path, fingerprint]));
  const touched = new Set(touchedPaths);
  // Keys of both sides are needed to see deleted and added files: the side without the path gives
  // undefined, which differs from the other's fingerprint.
  const changedPaths = [...new Set([...before.keys(), ...now.keys()])]
    .filter((path) => before.get(path) !== now.get(path))
    .sort();
  const conflictingPaths = changedPaths.filter(
    (path) => touched.has(path) && !isExplained(path, now.get(path)),
  );
  const conflicting = new Set(conflictingPaths);
  return {
    changedPaths,
    conflictingPaths,
    safeUserPaths: changedPaths.filter((path) => !conflicting.has(path)),
    missingPaths: conflictingPaths.filter((path) => !now.has(path)),
  };
}
