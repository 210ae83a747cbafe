import type { Dirent } from 'node:fs';
import { opendir, stat } from 'node:fs/promises';
import { join } from 'node:path';

import type { FolderEntry } from './dialog-messages';

const BATCH = 250;

/** Reads a folder part by part, so that a large one holds up neither this process nor the user. */
export async function* readFolder(path: string): AsyncGenerator<FolderEntry[]> {
  const folder = await opendir(path, { bufferSize: BATCH });
  let batch: Dirent[] = [];
  for await (const entry of folder) {
    batch.push(entry);
    if (batch.length < BATCH) continue;
    yield describe(path, batch);
    batch = [];
  }
  yield describe(path, batch);
}

function describe(path: string, entries: readonly Dirent[]): Promise<FolderEntry[]> {
  return Promise.all(
    entries.map(async (entry) => {
      // A link that leads nowhere, or a file that may not be read, is still shown.
      const stats = await stat(join(path, entry.name)).catch(() => undefined);
      return {
        name: entry.name,
        isFolder: stats?.isDirectory() ?? entry.isDirectory(),
        bytes: stats?.size ?? 0,
        modified: stats?.mtimeMs ?? 0,
      };
    }),
  );
}
