import { isUtf8 } from 'node:buffer';
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { decodeText, detectText, type TextEncoding } from '#node/text-encoding';
import { isHiddenEntry } from '#shared/skipped-folders';
import { globToRegExp, parseGlobList } from '#shared/text/globs';
import type { WorkspaceSearchOptions } from '#shared/worker-calls/text';

import { isSkippedFolder, walkFiles, type Walk } from '../scan/walk';

export interface TextFile {
  /** Below the folder, with "/" between its parts. */
  readonly path: string;
  readonly bytes: Buffer;
  readonly encoding: TextEncoding;
  /** Without the byte order mark. */
  readonly text: string;
}

const MAX_FILE_BYTES = 1_000_000;
const WALK: Walk = {
  maxLevel: Infinity,
  enters: (name) => !name.startsWith('.') && !isSkippedFolder(name),
};

const TEXT_FILE =
  /\.(html?|css|scss|sass|less|[cm]?js|jsx|tsx?|json|md|markdown|txt|csv|vue|svelte|py|go|rs|java|kt|cs|php|rb|c|h|[ch]pp|swift|sql|ya?ml|toml|xml|env|sh|bat|ps1|ini|conf|gitignore|dockerfile|prettierrc|eslintrc)$/i;

/** Reads the text files of a folder, one after the other, as far as they pass the filters. */
export function* readTexts(
  folder: string,
  { include, exclude }: WorkspaceSearchOptions,
): Generator<TextFile> {
  const isWanted = globFilter(include, exclude);
  for (const { path, name } of walkFiles(folder, WALK)) {
    if (isHiddenEntry(name)) continue;
    if (!TEXT_FILE.test(name) || !isWanted(path)) continue;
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
