import { setImmediate as nextTurn } from 'node:timers/promises';

import type { PDFDocumentProxy } from 'pdfjs-dist';

import type { PdfExtractResult } from '#shared/worker-calls/document';

import type { CallContext } from '../../runtime/run-worker';
import { withPdf } from './open-pdf';
import { recognizePages } from './recognize-pages';
import { renderPages } from './render-pages';

/** A PDF with less text than this is taken for a scan. */
const MIN_TEXT_LENGTH_BEFORE_OCR = 20;
const MAX_OCR_PAGES = 10;
const OCR_SCALE = 2;

/** The text of a PDF, or of the pictures of its pages when it has none. No or 0 pages mean all. */
export function extractPdf(
  bytes: Uint8Array,
  maxPages: number | undefined,
  context: CallContext,
): Promise<PdfExtractResult> {
  return withPdf(bytes, async (document) => {
    const limit = maxPages && maxPages > 0 ? maxPages : Infinity;
    const text = await readText(document, limit, context.signal);
    const found = { text, pages: document.numPages, info: await readInfo(document) };
    if (text.trim().length >= MIN_TEXT_LENGTH_BEFORE_OCR) return found;

    const wanted = Math.min(limit, document.numPages);
    const count = Math.min(wanted, MAX_OCR_PAGES);
    const pictures = renderPages(document, count, OCR_SCALE);
    const recognized = await recognizePages(pictures, count, context);
    if (recognized) {
      process.stdout.write(
        `[worker:pdf] OCR fallback recognized ${recognized.length} characters across ${count} page(s).\n`,
      );
    } else {
      process.stderr.write(
        '[worker:pdf] OCR fallback produced no text — the PDF may be blank, unsupported, or the OCR engine failed on every page.\n',
      );
    }
    return {
      ...found,
      text: recognized || text,
      ocrApplied: recognized !== '',
      ...(count < wanted && { scannedPages: count }),
    };
  });
}

async function readText(
  document: PDFDocumentProxy,
  maxPages: number,
  signal: AbortSignal,
): Promise<string> {
  const pages: string[] = [];
  for (let number = 1; number <= Math.min(document.numPages, maxPages); number++) {
    // Other calls have their turn between two pages, and the end of this one arrives.
    await nextTurn();
    signal.throwIfAborted();
    const page = await document.getPage(number);
    const { items } = await page.getTextContent();
    const parts = items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : ''));
    pages.push(parts.join(''));
    page.cleanup();
  }
  return pages.join('\n\n');
}

/** What the file says about itself, as plain data. */
async function readInfo(document: PDFDocumentProxy): Promise<PdfExtractResult['info']> {
  const { info } = await document.getMetadata();
  return info ? JSON.parse(JSON.stringify(info)) : null;
}
