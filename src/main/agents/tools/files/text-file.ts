import { isUtf8 } from 'node:buffer';
import { stat } from 'node:fs/promises';

import { decodeText } from '#node/text-encoding';

import { readStart } from '../../../workspaces/files/read-file';
import { encodeLike, encodingOf } from '../../../workspaces/files/save-text';

/** A model reads and changes sources. Of a larger file it sees the beginning. */
export const MAX_TEXT_BYTES = 5_000_000;

export interface TextFile {
  readonly text: string;
  readonly isText: boolean;
  /** The file is larger than what was read. */
  readonly isCut: boolean;
  /** The bytes of a changed text as this file holds them; undefined for what is no text. */
  encode(text: string): Uint8Array | undefined;
}

/** Reads a file in its own encoding; undefined where there is no regular file. */
export async function readTextFile(path: string): Promise<TextFile | undefined> {
  const found = await stat(path).catch(() => undefined);
  if (!found?.isFile()) return undefined;
  const bytes = await readStart(path, Math.min(found.size, MAX_TEXT_BYTES));
  const known = isUtf8(bytes) ? 'utf-8' : encodingOf(bytes);
  const encoding = known ?? 'utf-8';
  const text = decodeText(bytes, encoding);
  return {
    text,
    isText: known !== undefined,
    isCut: found.size > MAX_TEXT_BYTES,
    encode(changed) {
      const isText = encodeLike(bytes, text, encoding).bytes.equals(bytes);
      return isText ? encodeLike(bytes, changed, encoding).bytes : undefined;
    },
  };
}
