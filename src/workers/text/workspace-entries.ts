import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { startOf } from '#shared/text/start-of';
import {
  MAX_TOOL_FILE_BYTES,
  type TextCalls,
  type WorkspaceEntry,
  type WorkspaceMatch,
} from '#shared/worker-calls/text';

import { readFolder } from '../scan/walk';

const MAX_SEARCHED_ENTRIES = 1000;
const MAX_LINE_LENGTH = 500;
const SKIPPED = new Set(['.git', 'node_modules']);

/** The files and folders below a folder, each before its contents, in the order of the system. */
export function listEntries({
  root,
  folder,
  recursive,
  maxEntries,
}: TextCalls['listEntries']['input']): WorkspaceEntry[] {
  return Array.from(walk(root, folder, recursive).take(maxEntries));
}

/** The lines that contain a text. It is truncated as soon as there may be more of them. */
export function searchEntries({
  root,
  folder,
  query,
  caseSensitive,
  maxMatches,
}: TextCalls['searchEntries']['input']): TextCalls['searchEntries']['result'] {
  const comparable = (text: string) => (caseSensitive ? text : text.toLowerCase());
  const wanted = comparable(query);
  const matches: WorkspaceMatch[] = [];
  let seen = 0;
  for (const { path, type, sizeBytes = 0 } of walk(root, folder, true)) {
    if (++seen > MAX_SEARCHED_ENTRIES) return { matches, truncated: true };
    if (type !== 'file' || sizeBytes > MAX_TOOL_FILE_BYTES) continue;
    const text = textOf(join(root, path));
    if (!comparable(text).includes(wanted)) continue;
    for (const [index, line] of text.split(/\r?\n/).entries()) {
      if (!comparable(line).includes(wanted)) continue;
      matches.push({ path, line: index + 1, text: startOf(line, MAX_LINE_LENGTH) });
      if (matches.length === maxMatches) return { matches, truncated: true };
    }
  }
  return { matches, truncated: false };
}

/** Links are neither followed nor listed: they may lead anywhere. */
function* walk(root: string, folder: string, recursive: boolean): Generator<WorkspaceEntry> {
  for (const entry of readFolder(join(root, folder))) {
    const path = folder ? `${folder}/${entry.name}` : entry.name;
    if (entry.isFile()) {
      const sizeBytes = statSync(join(root, path), { throwIfNoEntry: false })?.size;
      if (sizeBytes !== undefined) yield { path, type: 'file', sizeBytes };
    } else if (entry.isDirectory() && !SKIPPED.has(entry.name)) {
      yield { path, type: 'folder' };
      if (recursive) yield* walk(root, path, recursive);
    }
  }
}

/** Empty for what is no text, and for what nobody may read. */
function textOf(path: string): string {
  try {
    const bytes = readFileSync(path);
    return bytes.includes(0) ? '' : bytes.toString();
  } catch {
    return '';
  }
}
