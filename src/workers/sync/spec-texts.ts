/*
 * Reads the spec files of projects from disk, within limits for each file and for all together. A
 * spec that cannot be read is reported in a sentence and does not stop the others.
 */
import { existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { join, sep } from 'node:path';

import { isSpecFile } from '#shared/sync/collections';
import { folderAway, type SyncedRow } from '#shared/worker-calls/sync';

const MAX_FILE_BYTES = 512 * 1024;
const MAX_TOTAL_BYTES = 16 * 1024 * 1024;

export const fileKey = (spec: SyncedRow): string => `${spec['project_id']}/${spec['file_name']}`;

/**
 * The texts of specs, and sentences about those that stay here. Fails while the folder of a project is
 * away: without its texts, the project would seem to have changed.
 */
export function readSpecTexts(projects: readonly SyncedRow[], specs: readonly SyncedRow[]) {
  const roots = new Map(projects.map((project) => [project.id, String(project['workspace_root'])]));
  const withSpecs = new Set(specs.map((spec) => spec['project_id']));
  for (const { id, name } of projects) {
    const root = roots.get(id);
    // A project without specs may have its folder away, since no text is missing then.
    if (root && withSpecs.has(id) && !existsSync(root)) throw folderAway(String(name), root);
  }
  const files: Record<string, string> = {};
  const left: string[] = [];
  let total = 0;
  for (const spec of specs) {
    const root = roots.get(String(spec['project_id']));
    const name = String(spec['file_name']);
    if (!root || !isSpecFile(name)) continue;
    try {
      const path = insidePath(root, name);
      // Checked before reading, so that a huge file is never loaded. Exactly 512 KiB still passes.
      if (statSync(path).size > MAX_FILE_BYTES) {
        left.push(`A specification is too large to synchronise and was left here: ${path}`);
        continue;
      }
      const text = readFileSync(path, 'utf8');
      total += Buffer.byteLength(text);
      // The text that crosses the limit is left out too, and later specs are not tried, even small
      // ones.
      if (total > MAX_TOTAL_BYTES) {
        left.push('Project specifications exceeded the sync size limit; the rest were left here.');
        break;
      }
      files[fileKey(spec)] = text;
    } catch (error) {
      left.push(`Could not read a specification for sync: ${String(error)}`);
    }
  }
  return { files, left };
}

/** Links may not lead out of the project. */
function insidePath(root: string, name: string): string {
  const folder = realpathSync(root);
  const path = realpathSync(join(folder, name));
  // Both paths are free of links here. The separator keeps out neighbours: "/work/app-old/a.md"
  // starts with "/work/app" but not with "/work/app/".
  if (path.startsWith(folder + sep)) return path;
  throw new Error(`${name} lies outside of its project.`);
}
