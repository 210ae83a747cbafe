import { chmodSync, closeSync, mkdirSync, openSync, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';

const OWNER_ONLY = { folder: 0o700, file: 0o600 } as const;

/**
 * Takes the folder, and the files right inside it, from everybody but the user. What others could
 * read until now may come from an older version, or from a copy that lost its rights.
 */
export function makePrivate(folder: string): void {
  chmodSync(folder, OWNER_ONLY.folder);
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (entry.isFile()) chmodSync(join(folder, entry.name), OWNER_ONLY.file);
  }
}

/** Creates an empty file that only the user can read, unless there is one. */
export function createPrivateFile(path: string): void {
  mkdirSync(dirname(path), { recursive: true, mode: OWNER_ONLY.folder });
  closeSync(openSync(path, 'a', OWNER_ONLY.file));
}
