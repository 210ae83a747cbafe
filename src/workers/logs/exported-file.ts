import { mkdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import type { ExportedFile } from '#shared/records/exported-file';

/** Writes a new file that only the user can read. It has its name only once it is whole. */
export async function writeExportedFile(
  directory: string,
  fileName: string,
  text: string,
  entries: number,
): Promise<ExportedFile> {
  await mkdir(directory, { recursive: true });
  const path = join(directory, fileName);
  await replaceFile(path, text, { mode: 0o600 });
  return { path, fileName, directory, bytes: await sizeOf(path), entries };
}

export const sizeOf = (path: string): Promise<number> =>
  stat(path).then(
    ({ size }) => size,
    () => 0,
  );
