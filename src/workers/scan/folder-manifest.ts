import { lstatSync, readdirSync } from 'node:fs';
import { join } from 'node:path';

import type { ManifestEntry, ScanCalls } from '#shared/worker-calls/scan';

import { keepAndFingerprint, keepIfUnchanged } from './kept-contents';
import { fingerprintOf, outputFiles } from './output-state';

const byPath = new Intl.Collator('en');

/** The files of a folder as a checkpoint stores them. It fails for a folder that cannot be read. */
export function folderManifest({ root, earlier, kept }: ScanCalls['manifest']['input']): string {
  readdirSync(root);
  const owned = new Set(kept?.paths);
  const entries = new Map<string, ManifestEntry>();
  const look = (path: string): void => {
    try {
      const file = join(root, path);
      const stats = lstatSync(file);
      const fingerprint =
        kept && owned.has(path)
          ? keepAndFingerprint(kept.store, file, stats)
          : fingerprintOf(file, stats);
      entries.set(path, { path, sizeBytes: Number.parseInt(fingerprint), fingerprint });
    } catch {
      // It is gone already, or not for us to read.
    }
  };

  for (const entry of unchangedOf(earlier)) {
    entries.set(entry.path, entry);
    if (kept && owned.has(entry.path)) {
      keepIfUnchanged(kept.store, join(root, entry.path), entry.fingerprint);
    }
  }
  for (const scope of earlier?.changed ?? ['']) {
    for (const path of outputFiles(root, scope)) look(path);
  }
  return JSON.stringify(
    [...entries.values()].sort((one, other) => byPath.compare(one.path, other.path)),
  );
}

function unchangedOf(earlier: ScanCalls['manifest']['input']['earlier']): ManifestEntry[] {
  if (!earlier) return [];
  const entries: ManifestEntry[] = JSON.parse(earlier.manifest);
  return entries.filter(
    ({ path }) =>
      !earlier.changed.some((changed) => path === changed || path.startsWith(`${changed}/`)),
  );
}
