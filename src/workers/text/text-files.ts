import { isUtf8 } from 'node:buffer';
import { readFileSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';

import { decodeText, detectText, type TextEncoding } from '#node/text-encoding';
import { isHiddenFolder, isSystemFile } from '#shared/skipped-folders';
import { globToRegExp, parseGlobList } from '#shared/text/globs';
import type { WorkspaceSearchOptions } from '#shared/worker-calls/text';

import { skippedIn, walkFiles } from '../scan/walk';

export interface TextFile {
  /** Below the folder, with "/" between its parts. */
  readonly path: string;
  readonly bytes: Buffer;
  readonly encoding: TextEncoding;
  /** Without the byte order mark. */
  readonly text: string;
}

/** As much as the fast search reads. */
const MAX_FILE_BYTES = 2 ** 20;

/** The files of a folder that pass the filters, for systems without the fast search. */
export async function findFiles(
  folder: string,
  { include, exclude }: WorkspaceSearchOptions,
): Promise<Iterable<string>> {
  const isWanted = globFilter(include, exclude);
  const isSkipped = await skippedIn(folder);
  const files = walkFiles(folder, {
    maxLevel: Infinity,
    enters: (name, path) => !isHiddenFolder(name) && !isSkipped(path),
  });
  return files
    .map(({ path }) => path)
    .filter((path) => !isSystemFile(basename(path)) && isWanted(path));
}

/** Reads those of the files that are texts, one after the other. */
export function* readTexts(folder: string, files: Iterable<string>): Generator<TextFile> {
  for (const path of files) {
    const bytes = readSmallFile(join(folder, path));
    const encoding = bytes && encodingOf(bytes);
    if (encoding) yield { path, bytes, encoding, text: decodeText(bytes, encoding) };
  }
}

function readSmallFile(path: string): Buffer | undefined {
  try {
    return statSync(path).size <= MAX_FILE_BYTES ? readFileSync(path) : undefined;
  } catch {
    return undefined;
  }
}

function encodingOf(bytes: Buffer): TextEncoding | undefined {
  // By far the most files are told at once.
  if (isUtf8(bytes) && !bytes.includes(0)) return 'utf-8';
  return detectText(bytes)?.encoding;
}

function globFilter(include?: string, exclude?: string): (path: string) => boolean {
  const [included, excluded] = [include, exclude].map((list) => parseGlobList(list).map(toTest));
  return (path) =>
    !excluded?.some((matches) => matches(path)) &&
    (!included?.length || included.some((matches) => matches(path)));
}

/** A glob without a folder may also match the name of a file alone. */
function toTest(glob: string): (path: string) => boolean {
  const { full, baseOnly } = globToRegExp(glob);
  return (path) =>
    full.test(path) || (baseOnly && full.test(path.slice(path.lastIndexOf('/') + 1)));
}
