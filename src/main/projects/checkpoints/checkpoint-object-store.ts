import type { ManifestEntry } from '#shared/worker-calls/scan';

import { createLogger } from '../../core/logger';
import { profileService } from '../../core/profiles';
import { folderReader } from '../../workers/folder-reader';

const log = createLogger('checkpoint-objects');

const store = () => profileService.checkpointObjectsDir();
const reader = () => folderReader(store());

/**
 * The contents of files as checkpoints know them, each profile's in a folder of its own. Checkpoints
 * keep them while they look at the files: see `readManifest`.
 */
export const checkpointObjectStore = {
  /**
   * The files of a project's folder with their fingerprints, as JSON. It keeps the contents of those
   * in `keep`, as far as they can be kept.
   */
  readManifest: (
    root: string,
    keep: readonly string[] = [],
    earlier?: { readonly manifest: string; readonly changed: readonly string[] },
  ): Promise<string> =>
    folderReader(root).call('manifest', {
      root,
      ...(earlier && { earlier }),
      kept: { store: store(), paths: keep },
    }),

  /** The paths of those files that can be brought back. */
  async restorable(entries: readonly ManifestEntry[]): Promise<ReadonlySet<string>> {
    const fingerprints = entries.map(({ fingerprint }) => fingerprint);
    const kept = new Set(await reader().call('keptAmong', { store: store(), fingerprints }));
    return new Set(
      entries.filter(({ fingerprint }) => kept.has(fingerprint)).map(({ path }) => path),
    );
  },

  read: (fingerprint: string): Promise<Uint8Array | undefined> =>
    reader().call('readKept', { store: store(), fingerprint }),

  /** False when the file would be lost if it were replaced now. */
  keep: (file: string): Promise<boolean> => reader().call('keepFile', { store: store(), file }),

  /** Deletes what none of the fingerprints names, unless a build has used it meanwhile. */
  async sweep(liveFingerprints: readonly string[], unusedSince: number): Promise<number> {
    const released = await reader().call('releaseKept', {
      store: store(),
      fingerprints: liveFingerprints,
      unusedSince,
    });
    if (released > 0) log.info('Released checkpoint objects no longer referenced', { released });
    return released;
  },
};
