import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';

import { decodeText, SNIFF_BYTES } from '#node/text-encoding';
import type { WorkspaceFileView } from '#shared/records/workspace';

import { detectFileType } from './file-type';
import { encodeLike, encodingOf, toEncoding } from './save-text';

/** More of a text than this is not shown, and then it cannot be edited. */
export const MAX_TEXT_BYTES = 1_000_000;

/** A file as the editor opens it. Without an encoding that we know, the file tells its own. */
export async function readWorkspaceFile(
  file: string,
  path: string,
  encodingName?: string,
): Promise<WorkspaceFileView> {
  const size = await sizeOfFile(file);
  if (size === undefined) throw new Error('File not found.');
  const sample = await readStart(file, SNIFF_BYTES);
  const { kind, mime, encoding: detected } = detectFileType(path, sample);
  if (!detected) {
    const nothing = { content: '', truncated: false, editable: false, encoding: null };
    return { path, size, kind, mime, ...nothing };
  }
  const bytes = await readStart(file, MAX_TEXT_BYTES);
  const encoding = toEncoding(encodingName) ?? encodingOf(bytes) ?? detected;
  const content = decodeText(bytes, encoding);
  const truncated = size > MAX_TEXT_BYTES;
  // What the encoding cannot explain would be lost with the first save.
  const editable = !truncated && encodeLike(bytes, content, encoding).bytes.equals(bytes);
  return { path, size, kind, mime, content, truncated, editable, encoding };
}

/** The size of a regular file; undefined for everything else. */
async function sizeOfFile(path: string): Promise<number | undefined> {
  const found = await stat(path).catch(() => undefined);
  return found?.isFile() ? found.size : undefined;
}

export async function readStart(path: string, length: number): Promise<Buffer> {
  await using file = await open(path);
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0);
  return buffer.subarray(0, bytesRead);
}

/** The SHA-256 of a file in hexadecimal digits; empty for a folder, and where there is nothing. */
export async function hashFile(path: string): Promise<string> {
  if ((await sizeOfFile(path)) === undefined) return '';
  const hash = createHash('sha256');
  await pipeline(createReadStream(path, { highWaterMark: 1_000_000 }), hash);
  return hash.digest('hex');
}
