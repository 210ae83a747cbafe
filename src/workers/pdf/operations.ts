/*
 * Maps each call of the PDF worker to the function that does the work, and translates between the
 * two. Documents come in as a path, which is read here, or as Base64; generated files go back as
 * Base64, since both payloads and results are plain data. The handlers share no state, and an
 * error from a reader or generator rejects the call unchanged.
 */
import { readFile } from 'node:fs/promises';

import { toHtmlDocument } from '#shared/text/html-document';
import { stripHtml } from '#shared/text/strip-html';

import type { WorkerHandlers } from '../runtime/run-worker';
import { extractDocx } from './office/extract-docx';
import { extractPptx } from './office/extract-pptx';
import { extractXlsx } from './office/extract-xlsx';
import { extractPdf } from './reading/extract-pdf';
import { renderPdfToImages } from './reading/render-pages';
import { drawQrCode } from './writing/draw-qr-code';
import { generateDocx } from './writing/generate-docx';
import { generatePptx } from './writing/generate-pptx';
import { generateXlsx } from './writing/generate-xlsx';

/**
 * Malformed Base64 does not throw here, so it first shows in the reader that gets the bytes.
 */
const decode = (dataBase64: string) => Buffer.from(dataBase64, 'base64');
const encode = (bytes: Buffer) => ({ dataBase64: bytes.toString('base64') });

/** Passages begin with headings, which they know from Markdown. */
const markHeadings = (html: string) =>
  html.replace(
    /<h([1-6])(?:\s[^<>]*)?>/gi,
    (tag, level: string) => `${tag}${'#'.repeat(Number(level))} `,
  );

/**
 * Limits are handed on as they come; without one, the readers of workbooks and presentations take
 * everything. Only the PDF handlers use the context, for cancelling and, when extracting, for
 * progress. In "document:readPage", headings must be marked before the tags are stripped:
 * "<h2>Terms" becomes "<h2>## Terms", and the marks outlive the tag.
 */
export const pdfOperations: WorkerHandlers<'pdf'> = {
  'pdf:extract': async ({ filePath, maxPages }, context) =>
    extractPdf(await readFile(filePath), maxPages, context),
  'pdf:extractFromBase64': ({ dataBase64, maxPages }, context) =>
    extractPdf(decode(dataBase64), maxPages, context),
  'pdf:render': ({ dataBase64, ...options }, { signal }) =>
    renderPdfToImages(dataBase64, options, signal),
  'document:extractDocx': async ({ filePath }) => ({
    text: await extractDocx(await readFile(filePath)),
  }),
  'document:extractDocxFromBase64': async ({ dataBase64 }) => ({
    text: await extractDocx(decode(dataBase64)),
  }),
  'document:extractXlsx': async ({ filePath, maxSheets }) => ({
    text: await extractXlsx(await readFile(filePath), maxSheets),
  }),
  'document:extractXlsxFromBase64': async ({ dataBase64, maxSheets }) => ({
    text: await extractXlsx(decode(dataBase64), maxSheets),
  }),
  'document:extractPptx': async ({ filePath, maxSlides }) => ({
    text: await extractPptx(await readFile(filePath), maxSlides),
  }),
  'document:readPage': ({ html }) => ({ text: stripHtml(markHeadings(html)) }),
  'document:layOut': ({ input }) => ({ html: toHtmlDocument(input) }),
  'document:generateDocx': async ({ input }) => encode(await generateDocx(input)),
  'document:generateXlsx': async ({ input }) => encode(await generateXlsx(input)),
  'document:generatePptx': async ({ input }) => encode(await generatePptx(input)),
  'document:drawQrCode': async (code) => ({ picture: await drawQrCode(code) }),
};
