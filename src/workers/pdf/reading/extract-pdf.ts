import { setImmediate as nextTurn } from 'node:timers/promises';

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';

import { withinTime } from '#node/within-time';
import { messageOf } from '#shared/errors';
import type { PdfExtractResult } from '#shared/worker-calls/document';

import type { CallContext } from '../../runtime/run-worker';
import { withPdf } from './open-pdf';
import { recognizePages } from './recognize-pages';
import { renderPages } from './render-pages';

/** A PDF with less text than this is taken for a scan, and so is a page that also shows a picture. */
const MIN_TEXT_LENGTH_BEFORE_OCR = 20;
const MAX_OCR_PAGES = 10;
const OCR_SCALE = 2;
/** The scans among written pages get no more: callers wait no longer than two minutes. */
const AMONG_TEXT_MS = 60_000;

/** The text of a PDF, with that of scanned pages as far as it can be read. No or 0 pages mean all. */
export function extractPdf(
  bytes: Uint8Array,
  maxPages: number | undefined,
  context: CallContext,
): Promise<PdfExtractResult> {
  return withPdf(bytes, async (document) => {
    const limit = maxPages && maxPages > 0 ? maxPages : Infinity;
    const { pages, scans } = await readPages(document, limit, context.signal);
    const text = pages.join('\n\n');
    const found = { text, pages: document.numPages, info: await readInfo(document) };
    const isWritten = text.trim().length >= MIN_TEXT_LENGTH_BEFORE_OCR;
    if (isWritten && scans.length === 0) return found;

    const wanted = isWritten ? scans : pages.map((_, index) => index + 1);
    const numbers = wanted.slice(0, MAX_OCR_PAGES);
    const texts = new Map<number, string>();
    const read = (signal: AbortSignal) =>
      recognizePages(renderPages(document, numbers, OCR_SCALE), numbers.length, texts, {
        ...context,
        signal,
      });
    if (isWritten) await readInTime(read, context.signal);
    else await read(context.signal);

    const recognized = [...texts].filter(([, own]) => own);
    if (recognized.length > 0) {
      const length = recognized.reduce((sum, [, own]) => sum + own.length, 0);
      process.stdout.write(
        `[worker:pdf] OCR fallback recognized ${length} characters across ${numbers.length} page(s).\n`,
      );
    } else {
      process.stderr.write(
        '[worker:pdf] OCR fallback produced no text — the PDF may be blank, unsupported, or the OCR engine failed on every page.\n',
      );
    }
    const unreadScans = wanted.length - texts.size;
    const scanned = recognized.map(([number, own]) => `[Page ${number}]\n${own}`).join('\n\n');
    return {
      ...found,
      text: isWritten
        ? pages.map((own, index) => texts.get(index + 1) || own).join('\n\n')
        : scanned || text,
      ocrApplied: recognized.length > 0,
      ...(unreadScans > 0 && { unreadScans }),
    };
  });
}

/** What is written on the other pages stands, however the reading of the scans ends. */
async function readInTime(
  read: (signal: AbortSignal) => Promise<void>,
  signal: AbortSignal,
): Promise<void> {
  const timeoutMessage = 'The scanned pages took too long.';
  try {
    await withinTime({ ms: AMONG_TEXT_MS, timeoutMessage, signal }, read);
  } catch (error) {
    signal.throwIfAborted();
    process.stderr.write(`[worker:pdf] Scanned pages were left out: ${messageOf(error)}\n`);
  }
}

/** The texts of the pages, and the numbers of those that show a picture in place of one. */
async function readPages(document: PDFDocumentProxy, maxPages: number, signal: AbortSignal) {
  const pages: string[] = [];
  const scans: number[] = [];
  for (let number = 1; number <= Math.min(document.numPages, maxPages); number++) {
    // Other calls have their turn between two pages, and the end of this one arrives.
    await nextTurn();
    signal.throwIfAborted();
    const page = await document.getPage(number);
    const { items } = await page.getTextContent();
    const parts = items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : ''));
    const text = parts.join('');
    pages.push(text);
    if (text.trim().length < MIN_TEXT_LENGTH_BEFORE_OCR && (await showsPicture(page))) {
      scans.push(number);
    }
    page.cleanup();
  }
  return { pages, scans };
}

async function showsPicture(page: PDFPageProxy): Promise<boolean> {
  const { OPS } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const { fnArray } = await page.getOperatorList();
  const pictures = [OPS.paintImageXObject, OPS.paintInlineImageXObject, OPS.paintImageMaskXObject];
  return fnArray.some((operation) => pictures.includes(operation));
}

/** What the file says about itself, as plain data. */
async function readInfo(document: PDFDocumentProxy): Promise<PdfExtractResult['info']> {
  const { info } = await document.getMetadata();
  return info ? JSON.parse(JSON.stringify(info)) : null;
}
