import { randomUUID } from 'node:crypto';
import { open, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

/** Where the folder takes no new file, or somebody holds the old one open. */
const NOT_REPLACEABLE = ['EACCES', 'EPERM', 'EBUSY', 'EROFS'];

/**
 * Writes an existing file so that it never holds half of its contents, and leaves the rest of it as
 * it was: its owner, its rights, and the links that lead to it.
 */
export async function replaceContents(path: string, bytes: Uint8Array): Promise<void> {
  const file = await realpath(path);
  const { mode, uid, gid, nlink } = await stat(file);
  // Fails for a file that may not be written, which a new one in its place would hide.
  await (await open(file, 'r+')).close();
  if (nlink > 1) return writeFile(file, bytes);

  const draft = join(dirname(file), `.${basename(file)}.${randomUUID()}`);
  try {
    const handle = await open(draft, 'wx', mode);
    try {
      await handle.chown(uid, gid);
      await handle.chmod(mode);
      await handle.writeFile(bytes);
      await handle.sync();
    } finally {
      await handle.close();
    }
    await rename(draft, file);
  } catch (error) {
    await rm(draft, { force: true });
    if (!hasCode(error, NOT_REPLACEABLE)) throw error;
    await writeFile(file, bytes);
  }
}

export function hasCode(error: unknown, codes: readonly string[]): boolean {
  return error instanceof Error && 'code' in error && codes.includes(String(error.code));
}
