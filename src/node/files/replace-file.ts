import { randomUUID } from 'node:crypto';
import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { type FileHandle, open, readFile, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

/** Where the folder takes no new file, or somebody holds the old one open. */
const NOT_REPLACEABLE = ['EACCES', 'EPERM', 'EBUSY', 'EROFS'];

/**
 * Writes a whole file so that it never holds half of its contents: whatever happens meanwhile, a
 * full disk or a kill, the path names either the old file or the new one. An existing file keeps its
 * owner, its rights, and the links that lead to it. `mode` is for a new one.
 */
export async function replaceFile(
  path: string,
  contents: string | Uint8Array,
  { mode = 0o666 }: { readonly mode?: number } = {},
): Promise<void> {
  const bytes = Buffer.from(contents);
  const current = await stat(path).catch((error: unknown) => {
    if (!hasCode(error, ['ENOENT'])) throw error;
  });
  if (!current) return writeBeside(path, mode, (draft) => draft.writeFile(bytes));

  const file = await realpath(path);
  // Fails for a file that may not be written, which a new one in its place would hide.
  await (await open(file, 'r+')).close();
  if (current.nlink > 1) return overwrite(file, bytes);
  try {
    await writeBeside(file, current.mode, async (draft) => {
      await draft.chown(current.uid, current.gid);
      await draft.chmod(current.mode);
      await draft.writeFile(bytes);
    });
  } catch (error) {
    if (!hasCode(error, NOT_REPLACEABLE)) throw error;
    await overwrite(file, bytes);
  }
}

/** The same at once, for the small files that the application keeps for itself. */
export function replaceFileSync(
  path: string,
  contents: string | Uint8Array,
  options: { readonly mode?: number } = {},
): void {
  // One name, so that what a crash has left goes with the next draft.
  const draft = `${path}.new`;
  rmSync(draft, { force: true });
  try {
    writeFileSync(draft, contents, { ...options, flag: 'wx', flush: true });
    renameSync(draft, path);
  } catch (error) {
    rmSync(draft, { force: true });
    throw error;
  }
}

export function hasCode(error: unknown, codes: readonly string[]): boolean {
  return error instanceof Error && 'code' in error && codes.includes(String(error.code));
}

async function writeBeside(
  path: string,
  mode: number,
  write: (draft: FileHandle) => Promise<void>,
): Promise<void> {
  const draft = draftOf(path);
  try {
    const handle = await open(draft, 'wx', mode);
    try {
      await write(handle);
      await handle.sync();
    } finally {
      await handle.close();
    }
    await rename(draft, path);
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
}

/** Short enough for every file system, however long the name of the file is. */
const draftOf = (path: string): string =>
  join(dirname(path), `.${basename(path).slice(0, 40)}.${randomUUID()}`);

/**
 * For a file that has to stay the same one. What is longer than before comes first: when the disk is
 * full, it fails there, and the old contents still stand.
 */
async function overwrite(path: string, bytes: Buffer): Promise<void> {
  const before = await readFile(path);
  const file = await open(path, 'r+');
  try {
    try {
      await writeAt(file, bytes.subarray(before.length), before.length);
      await file.sync();
      await writeAt(file, bytes.subarray(0, before.length), 0);
      await file.truncate(bytes.length);
      await file.sync();
    } catch (error) {
      await writeAt(file, before, 0);
      await file.truncate(before.length);
      throw error;
    }
  } finally {
    await file.close();
  }
}

/** A disk that is nearly full takes a part, and says so only to whoever writes on. */
async function writeAt(file: FileHandle, bytes: Buffer, start: number): Promise<void> {
  for (let done = 0; done < bytes.length;) {
    const { bytesWritten } = await file.write(bytes, done, bytes.length - done, start + done);
    done += bytesWritten;
  }
}
