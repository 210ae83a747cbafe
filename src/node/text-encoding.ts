/** Encodings that text files are read and written in. */
export const TEXT_ENCODINGS = ['utf-8', 'utf-16le', 'utf-16be', 'latin1'] as const;
export type TextEncoding = (typeof TEXT_ENCODINGS)[number];

/** The first bytes that a file's type is told from. A sample as long as this was cut from more. */
export const SNIFF_BYTES = 4100;

const BYTE_ORDER_MARKS: readonly (readonly [encoding: TextEncoding, mark: Buffer])[] = [
  ['utf-8', Buffer.from([0xef, 0xbb, 0xbf])],
  ['utf-16le', Buffer.from([0xff, 0xfe])],
  ['utf-16be', Buffer.from([0xfe, 0xff])],
];

/** The mark that the bytes begin with, if it belongs to the given encoding, or to any without one. */
export function findByteOrderMark(bytes: Uint8Array, encoding?: TextEncoding) {
  const found = BYTE_ORDER_MARKS.find(
    ([name, mark]) => (encoding ?? name) === name && mark.equals(bytes.subarray(0, mark.length)),
  );
  return found && { encoding: found[0], mark: found[1] };
}

/** The encoding of a text, or null when the sample is none. An empty file is a text. */
export function detectText(sample: Uint8Array): { readonly encoding: TextEncoding } | null {
  const marked = findByteOrderMark(sample);
  if (marked) return { encoding: marked.encoding };

  let zeros = 0;
  let oddZeros = 0;
  let controls = 0;
  for (const [index, byte] of sample.entries()) {
    if (byte === 0) {
      zeros++;
      oddZeros += index % 2;
    } else if (byte < 0x09 || (byte > 0x0d && byte < 0x20 && byte !== 0x1b)) controls++;
  }
  const half = sample.length / 2 || 1;
  const odd = oddZeros / half;
  const even = (zeros - oddZeros) / half;
  if (odd > 0.7 && even < 0.05) return { encoding: 'utf-16le' };
  if (even > 0.7 && odd < 0.05) return { encoding: 'utf-16be' };
  if (zeros > 0 || controls > 0.05 * sample.length) return null;
  const isUtf8 = isValidUtf8(sample, sample.length >= SNIFF_BYTES);
  return { encoding: isUtf8 ? 'utf-8' : 'latin1' };
}

/** Whether the bytes are built like UTF-8. The last character may be cut off if that is allowed. */
export function isValidUtf8(bytes: Uint8Array, allowTruncatedTail: boolean): boolean {
  let index = 0;
  while (index < bytes.length) {
    const followers = countFollowers(bytes[index++] ?? 0);
    if (followers === undefined) return false;
    for (let left = followers; left > 0; left--, index++) {
      const byte = bytes[index];
      if (byte === undefined) return allowTruncatedTail;
      if (byte >> 6 !== 0b10) return false;
    }
  }
  return true;
}

/** How many bytes belong to a character after its first, or undefined when none begins so. */
function countFollowers(first: number): number | undefined {
  if (first <= 0x7f) return 0;
  if (first >> 5 === 0b110) return 1;
  if (first >> 4 === 0b1110) return 2;
  if (first >> 3 === 0b11110) return 3;
  return undefined;
}

/** The text without its byte order mark. What no encoding explains becomes U+FFFD. */
export function decodeText(bytes: Uint8Array, encoding: string | null): string {
  const known = TEXT_ENCODINGS.find((name) => name === encoding) ?? 'utf-8';
  const start = findByteOrderMark(bytes, known)?.mark.length ?? 0;
  const text = Buffer.from(bytes.buffer, bytes.byteOffset + start, bytes.length - start);
  switch (known) {
    case 'latin1':
      return text.toString('latin1');
    case 'utf-16le':
      return text.toString('utf16le');
    case 'utf-16be':
      return swapPairs(text).toString('utf16le');
    default:
      return text.toString();
  }
}

/** The bytes of a text, without a byte order mark, or undefined when the encoding lacks a letter. */
export function encodeText(text: string, encoding: TextEncoding): Buffer | undefined {
  switch (encoding) {
    case 'latin1':
      return /[^\0-\xff]/.test(text) ? undefined : Buffer.from(text, 'latin1');
    case 'utf-16le':
      return Buffer.from(text, 'utf16le');
    case 'utf-16be':
      return swapPairs(Buffer.from(text, 'utf16le'));
    default:
      return Buffer.from(text);
  }
}

function swapPairs(bytes: Buffer): Buffer {
  return Buffer.from(bytes.subarray(0, bytes.length - (bytes.length % 2))).swap16();
}
