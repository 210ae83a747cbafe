import { mkdir, open, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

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
  const draft = `${path}.tmp`;
  try {
    const file = await open(draft, 'w', 0o600);
    try {
      await file.writeFile(text);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(draft, path);
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
  return { path, fileName, directory, bytes: await sizeOf(path), entries };
}

export const sizeOf = (path: string): Promise<number> =>
  stat(path).then(
    ({ size }) => size,
    () => 0,
  );
