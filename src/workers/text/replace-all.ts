import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import { hasCode, replaceFile } from '#node/files/replace-file';
import { encodeText, findByteOrderMark } from '#node/text-encoding';
import type { TextCalls, WorkspaceReplaceResult } from '#shared/worker-calls/text';

import { TOO_SLOW, toPattern, withTimeLimit } from './pattern';
import { findFiles, readTexts, type TextFile } from './text-files';

/** Less than a window waits for the answer. */
const TIME_LIMIT_MS = 25_000;
/** No space on the disk, or none for this user. */
const NO_SPACE = ['ENOSPC', 'EDQUOT'];
const STOPPED = 'Replacing took too long and stopped after this file.';

/**
 * Replaces every match in the text files of a folder. Like a search it looks at one line at a time,
 * so that it changes what a search shows. Files keep their encoding and the ends of their lines.
 * A trial only finds out which files would change.
 */
export async function replaceAll({
  folder,
  query,
  replacement,
  options,
  files,
  isTrial,
}: TextCalls['replaceAll']['input']): Promise<WorkspaceReplaceResult> {
  const pattern = toPattern(query, options);
  const wanted = files ?? (await findFiles(folder, options));
  const deadline = Date.now() + TIME_LIMIT_MS;
  const modifiedFiles: string[] = [];
  const skippedFiles: WorkspaceReplaceResult['skippedFiles'][number][] = [];
  // Only beside a pattern does "$1" stand for something else than itself.
  const written = options.isRegex ? replacement : replacement.replaceAll('$', () => '$$');
  const change = ({ text }: TextFile) => replaceInLines(text, pattern, written);
  let last = '';
  let occurrences = 0;
  for (const [file, changed] of withTimeLimit(readTexts(folder, wanted), change, deadline)) {
    const { path } = file;
    last = path;
    if (changed === TOO_SLOW) {
      skippedFiles.push({ path, reason: 'The pattern takes too long on this file.' });
      continue;
    }
    if (changed.text === file.text) continue;
    const reason = !isTrial && (await writeText(join(folder, path), file, changed.text));
    if (reason) {
      skippedFiles.push({ path, reason });
    } else {
      modifiedFiles.push(path);
      occurrences += changed.count;
    }
  }
  if (Date.now() >= deadline) skippedFiles.push({ path: last, reason: STOPPED });
  return { occurrences, modifiedFiles, skippedFiles };
}

/** The new text, and how often it was changed. */
function replaceInLines(
  text: string,
  pattern: RegExp,
  replacement: string,
): { readonly text: string; readonly count: number } {
  const lines = text.split('\n');
  let count = 0;
  const replace = (line: string) => {
    const found = line.match(pattern);
    if (!found) return line;
    count += found.length;
    return line.replace(pattern, replacement);
  };
  const changed = lines.map((line, index) => {
    // The end of the last line begins no further one.
    if (line === '' && index === lines.length - 1) return line;
    return line.endsWith('\r') ? `${replace(line.slice(0, -1))}\r` : replace(line);
  });
  return { text: changed.join('\n'), count };
}

/** Answers why the file was left as it is, if it was. */
async function writeText(path: string, file: TextFile, text: string): Promise<string | undefined> {
  const { mark = Buffer.of() } = findByteOrderMark(file.bytes, file.encoding) ?? {};
  const toBytes = (content: string) => {
    const bytes = encodeText(content, file.encoding);
    return bytes && Buffer.concat([mark, bytes]);
  };
  if (!toBytes(file.text)?.equals(file.bytes)) return 'The file holds bytes that are no text.';
  const bytes = toBytes(text);
  if (!bytes) return `The file's encoding, ${file.encoding}, lacks letters of the new text.`;
  try {
    // Somebody else may work in the folder, and many files are read before the first is written.
    if (!(await readFile(path)).equals(file.bytes)) return 'The file changed meanwhile.';
    await replaceFile(path, bytes);
    return undefined;
  } catch (error) {
    return hasCode(error, NO_SPACE) ? 'The disk is full.' : 'The file could not be written.';
  }
}
