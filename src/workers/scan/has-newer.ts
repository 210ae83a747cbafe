import { lstatSync } from 'node:fs';
import { join } from 'node:path';

import { walkFiles } from './walk';

const everywhere = { maxLevel: Infinity, enters: (name: string) => name !== 'node_modules' };

/** Whether any file was written after that time. What git keeps counts: a commit is work, too. */
export function hasNewer(root: string, than: number): boolean {
  for (const { path } of walkFiles(root, everywhere)) {
    const file = lstatSync(join(root, path), { throwIfNoEntry: false });
    if (file && file.mtimeMs > than) return true;
  }
  return false;
}
