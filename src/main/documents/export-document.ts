/*
 * Turns a text into the bytes of a PDF or an Office document. A PDF is first laid out as HTML,
 * here or in a worker depending on its length, and then printed by the desktop. The other formats
 * are made entirely in a worker, which answers in base64.
 */
import { printableText } from '#node/printable-text';
import { toHtmlDocument } from '#shared/text/html-document';
import type { DocumentSource } from '#shared/worker-calls/document';
import { WORKER_OPS } from '#shared/worker-calls/operations';

import { desktop } from '../../desktop/desktop';
import { workerPool } from '../workers/worker-pool';

export const EXPORT_EXTENSION = {
  pdf: '.pdf',
  docx: '.docx',
  xlsx: '.xlsx',
  pptx: '.pptx',
} as const;
export type ExportTarget = keyof typeof EXPORT_EXTENSION;

const TIME_LIMIT_MS = 120_000;
/** Laying out more would hold up the windows. */
const LONGEST_QUICK_TEXT = 100_000;

const GENERATORS = {
  docx: WORKER_OPS.document.generateDocx,
  xlsx: WORKER_OPS.document.generateXlsx,
  pptx: WORKER_OPS.document.generatePptx,
} as const;

/** Turns a text into the bytes of a document, for the caller to write. */
export async function exportDocument(
  source: DocumentSource,
  target: ExportTarget,
  { signal }: { readonly signal?: AbortSignal } = {},
): Promise<Uint8Array> {
  const input = { ...source, content: printableText(source.content) };
  const options = { timeoutMs: TIME_LIMIT_MS, signal };
  if (target === 'pdf') {
    const { html } =
      input.content.length > LONGEST_QUICK_TEXT
        ? await workerPool.call('pdf', WORKER_OPS.document.layOut, { input }, options)
        : { html: toHtmlDocument(input) };
    // Neither the layout on this thread nor the printing is given the signal, so for a short text
    // this is the only point where an abort takes effect.
    signal?.throwIfAborted();
    return desktop().system.printToPdf(html);
  }
  const { dataBase64 } = await workerPool.call('pdf', GENERATORS[target], { input }, options);
  return Buffer.from(dataBase64, 'base64');
}
