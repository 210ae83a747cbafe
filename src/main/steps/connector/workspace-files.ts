/*
 * Lists, reads, writes and searches files in a run's workspace for a tool call whose arguments
 * arrive as loose JSON. Control enters through one function, which makes sure that the folder
 * exists and then picks the operation from a table. Paths go through `resolveInWorkspace` before
 * anything touches the disk. Listing and searching are handed to `workOnTexts` with capped counts,
 * while reading and writing share one byte limit.
 */
import { mkdir, stat } from 'node:fs/promises';
import { relative, sep } from 'node:path';

import { MAX_TOOL_FILE_BYTES } from '#shared/worker-calls/text';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import type { WorkspaceFileOperation } from '../../integrations/tools/workspace-tools';
import { resolveInWorkspace } from '../../security/path-guard';
import { isYes } from '../../step-kit/input-values';
import { readStart } from '../../workspaces/files/read-file';
import { workOnTexts } from '../../workspaces/search/text-thread';
import { writeToWorkspace } from '../support/workspace-output';

type Run = Pick<StepContext, 'workspaceDir' | 'task'>;

/** Works on the files of a run's workspace. No path leads out of it. */
export async function executeWorkspaceFileOperation(
  operation: WorkspaceFileOperation,
  given: JsonRecord,
  run: Run,
): Promise<JsonRecord> {
  const { workspaceDir } = run;
  // Node resolves an empty path to the current directory of the process, so a blank one is refused
  // before anything is created.
  if (!workspaceDir.trim()) throw new Error('This capability requires a workflow workspace.');
  // With `recursive`, a folder that already exists is no error, and a listing in a fresh run finds
  // an empty folder instead of failing.
  await mkdir(workspaceDir, { recursive: true });
  return OPERATIONS[operation](given, run);
}

const OPERATIONS: Readonly<
  Record<WorkspaceFileOperation, (given: JsonRecord, run: Run) => Promise<JsonRecord>>
> = {
  async list({ path, recursive, maxEntries }, run) {
    const entries = await workOnTexts('listEntries', {
      ...(await folderAt(path, run)),
      recursive: isYes(recursive),
      maxEntries: countOf(maxEntries, 250, 1000),
    });
    return { root: plainText(path).trim() || '.', entries };
  },

  async read({ path }, run) {
    const { file, name } = fileAt(path, run);
    // Any failure of `stat` counts as not found, and so does a folder at that path.
    const found = await stat(file).catch(() => undefined);
    if (!found?.isFile()) throw new Error(`Workspace file not found: ${plainText(path).trim()}`);
    // Asks for one byte beyond the limit: a file of exactly the limit passes, and a longer one
    // gives itself away by the extra byte.
    const bytes = await readStart(file, MAX_TOOL_FILE_BYTES + 1);
    if (bytes.length > MAX_TOOL_FILE_BYTES) {
      throw new Error('Workspace file exceeds the 2 MB read limit.');
    }
    return { path: name, sizeBytes: bytes.length, content: bytes.toString() };
  },

  async write({ path, content }, run) {
    const { file } = fileAt(path, run);
    // The limit applies to the encoded bytes, so "é" counts as two, and an object counts with its
    // JSON indentation.
    const bytes = Buffer.from(textOf(content));
    if (bytes.length > MAX_TOOL_FILE_BYTES) {
      throw new Error('Workspace file exceeds the 2 MB write limit.');
    }
    return { path: await writeToWorkspace(run, file, bytes), sizeBytes: bytes.length };
  },

  async search({ query, path, caseSensitive, maxMatches }, run) {
    const wanted = plainText(query);
    if (!wanted) throw new Error('Search text is required.');
    const found = await workOnTexts('searchEntries', {
      ...(await folderAt(path, run)),
      query: wanted,
      caseSensitive: isYes(caseSensitive),
      maxMatches: countOf(maxMatches, 100, 500),
    });
    return { query: wanted, ...found };
  },
};

async function folderAt(path: unknown, { workspaceDir }: Run) {
  const written = plainText(path).trim();
  const folder = resolveInWorkspace(workspaceDir, written);
  const found = await stat(folder).catch(() => undefined);
  if (!found?.isDirectory()) throw new Error(`Workspace folder not found: ${written || '.'}`);
  return { root: workspaceDir, folder: nameIn(workspaceDir, folder) };
}

function fileAt(path: unknown, { workspaceDir }: Run) {
  const written = plainText(path).trim();
  if (!written) throw new Error('A workspace-relative file path is required.');
  const file = resolveInWorkspace(workspaceDir, written);
  return { file, name: nameIn(workspaceDir, file) };
}

/**
 * On Windows `a\b` becomes `a/b`; the workspace folder itself becomes an empty string.
 */
const nameIn = (workspaceDir: string, path: string): string =>
  relative(workspaceDir, path).split(sep).join('/');

/** Data becomes the JSON that somebody would write for it. */
const textOf = (content: unknown): string =>
  typeof content === 'object' && content ? JSON.stringify(content, null, 2) : plainText(content);

/** Editors leave empty what nobody has filled in. */
function countOf(given: unknown, fallback: number, max: number): number {
  // With a fallback of 250 and a maximum of 1000, "2.9" gives 2, "0" gives 1, "5000" gives 1000
  // and "abc" gives 250. Empty text needs its own test, since `Number('')` is 0 and would end up
  // as 1.
  const text = plainText(given).trim();
  const count = Math.trunc(Number(text));
  return text && Number.isFinite(count) ? Math.min(max, Math.max(1, count)) : fallback;
}
