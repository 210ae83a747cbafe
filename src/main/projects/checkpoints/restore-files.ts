/*
 * Puts saved contents back into the workspace, one file after another, and sorts the paths into
 * restored and unavailable. The files are independent of each other, so a failure leaves earlier
 * ones restored and later ones still get their turn.
 */
import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import type { CheckpointRestoreResult } from '#shared/projects/checkpoint-direction';
import type { ManifestEntry } from '#shared/worker-calls/scan';

import { createLogger } from '../../core/logger';
import { resolveInWorkspace } from '../../security/path-guard';
import { checkpointObjectStore } from './checkpoint-object-store';

const log = createLogger('checkpoint-restore');

/** Writes files as they were. One whose present contents cannot be kept stays as it is. */
export async function restoreFiles(
  root: string,
  entries: readonly ManifestEntry[],
): Promise<CheckpointRestoreResult> {
  const restored: string[] = [];
  const unavailable: string[] = [];
  for (const entry of entries) {
    // A path that leads outside the workspace throws as well, and ends up among the unavailable
    // ones.
    const isRestored = await restoreFile(root, entry).catch((error: unknown) => {
      log.warn('A file could not be restored', { path: entry.path, error });
      return false;
    });
    (isRestored ? restored : unavailable).push(entry.path);
  }
  return { restored: restored.sort(), unavailable: unavailable.sort() };
}

async function restoreFile(root: string, { path, fingerprint }: ManifestEntry): Promise<boolean> {
  const contents = await checkpointObjectStore.read(fingerprint);
  const file = resolveInWorkspace(root, path);
  // This must come before the write, which replaces the present contents.
  if (!contents || !(await checkpointObjectStore.keep(file))) return false;
  // The folder may have been deleted together with the file.
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, contents);
  return true;
}
