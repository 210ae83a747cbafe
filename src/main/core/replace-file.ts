import { renameSync, rmSync, writeFileSync } from 'node:fs';

/**
 * Writes a whole file so that it never holds half of its contents: whatever happens meanwhile, the
 * path names either the old file or the new one.
 */
export function replaceFile(
  path: string,
  contents: string | Uint8Array,
  options: { mode?: number } = {},
): void {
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
