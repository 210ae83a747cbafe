import { opendir, stat } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';

import { TASK_OUTPUT_EXTENSIONS as EXTENSIONS, type TaskOutputFormat } from '#shared/records/task';

import { ATTACHMENT_DIR } from '../../tasks/attachments/materialize-attachments';

const ALL_EXTENSIONS = Object.values(EXTENSIONS).flat();

/** Folders that hold sources, builds and what tools fetched, but no results. */
const SKIPPED = new Set([
  'node_modules',
  '.git',
  'dist',
  'build',
  '.next',
  'out',
  'vendor',
  'coverage',
  'repo',
]);

const MAX_DEPTH = 5;
/** Entries that are looked at, in a workspace that somebody else may have filled. */
const MAX_ENTRIES = 50_000;

interface Candidate {
  readonly path: string;
  readonly rank: number;
  readonly modified: number;
}

export function formatOf(path: string): Exclude<TaskOutputFormat, 'auto'> {
  const extension = extname(path).toLowerCase();
  const formats = ['html', 'markdown', 'json', 'text'] as const;
  return formats.find((format) => EXTENSIONS[format].includes(extension)) ?? 'text';
}

interface Search {
  readonly wanted: TaskOutputFormat;
  readonly onlyWanted?: boolean;
  /** When the run began. What came with its prompt was written before, and is no result. */
  readonly startedAt: string | null | undefined;
}

/**
 * The paths of the documents in a workspace: first those of the wanted format, then, unless only
 * that is wanted, the others; of equal ones the latest first.
 */
export async function findDocuments(
  workspaceDir: string,
  { wanted, onlyWanted, startedAt }: Search,
): Promise<string[]> {
  const attachments = join(workspaceDir, ATTACHMENT_DIR) + sep;
  const start = Date.parse(startedAt ?? '');
  const first = wanted === 'auto' ? ALL_EXTENSIONS : EXTENSIONS[wanted];
  const order = onlyWanted ? first : [...new Set([...first, ...ALL_EXTENSIONS])];
  const found: Candidate[] = [];
  let entries = 0;
  await search(workspaceDir, 0);
  return found
    .sort((one, other) => one.rank - other.rank || other.modified - one.modified)
    .map(({ path }) => path);

  async function search(folder: string, depth: number): Promise<void> {
    try {
      for await (const entry of await opendir(folder)) {
        if (++entries > MAX_ENTRIES) return;
        const { name } = entry;
        if (name.startsWith('.')) continue;
        const path = join(folder, name);
        if (entry.isDirectory()) {
          if (depth < MAX_DEPTH && !SKIPPED.has(name)) await search(path, depth + 1);
          continue;
        }
        const rank = order.indexOf(extname(name).toLowerCase());
        // Links are left out: they can lead anywhere.
        if (rank < 0 || !entry.isFile()) continue;
        const info = await stat(path).catch(() => undefined);
        if (!info || (path.startsWith(attachments) && Math.floor(info.mtimeMs) <= start)) continue;
        found.push({ path, rank, modified: info.mtimeMs });
      }
    } catch {
      // The folder is not there, or nobody may read it.
    }
  }
}
