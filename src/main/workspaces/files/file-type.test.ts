/*
 * Feeds short handmade samples to the detection of file types and to the text encoding functions
 * it builds on. The first table fixes which of content and name wins, the second where text ends
 * and binary data begins, and the last test how texts are encoded and decoded.
 */
import { expect, it, test } from 'vitest';

import { decodeText, detectText, encodeText, SNIFF_BYTES } from '#node/text-encoding';

import { detectFileType, workspaceFileMime } from './file-type';

/**
 * Latin-1 turns each character up to 0xFF into the one byte of its code, so "\x89PNG" becomes
 * exactly 89 50 4E 47.
 */
const bytes = (text: string) => Buffer.from(text, 'latin1');
/**
 * The leading U+FEFF becomes the bytes FF FE, the mark of little-endian UTF-16.
 */
const bom16 = (text: string) => Buffer.from(`\ufeff${text}`, 'utf16le');

// "BMW;320d;2019" and the bitmap both begin with "BM"; the zero bytes of the bitmap keep it from
// being read as text, so only that one is a picture.
it.each<[path: string, sample: Buffer, kind: string, mime: string, encoding: string | null]>([
  // What a file holds counts more than its name.
  ['notes.txt', bytes('\x89PNG\r\n'), 'image', 'image/png', null],
  ['photo.png', bytes('plain'), 'text', 'text/plain', 'utf-8'],
  ['a', bytes('RIFF\0\0\0\0WEBPVP8 '), 'image', 'image/webp', null],
  ['a', bytes('RIFF\0\0\0\0AVI LIST'), 'video', 'video/x-msvideo', null],
  ['a', bytes('\0\0\0\x20ftypqt  '), 'video', 'video/quicktime', null],
  ['a', bytes('\0\0\0\x20ftypheic'), 'image', 'image/heic', null],
  ['a', bytes('\xff\xfb\x90\0'), 'audio', 'audio/mpeg', null],
  ['a.txt', bytes('BM\x46\0\0\0\0\0\0\0\x36'), 'image', 'image/bmp', null],
  ['cars.csv', bytes('BMW;320d;2019'), 'text', 'text/csv', 'utf-8'],
  ['a', bytes('ID3\x03\0\0\0\0\x0f\x76'), 'audio', 'audio/mpeg', null],
  ['a', bytes('\0asm\x01\0\0\0'), 'binary', 'application/wasm', null],
  ['a', bytes('%PDF-1.7'), 'pdf', 'application/pdf', null],
  // Names help where the bytes say nothing.
  ['a.b/song.MP3', bytes('\0\x01\x02\x03\x04'), 'audio', 'audio/mpeg', null],
  ['data', bytes('\0\x01\x02\x03\x04'), 'binary', 'application/octet-stream', null],
  ['notes.png', bytes(''), 'text', 'text/plain', 'utf-8'],
  ['README.md', bytes(''), 'markdown', 'text/markdown', 'utf-8'],
  ['logo.svg', bytes(''), 'svg', 'image/svg+xml', 'utf-8'],
  ['page.html', bytes('<!DOCTYPE html><svg >'), 'text', 'text/html', 'utf-8'],
  ['logo', bytes('<SVG\n>'), 'svg', 'image/svg+xml', 'utf-8'],
  // A source with a drawing in it is a source.
  ['page.md', bytes('<SVG\n>'), 'markdown', 'text/markdown', 'utf-8'],
  ['Icon.tsx', bytes('export const Icon = () => <svg >'), 'text', 'text/plain', 'utf-8'],
  ['icon.ts', bytes("const icon = '<svg >';"), 'text', 'text/typescript', 'utf-8'],
  ['page.md', bom16('<svg >'), 'markdown', 'text/markdown', 'utf-16le'],
  ['page.json', bom16('{}'), 'text', 'application/json', 'utf-16le'],
])('%s of %j is %s', (path, sample, kind, mime, encoding) => {
  expect(detectFileType(path, sample)).toEqual({ kind, mime, encoding });
  expect(workspaceFileMime(path, sample)).toBe(mime);
});

// Undefined stands for a sample that is no text. Five control bytes in 100 still pass and six do
// not. A character cut in half is forgiven at the end of a full sample, where the reading stopped,
// but in a shorter one it rules out UTF-8 and leaves latin1.
it.each<[name: string, sample: Buffer, encoding: string | undefined]>([
  ['UTF-16 without a mark', Buffer.from('Some words', 'utf16le'), 'utf-16le'],
  ['the same the other way round', Buffer.from('Some words', 'utf16le').swap16(), 'utf-16be'],
  ['a zero byte among letters', bytes('Some\0words'), undefined],
  ['a few control bytes', bytes('\x01'.repeat(5).padEnd(100)), 'utf-8'],
  ['more control bytes', bytes('\x01'.repeat(6).padEnd(100)), undefined],
  ['escapes and form feeds', bytes('\x1b[1m\f\v'), 'utf-8'],
  ['umlauts in one byte', bytes('Gr\xfc\xdfe'), 'latin1'],
  [
    'a cut sample',
    Buffer.from(`${'x'.repeat(SNIFF_BYTES - 1)}ü`).subarray(0, SNIFF_BYTES),
    'utf-8',
  ],
  ['a short file that ends too early', Buffer.from('Größe ü').subarray(0, -1), 'latin1'],
])('finds the encoding of %s', (_name, sample, encoding) => {
  expect(detectText(sample)?.encoding).toBe(encoding);
});

test('texts survive every encoding that has their letters', () => {
  for (const encoding of ['utf-8', 'utf-16le', 'utf-16be', 'latin1'] as const) {
    // The text has only letters that latin1 knows too, so encodeText gives bytes for all four
    // encodings.
    expect(decodeText(encodeText('Größe\r\n', encoding)!, encoding)).toBe('Größe\r\n');
  }
  // The euro sign is U+20AC, beyond the single byte of latin1; the whole text is refused rather
  // than changed.
  expect(encodeText('5 €', 'latin1')).toBeUndefined();
  // The mark FE FF is dropped, and so is the last byte, which has no partner.
  expect(decodeText(bytes('\xfe\xff\0A\0B\0'), 'utf-16be')).toBe('AB');
  // An encoding of unknown name is read as UTF-8: the mark goes, and the invalid byte 0xFF becomes
  // U+FFFD.
  expect(decodeText(bytes('\xef\xbb\xbfA\xff'), 'unknown')).toBe('A\ufffd');
});
