/*
 * Checks the steps from a file to an attachment: its kind, type, label and size, the crop of an
 * image, and the reading with the way to the wire format and back. Most cases compare plain
 * values. Reading images depends on the global `Image`, so a stub takes its place and is removed
 * after each test.
 */
import { attachmentKindOf, fallbackMimeType } from '#shared/attachment-kind';

import { attachmentLabel } from './attachment-label';
import { base64DecodedSize } from './base64';
import { fromWireAttachment, toWireAttachment } from './composer-attachment';
import { scaleCropRect } from './crop-rect';
import { readAttachmentFile } from './read-attachment-file';

// Neither name nor type decides alone. `photo.log` goes by its type, but `table.csv` and `old.xls`
// share a type and differ by their names.
it.each([
  ['photo.log', 'image/png', 'image'],
  ['Scan.PDF', '', 'pdf'],
  ['old.xls', 'application/vnd.ms-excel', 'file'],
  ['table.csv', 'application/vnd.ms-excel', 'text'],
  ['table', 'application/csv', 'spreadsheet'],
  ['', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', 'spreadsheet'],
  ['letter.rtf', 'text/rtf', 'document'],
  ['README.md', '', 'text'],
  ['data.json', 'application/json', 'text'],
  ['archive.zip', 'application/zip', 'file'],
])('takes "%s" of type "%s" for a %s', (name, type, kind) => {
  expect(attachmentKindOf({ name, type })).toBe(kind);
});

it('knows the type of a file that brings none', () => {
  expect(fallbackMimeType('Figures.CSV')).toBe('text/csv');
  expect(fallbackMimeType('README.md')).toBe('application/octet-stream');
});

it('says kind, size and pixels', () => {
  const image = { kind: 'image', size: 1536, width: 640, height: 480 } as const;
  expect(attachmentLabel(image)).toBe('image - 1.5 KB - 640x480');
  expect(attachmentLabel({ kind: 'spreadsheet', size: 5 })).toBe('sheet - 5 B');
});

// Four characters hold three bytes, less one for each `=`: `AAAAAA==` gives 6 - 2 = 4. The prefix
// of a data URL doesn't count.
it.each([
  ['AAAAAA==', 4],
  ['data:image/png;base64,AAA=', 2],
  ['', 0],
])('counts the bytes in "%s"', (text, size) => {
  expect(base64DecodedSize(text)).toBe(size);
});

it('keeps a selection inside the image', () => {
  // An image shown at 100x100 has 250x50 pixels, so x grows by 2.5 and y shrinks by half. From 50,
  // only 50 of the 80 fit, which gives 125. A start of -3 moves to 0 and the width stays 10, so
  // 25. The height of 0.05 is raised to 1 pixel.
  const scale = (x: number, width: number) =>
    scaleCropRect(
      { x, y: 0, width, height: 0.1 },
      { width: 100, height: 100 },
      { width: 250, height: 50 },
    );
  expect(scale(50, 80)).toEqual({ x: 125, y: 0, width: 125, height: 1 });
  expect(scale(-3, 10)).toEqual({ x: 0, y: 0, width: 25, height: 1 });
  expect(() =>
    scaleCropRect(
      { x: 0, y: 0, width: 1, height: 1 },
      { width: 0, height: 1 },
      { width: 1, height: 1 },
    ),
  ).toThrow('Image dimensions must be positive.');
});

describe('readAttachmentFile', () => {
  afterEach(() => vi.unstubAllGlobals());

  /** Loads at once, as a picture of the given width. */
  function stubImage(naturalWidth: number | undefined) {
    const image = class {
      naturalWidth = naturalWidth;
      naturalHeight = 3;
      onload?: () => void;
      onerror?: () => void;
      set src(_url: string) {
        // The callbacks run in a microtask, so they are found even if they are assigned just after
        // `src`. An undefined width stands for an image that can't be decoded.
        queueMicrotask(() => (naturalWidth === undefined ? this.onerror?.() : this.onload?.()));
      }
    };
    vi.stubGlobal('Image', image);
  }

  it('takes 12,000 characters of a text for the prompt, and the whole file for the run', async () => {
    const read = (length: number) => readAttachmentFile(new File(['x'.repeat(length)], 'a.md'));
    // Exactly at the limit nothing is cut and no marker is added; one character more brings both.
    expect((await read(12_000)).textContent).toHaveLength(12_000);
    expect(await read(12_001)).toMatchObject({
      textContent: `${'x'.repeat(12_000)}\n...[truncated]`,
      dataBase64: btoa('x'.repeat(12_001)),
    });
  });

  it.each([
    [4, { width: 4, height: 3 }],
    // Commands refuse a width of 0.
    [0, {}],
    [undefined, {}],
  ])('reads an image that is %s pixels wide', async (width, size) => {
    stubImage(width);
    // The id is split off, so that the exact comparison below needn't know it.
    const { id, ...image } = await readAttachmentFile(new File(['hi'], '', { type: 'image/png' }));
    expect(image).toEqual({
      name: 'pasted-image.png',
      mimeType: 'image/png',
      size: 2,
      kind: 'image',
      dataBase64: 'aGk=',
      previewUrl: 'data:image/png;base64,aGk=',
      ...size,
    });
    const sent = toWireAttachment({ id, ...image });
    expect(sent).not.toHaveProperty('previewUrl');
    // The preview isn't sent, yet `image` includes it, so it has to be rebuilt from the data that
    // was.
    expect(fromWireAttachment(sent)).toMatchObject(image);
  });
});
