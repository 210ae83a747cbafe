import {
  closeSync,
  existsSync,
  fstatSync,
  openSync,
  readdirSync,
  readSync,
  statSync,
} from 'node:fs';
import { join } from 'node:path';

import type { LogEntry } from '#shared/log-entry';

import { parseEntry } from './parse-entry';

export const MOST_ENTRIES = 20_000;
/** Of each file its end counts. Together the files give at most ten times as much. */
const MOST_BYTES_OF_A_FILE = 10 * 1024 * 1024;
const MOST_BYTES = 10 * MOST_BYTES_OF_A_FILE;

/** The last answer, with the state of the files that it was read from. */
let known: { readonly key: string; readonly entries: readonly LogEntry[] } | undefined;

/** The newest entries of the log files in a folder, oldest first. What cannot be read is left out. */
export function readLogFiles(folder: string, mostEntries = MOST_ENTRIES): readonly LogEntry[] {
  const paths = listLogFiles(folder);
  const key = [...paths.map(stateOf), mostEntries].join('\n');
  if (known?.key === key) return known.entries;

  let entries: LogEntry[] = [];
  let bytes = 0;
  for (const path of paths) {
    if (entries.length >= mostEntries || bytes >= MOST_BYTES) break;
    const text = readEnd(path);
    bytes += text.length;
    const older = text
      .split('\n')
      .map(parseEntry)
      .filter((entry) => entry !== undefined);
    entries = [...older.slice(-(mostEntries - entries.length)), ...entries];
  }
  known = { key, entries };
  return entries;
}

/** The log's own files, the newest day first; then others, such as those of a restored backup. */
function listLogFiles(folder: string): string[] {
  if (!existsSync(folder)) return [];
  const names = readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && entry.name.endsWith('.log'))
    .map(({ name }) => name)
    .sort()
    .reverse();
  const isOwn = (name: string) => name.startsWith('orvane-');
  const ordered = [...names.filter(isOwn), ...names.filter((name) => !isOwn(name))];
  return ordered.map((name) => join(folder, name));
}

function stateOf(path: string): string {
  const state = statSync(path, { throwIfNoEntry: false });
  return state ? `${path} ${state.size} ${state.mtimeMs}` : `${path} gone`;
}

/** The end of a file, from the beginning of a line. */
function readEnd(path: string): string {
  let file: number | undefined;
  try {
    file = openSync(path, 'r');
    const { size } = fstatSync(file);
    const start = Math.max(0, size - MOST_BYTES_OF_A_FILE);
    const end = Buffer.alloc(size - start);
    const length = readSync(file, end, { position: start });
    const text = end.toString('utf8', 0, length);
    return start === 0 ? text : text.slice(text.indexOf('\n') + 1);
  } catch {
    return '';
  } finally {
    if (file !== undefined) closeSync(file);
  }
}
