import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import { hasCode, replaceFile } from '#node/files/replace-file';
import { encodeText, findByteOrderMark } from '#node/text-encoding';
import type { TextCalls, WorkspaceReplaceResult } from '#shared/worker-calls/text';

import { TOO_SLOW, toPattern, withTimeLimit } from './pattern';
import { readTexts, type TextFile } from './text-files';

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
  isTrial,
}: TextCalls['replaceAll']['input']): Promise<WorkspaceReplaceResult> {
  const pattern = toPattern(query, options);
  const deadline = Date.now() + TIME_LIMIT_MS;
  const modifiedFiles: string[] = [];
  const skippedFiles: WorkspaceReplaceResult['skippedFiles'][number][] = [];
  // Only beside a pattern does "$1" stand for something else than itself.
  const written = options.isRegex ? replacement : replacement.replaceAll('$', () => '$$');
  const change = ({ text }: TextFile) => replaceInLines(text, pattern, written);
  let last = '';
  for (const [file, text] of withTimeLimit(readTexts(folder, options), change, deadline)) {
    const { path } = file;
    last = path;
    if (text === file.text) continue;
    const reason =
      text === TOO_SLOW
        ? 'The pattern takes too long on this file.'
        : !isTrial && (await writeText(join(folder, path), file, text));
    if (reason) skippedFiles.push({ path, reason });
    else modifiedFiles.push(path);
  }
  if (Date.now() >= deadline) skippedFiles.push({ path: last, reason: STOPPED });
  return { modifiedFiles, skippedFiles };
}

function replaceInLines(text: string, pattern: RegExp, replacement: string): string {
  const lines = text.split('\n');
  return lines
    .map((line, index) => {
      // The end of the last line begins no further one.
      if (line === '' && index === lines.length - 1) return line;
      if (!line.endsWith('\r')) return line.replace(pattern, replacement);
      return `${line.slice(0, -1).replace(pattern, replacement)}\r`;
    })
    .join('\n');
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
