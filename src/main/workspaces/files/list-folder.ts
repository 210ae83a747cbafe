import { opendir } from 'node:fs/promises';

import type { WorkspaceListing, WorkspaceTreeNode } from '#shared/records/workspace';
import { isHiddenEntry, SKIPPED_FOLDERS } from '#shared/skipped-folders';

/** Entries of one folder that are looked at, hidden ones included. */
const MAX_ENTRIES = 3000;
/** Entries read at once; other work goes on between them. */
const ENTRIES_AT_ONCE = 250;
const SKIPPED: ReadonlySet<string> = new Set(SKIPPED_FOLDERS);

const byName = new Intl.Collator();

/** One level of a folder: its folders, then its files. What cannot be read lists nothing. */
export async function listFolder(folder: string, relativePath: string): Promise<WorkspaceListing> {
  const nodes: WorkspaceTreeNode[] = [];
  let truncated = false;
  let seen = 0;
  try {
    for await (const entry of await opendir(folder, { bufferSize: ENTRIES_AT_ONCE })) {
      if (++seen > MAX_ENTRIES) {
        truncated = true;
        break;
      }
      const { name } = entry;
      const type = entry.isDirectory() ? 'dir' : entry.isFile() ? 'file' : undefined;
      if (!type || isHiddenEntry(name) || (type === 'dir' && SKIPPED.has(name))) continue;
      nodes.push({ name, path: relativePath ? `${relativePath}/${name}` : name, type });
    }
  } catch {
    // It is not there, or nobody may read it.
  }
  nodes.sort((one, other) =>
    one.type === other.type ? byName.compare(one.name, other.name) : one.type === 'dir' ? -1 : 1,
  );
  return { nodes, truncated };
}
