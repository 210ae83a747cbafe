import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';

import { withPdf } from './open-pdf';
import type { PagePicture } from './recognize-pages';

/** Pages of drawings can be metres wide. They are drawn as large as memory easily holds. */
const MOST_PIXELS = 50_000_000;
/** A page with photographs can be larger than AI services take it, and is far smaller as JPEG. */
const MOST_PNG_BYTES = 1_000_000;

type Surface = Parameters<PDFPageProxy['render']>[0]['canvas'];

interface RenderOptions {
  readonly maxPages?: number;
  /** Pixels for each point, which is 1/72 inch. */
  readonly scale?: number;
}

/** The first pages of a PDF in Base64, as PNG images unless they hold photographs. */
export function renderPdfToImages(
  dataBase64: string,
  { maxPages = 4, scale = 2 }: RenderOptions,
  signal?: AbortSignal,
): Promise<{ pageCount: number; images: string[] }> {
  return withPdf(Buffer.from(dataBase64, 'base64'), async (document) => {
    const images: string[] = [];
    const count = Math.min(Math.trunc(Math.max(maxPages, 1)), 20, document.numPages);
    const numbers = Array.from({ length: count }, (_, index) => index + 1);
    const pages = renderPages(document, numbers, Math.min(Math.max(scale, 1), 4), MOST_PNG_BYTES);
    for await (const { picture } of pages) {
      signal?.throwIfAborted();
      images.push(picture.toString('base64'));
    }
    return { pageCount: document.numPages, images };
  });
}

/** Draws one page after the other, each when it is asked for. */
export async function* renderPages(
  document: PDFDocumentProxy,
  numbers: readonly number[],
  scale: number,
  mostBytes = Infinity,
): AsyncGenerator<PagePicture> {
  const { createCanvas } = await import('@napi-rs/canvas');
  for (const number of numbers) {
    const page = await document.getPage(number);
    const { width, height } = page.getViewport({ scale });
    const fitting = scale * Math.min(1, Math.sqrt(MOST_PIXELS / (width * height)));
    const viewport = page.getViewport({ scale: fitting });
    const canvas = createCanvas(Math.ceil(viewport.width), Math.ceil(viewport.height));
    // The two kinds of canvas have the same members as far as drawing goes.
    const surface = canvas as unknown as Surface;
    await page.render({ canvas: surface, viewport }).promise;
    const png = await canvas.encode('png');
    yield { number, picture: png.length > mostBytes ? await canvas.encode('jpeg', 85) : png };
    page.cleanup();
  }
}
