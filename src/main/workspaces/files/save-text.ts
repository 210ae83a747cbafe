import { computeDiff } from '#shared/text/line-diff';
import {
  decodeText,
  detectText,
  encodeText,
  findByteOrderMark,
  isValidUtf8,
  SNIFF_BYTES,
  TEXT_ENCODINGS,
  type TextEncoding,
} from '#node/text-encoding';

const LINE_ENDING = /\r\n|\r|\n/g;

/**
 * The bytes of an edited text as its file holds them: in the same encoding, with the same byte order
 * mark and line endings. A text with letters that the encoding lacks becomes UTF-8.
 */
export function encodeLike(
  original: Uint8Array,
  text: string,
  readAs?: string,
): { readonly bytes: Buffer; readonly encoding: TextEncoding } {
  const encoding = toEncoding(readAs) ?? encodingOf(original) ?? 'utf-8';
  const lines = keepLineEndings(decodeText(original, encoding), text);
  const encoded = encodeText(lines, encoding);
  if (!encoded) return { bytes: Buffer.from(lines), encoding: 'utf-8' };
  const mark = findByteOrderMark(original, encoding)?.mark;
  return { bytes: mark ? Buffer.concat([mark, encoded]) : encoded, encoding };
}

export function toEncoding(name: string | undefined): TextEncoding | undefined {
  return TEXT_ENCODINGS.find((encoding) => encoding === name?.toLowerCase());
}

/** The encoding of a text file. A letter far below the first bytes may tell more than they do. */
export function encodingOf(bytes: Uint8Array): TextEncoding | undefined {
  const encoding = detectText(bytes.subarray(0, SNIFF_BYTES))?.encoding;
  return encoding === 'utf-8' && !isValidUtf8(bytes, true) ? 'latin1' : encoding;
}

/** Editors know only one kind of line ending: each line gets back the one that it had. */
export function keepLineEndings(original: string, text: string): string {
  if (!original.includes('\r') || text.includes('\r')) return text;
  const endings = original.match(LINE_ENDING) ?? [];
  const usual = mostFrequent(endings);
  if (endings.every((ending) => ending === usual)) return text.replaceAll('\n', usual);

  const kept = new Map(
    computeDiff(original, text).unified.map((row) => [
      row.lineNumNew,
      row.lineNumOld === undefined ? undefined : endings[row.lineNumOld - 1],
    ]),
  );
  let line = 0;
  return text.replaceAll('\n', () => kept.get(++line) ?? usual);
}

function mostFrequent(endings: readonly string[]): string {
  const count = (ending: string) => endings.filter((one) => one === ending).length;
  return ['\n', '\r\n', '\r'].reduce((best, one) => (count(one) > count(best) ? one : best));
}
