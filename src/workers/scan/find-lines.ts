import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { pathTest } from '#shared/agent/path-patterns';
import { isImplementationFile } from '#shared/implementation-files';
import { startOf } from '#shared/text/start-of';
import type { LineFindings, LineSearch } from '#shared/worker-calls/scan';

import { TOO_SLOW, withTimeLimit } from '../text/pattern';
import { skippedIn, walkFiles } from './walk';

const MAX_LINES = 60;
const MAX_LEVEL = 6;
const MAX_FILE_BYTES = 500_000;
const SHOWN_CHARACTERS = 200;
const TIME_LIMIT_MS = 15_000;

const TEXT_FILE = /\.(?:md|markdown|txt)$/i;
const isText = (name: string): boolean => TEXT_FILE.test(name) || isImplementationFile(name);

interface SearchedFile {
  readonly path: string;
  readonly text: string;
}

/** Finds the lines that match, until there are enough of them or the time is up. */
export async function findLines(search: LineSearch): Promise<LineFindings> {
  const matches = lineTest(search.query);
  const find = ({ path, text }: SearchedFile) => {
    const found: string[] = [];
    for (const [index, line] of text.split('\n').entries()) {
      if (!matches(line)) continue;
      found.push(`${path}:${index + 1}: ${startOf(line.trim(), SHOWN_CHARACTERS)}`);
      if (found.length === MAX_LINES) break;
    }
    return found;
  };

  const isSkipped = await skippedIn(search.root, MAX_LEVEL);
  const deadline = Date.now() + TIME_LIMIT_MS;
  const lines: string[] = [];
  const slowFiles: string[] = [];
  for (const [{ path }, found] of withTimeLimit(readFiles(search, isSkipped), find, deadline)) {
    if (found === TOO_SLOW) slowFiles.push(path);
    else lines.push(...found);
    if (lines.length >= MAX_LINES) break;
  }
  const stopped = lines.length < MAX_LINES && Date.now() >= deadline;
  return { lines: lines.slice(0, MAX_LINES), slowFiles, stopped };
}

function lineTest(query: string): (line: string) => boolean {
  const [, source, flags = ''] = /^\/(.+)\/([gimsuy]*)$/s.exec(query) ?? [];
  if (source === undefined) {
    const wanted = query.toLowerCase();
    return (line) => line.toLowerCase().includes(wanted);
  }
  const pattern = new RegExp(source, flags.replace('g', '') || 'i');
  return (line) => {
    pattern.lastIndex = 0;
    return pattern.test(line);
  };
}

/** A single file is searched whatever its name and size. */
function* readFiles(
  { root, scope, fileName = scope, protectedPaths }: LineSearch,
  isSkipped: (path: string) => boolean,
): Generator<SearchedFile> {
  if (statSync(join(root, scope), { throwIfNoEntry: false })?.isFile()) {
    yield { path: fileName, text: readFileSync(join(root, scope), 'utf8') };
    return;
  }
  const isProtected = pathTest(protectedPaths);
  const walk = { maxLevel: MAX_LEVEL, enters: (_name: string, path: string) => !isSkipped(path) };
  for (const { path, name } of walkFiles(root, walk, scope)) {
    if (!isText(name) || isProtected(path)) continue;
    const text = readSmallFile(join(root, path));
    if (text !== undefined) yield { path, text };
  }
}

function readSmallFile(path: string): string | undefined {
  try {
    return statSync(path).size <= MAX_FILE_BYTES ? readFileSync(path, 'utf8') : undefined;
  } catch {
    return undefined;
  }
}
