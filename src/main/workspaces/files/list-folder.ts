import { opendir } from 'node:fs/promises';

import { toolFoldersAmong } from '#node/files/tool-folders';
import type { WorkspaceListing, WorkspaceTreeNode } from '#shared/records/workspace';
import {
  isAlwaysSkipped,
  isHiddenFolder,
  isSystemFile,
  mayBeSkipped,
} from '#shared/skipped-folders';

/** Entries of one folder that are looked at, hidden ones included. */
const MAX_ENTRIES = 3000;
/** Entries read at once; other work goes on between them. */
const ENTRIES_AT_ONCE = 250;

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
      const path = relativePath ? `${relativePath}/${name}` : name;
      const isHidden =
        type === 'dir' ? isHiddenFolder(name) || isAlwaysSkipped(path) : isSystemFile(name);
      if (type && !isHidden) nodes.push({ name, path, type });
    }
  } catch {
    // It is not there, or nobody may read it.
  }
  const doubtful = nodes.filter(({ type, path }) => type === 'dir' && mayBeSkipped(path));
  const tools = await toolFoldersAmong(
    folder,
    relativePath,
    doubtful.map(({ path }) => path),
  );
  const shown = nodes.filter(({ path }) => !tools.has(path));
  shown.sort((one, other) =>
    one.type === other.type ? byName.compare(one.name, other.name) : one.type === 'dir' ? -1 : 1,
  );
  return { nodes: shown, truncated };
}
