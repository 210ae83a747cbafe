import { isUtf8 } from 'node:buffer';
import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';

import { decodeText, detectText, SNIFF_BYTES } from '#node/text-encoding';
import { WORKER_OPS } from '#shared/worker-calls/operations';

import { workerPool } from '../workers/worker-pool';
import type { WorkerCallOptions } from '../workers/worker-process';

export interface FileText {
  readonly text: string;
  /** Of a PDF. */
  readonly pages?: number;
  /** How many of them are scans that were not read. */
  readonly unreadScans?: number;
}

type Reader = (filePath: string, options: WorkerCallOptions) => Promise<FileText>;

const { pdf, document } = WORKER_OPS;

/** The types that the document worker reads. All others are texts. */
const READERS: Readonly<Record<string, Reader>> = {
  '.pdf': (filePath, options) => workerPool.call('pdf', pdf.extract, { filePath }, options),
  '.docx': (filePath, options) =>
    workerPool.call('pdf', document.extractDocx, { filePath }, options),
  '.xlsx': (filePath, options) =>
    workerPool.call('pdf', document.extractXlsx, { filePath }, options),
  '.pptx': (filePath, options) =>
    workerPool.call('pdf', document.extractPptx, { filePath }, options),
  '.html': readPage,
};

/** The text of a file without space around it; empty when there is none. */
export async function readFileText(
  filePath: string,
  options: WorkerCallOptions = {},
): Promise<FileText> {
  const read = READERS[extname(filePath).toLowerCase()] ?? readPlainText;
  const { text, pages, unreadScans } = await read(filePath, options);
  return { text: text.trim(), pages, unreadScans };
}

/** Of a whole page, what people read. Templates and other parts of pages are texts like any other. */
async function readPage(filePath: string, options: WorkerCallOptions): Promise<FileText> {
  const { text } = await readPlainText(filePath);
  if (!/<html[\s>]/i.test(text)) return { text };
  return workerPool.call('pdf', document.readPage, { html: text }, options);
}

async function readPlainText(filePath: string): Promise<FileText> {
  const bytes = await readFile(filePath);
  const encoding = detectText(bytes.subarray(0, SNIFF_BYTES))?.encoding;
  if (!encoding) return { text: '' };
  // The first letter that tells the encoding may stand far down.
  const isOlder = encoding === 'utf-8' && !isUtf8(bytes);
  return { text: decodeText(bytes, isOlder ? 'latin1' : encoding) };
}
